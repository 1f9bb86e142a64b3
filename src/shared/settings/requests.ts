import type { AppSnapshot } from '../snapshot/records'
import type { UserSettings } from './schema'
import type { ThemePreference } from './vocabulary'

export interface SettingsRequests {
  /**
   * Stores a draft. `base` is what the draft started from, so that newer stored values survive; a save from a
   * demo revision that is over writes nothing.
   */
  saveSettings(settings: UserSettings, base?: UserSettings | null, demoRevision?: number): AppSnapshot
  setNativeTheme(theme?: ThemePreference): void

  suspendHotkey(): void
  resumeHotkey(): void
  startHotkeyRecording(): { started: true; error: null } | { started: false; error: string }
  /** The hotkeys stay suspended until `resumeHotkey`. */
  stopHotkeyRecording(): void
  /** `reason` says what the hotkey is used for, as a key of the interface texts; without one it is for typing. */
  confirmDangerousHotkey(request: { accelerator: string; reason?: string }): { confirmed: boolean }

  requestAccessibility(): { granted: boolean }
  requestMicrophone(): { granted: boolean }
  openPrivacySettings(kind: 'microphone' | 'accessibility'): void
  relaunch(): void
  setMainWindowCompact(compact: boolean): void
  showMainWindow(): void

  importSystemContacts(): AppSnapshot
  clearSystemContacts(): AppSnapshot
  importDictionaryFile(): { cancelled: true } | { cancelled: false; text: string; fileName: string }
  importSystemDictionary(): { words: string[] }
}
