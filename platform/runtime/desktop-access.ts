import type { ParsedReply, ParsedRequest, ReplyInput } from '#shared/runtime/requests'

/**
 * Everything that the runtime program needs from a desktop session: hotkeys, windows, clipboard and typing.
 * Each kind of desktop has its own implementation. What a desktop can't do fails, with a `RuntimeFailure` or in
 * the method's result.
 */
export interface DesktopAccess {
  /** Whether the program may watch keys and type text. `notes` can tell the user why not. */
  permissions(): Promise<AccessibilityReport>
  /**
   * Has the desktop ask the user for the permission to watch keys and type text, if it asks at all. Resolves
   * when the user has answered. Apart from `announceHotkeys`, no other method brings up such a question.
   */
  requestPermission(): Promise<AccessibilityReport>

  /**
   * Announces all hotkeys that may be registered from now on. A desktop that asks the user about hotkeys does
   * so here only for one that was just changed.
   */
  announceHotkeys(hotkeys: AnnouncedHotkey[]): Promise<void>
  /** Reports the hotkey's presses from now on; an id registered before is replaced. */
  registerHotkey(request: HotkeyRequest): Promise<HotkeyRegistration>
  /** Stops reporting a hotkey. Resolves to whether it was registered. */
  unregisterHotkey(id: string): Promise<boolean>
  clearHotkeys(): Promise<void>
  /**
   * While one of these applications has the focus, hotkeys aren't reported, and the application gets their
   * keys if the desktop allows that.
   */
  setSilentApplications(identifiers: readonly string[]): Promise<void>

  /**
   * Starts the recording of a new hotkey: until it stops, pressed keys are reported as `hotkeyRecorded`, not
   * as registered hotkeys.
   */
  startHotkeyRecording(): Promise<void>
  stopHotkeyRecording(): Promise<void>

  startKeyboardObserver(): Promise<void>
  stopKeyboardObserver(): Promise<void>

  /**
   * The focused application, or null when nothing has the focus. Overlays of this program's own application,
   * such as the HUD, don't count.
   */
  activeTarget(): Promise<InsertTarget | null>
  /** The focused application or, if that is none or the one this program belongs to, the last other one. */
  outsideTarget(): Promise<InsertTarget | null>
  /** The application under a point of the screen, given in pixels. */
  targetAt(point: ScreenPoint): Promise<InsertTarget>

  /** Called when a dictation begins, so that the desktop can prepare the insertion of its text. */
  dictationStarted(): void
  /** Called when the dictation was stopped and its text is about to arrive. */
  dictationStopped(): void
  insert(request: InsertRequest): Promise<InsertReply>
  /** Gives the focus to the application under a point of the screen; `null` when none there takes it. */
  focusPoint(point: ScreenPoint): Promise<InsertTarget | null>
  /**
   * Pastes dropped content into an application. Afterwards the clipboard holds what it held before, even when
   * the application didn't take the content.
   */
  paste(request: PasteRequest): Promise<boolean>
  submit(request: SubmitRequest): Promise<SubmitReply>
  readSelection(): Promise<SelectionReading>
  readTextContext(): Promise<TextContextReading>

  /** Releases all hotkeys and connections. The clipboard keeps its contents if the desktop can store them. */
  close(): Promise<void>
}

/** What a desktop reports to the runtime program. */
export interface DesktopEvents {
  /** Another application window has become active, or none is active any more. */
  targetChanged(): void
  hotkeyPressed(id: string): void
  /**
   * `durationMs` tells how long the hotkey was held. It is negative when the press doesn't count: the key was
   * part of something else, such as Shift for a capital letter, or its release can't be reported.
   */
  hotkeyReleased(id: string, durationMs: number, releasedAt: number): void
  hotkeyRecorded(recorded: RecordedHotkey): void
  keyboardObserved(observed: ObservedKeys): void
  /** The permission to watch keys or to type text may have changed. */
  permissionsChanged(): void
  /** The connection to the desktop is gone: from here on, windows, keys and clipboard can't be reached. */
  lost(reason: string): void
}

export type OpenDesktop = (events: DesktopEvents) => Promise<DesktopAccess>

export type AccessibilityReport = Omit<ParsedReply<'GET /permissions'>, 'microphone'>
export type HotkeyRequest = ParsedRequest<'POST /hotkeys/register'>
export type AnnouncedHotkey = ParsedRequest<'POST /hotkeys/announce'>['hotkeys'][number]

export type HotkeyRegistration =
  { ok: true; id: string; accelerator: string } | { ok: false; error: HotkeyRefusal; message: string }

export type HotkeyRefusal =
  'parse_error' | 'blacklisted' | 'accessibility_denied' | 'no_such_key' | 'taken' | 'other'

/** Input while a new hotkey is recorded: a whole key combination, or a single key that went down or up. */
export type RecordedHotkey = { accelerator: string } | { key: string; phase: 'pressed' | 'released' }

export type ObservedKeys = { kind: 'text'; text: string } | { kind: 'other' }

export type ScreenPoint = ParsedRequest<'POST /targets/point'>

/** An application that may take text. Details that the desktop doesn't know get the safest assumption. */
export type InsertTarget = ParsedReply<'POST /targets/point'>

export type InsertRequest = ParsedRequest<'POST /insert'>
export type PasteRequest = ParsedRequest<'POST /paste'>
export type InsertReply = ReplyInput<'POST /insert'>
export type SubmitRequest = ParsedRequest<'POST /submit'>
export type SubmitReply = ReplyInput<'POST /submit'>
export type SelectionReading = ReplyInput<'POST /selection/read'>
export type TextContextReading = ReplyInput<'POST /text-context/read'>
