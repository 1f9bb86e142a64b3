import type { AppSnapshot } from '../snapshot/records'
import type { UserSettings } from './schema'
import type { ThemePreference } from './vocabulary'

export interface SettingsRequests {
  /**
   * Stores a draft of the settings. `base` holds the settings that the draft started from, so that values
   * stored since then are kept. Nothing is stored when demo mode has changed since `demoRevision`.
   */
  saveSettings(settings: UserSettings, base?: UserSettings | null, demoRevision?: number): AppSnapshot
  setNativeTheme(theme?: ThemePreference): void

  suspendHotkey(): void
  resumeHotkey(): void
  startHotkeyRecording(): { started: true; error: null } | { started: false; error: string }
  /** Ends the recording of a new hotkey. All hotkeys stay suspended until `resumeHotkey`. */
  stopHotkeyRecording(): void
  /**
   * Asks the user whether to use a hotkey that has another use already. `reason` is the translation key of
   * that use; without `reason`, the hotkey is a key for typing.
   */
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
