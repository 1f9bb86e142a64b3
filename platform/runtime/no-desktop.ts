import type { AccessibilityReport, DesktopAccess } from './desktop-access'
import { RuntimeFailure } from './failure'

/**
 * Takes the place of a desktop that can't be reached. Recording still works; registering hotkeys and
 * inserting or reading text fail with the reason.
 */
export function noDesktop(reason: string): DesktopAccess {
  const fail = async (): Promise<never> => {
    throw new RuntimeFailure('desktop_unavailable', reason, { status: 503 })
  }
  const permissions = async (): Promise<AccessibilityReport> => ({ accessibility: 'denied', notes: [reason] })
  return {
    permissions,
    requestPermission: permissions,
    announceHotkeys: async () => {},
    registerHotkey: async () => ({ ok: false, error: 'other', message: reason }),
    unregisterHotkey: async () => false,
    clearHotkeys: async () => {},
    setSilentApplications: async () => {},
    startHotkeyRecording: fail,
    stopHotkeyRecording: async () => {},
    startKeyboardObserver: fail,
    stopKeyboardObserver: async () => {},
    activeTarget: async () => null,
    outsideTarget: async () => null,
    targetAt: fail,
    dictationStarted: () => {},
    dictationStopped: () => {},
    insert: fail,
    focusPoint: fail,
    paste: fail,
    submit: fail,
    readSelection: fail,
    readTextContext: fail,
    close: async () => {},
  }
}
