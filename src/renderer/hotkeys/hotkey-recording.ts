import type { DesktopApi } from '#shared/desktop-api'
import { normalizeActionHotkey } from '#shared/hotkeys/action-hotkeys'
import { tryParseHotkey } from '#shared/hotkeys/grammar'
import { SINGLE_KEY_LABELS } from '#shared/hotkeys/labels'
import { checkHotkey, type HotkeyVerdict, isTypingHotkey } from '#shared/hotkeys/rules'
import type { PageEvents } from '#shared/ipc/messages'
import type { PrintedKeys } from './printed-keys'
import { acceleratorFromKeyEvent, LoneModifier, type PressedKey } from './recorder-keys'
import { resumeHotkeys, type SuspensionApi, suspendHotkeys } from './suspend-hotkeys'

/** On macOS, a single key is recorded when it is released, or when it was held this long. */
const SINGLE_KEY_HOLD_MS = 700

type RecorderApi = SuspensionApi & Pick<DesktopApi, 'confirmDangerousHotkey' | 'requestAccessibility'>

export type HotkeyScope = 'global' | 'session-action'

export interface RecordingOwner {
  scope: HotkeyScope
  /**
   * True on desktops that ask the user for permission. There the recorder doesn't request access, since the
   * desktop's questions would surprise the user outside the setup.
   */
  isAskedByDesktop?: boolean
  /** Returns false if the hotkey can't be used, after telling the user why. */
  mayHave(accelerator: string): boolean
  /** Saves the hotkey. The registered hotkeys work again when the returned promise settles. */
  accept(accelerator: string): unknown
  /** Called with a hotkey that the system reserves for itself. `reason` is a translation key. */
  refuse(accelerator: string, reason: string): void
  /** Called when the recorder starts or stops waiting for keys. */
  showRecording(isRecording: boolean): void
  finished(): void
}

/**
 * `confirming`: the user is asked whether the hotkey may take over a key that they need. `storing`: the
 * hotkey was pressed, and is being saved unless it was refused.
 */
type Phase = 'idle' | 'recording' | 'confirming' | 'storing'

/** The recording of a new hotkey, from the click on the control until the hotkey is saved or refused. */
export class HotkeyRecording {
  readonly #api: RecorderApi
  readonly #isMac: boolean
  readonly #readPrintedKeys: () => Promise<PrintedKeys>
  #owner: RecordingOwner
  #phase: Phase = 'idle'
  #modifier = new LoneModifier()
  #printedKeys: PrintedKeys = new Map()
  #heldKey: { name: string; timer: ReturnType<typeof setTimeout> } | null = null

  constructor(
    api: RecorderApi,
    isMac: boolean,
    owner: RecordingOwner,
    readPrintedKeys: () => Promise<PrintedKeys>,
  ) {
    this.#api = api
    this.#isMac = isMac
    this.#owner = owner
    this.#readPrintedKeys = readPrintedKeys
  }

  serve(owner: RecordingOwner): void {
    this.#owner = owner
  }

  begin = async (): Promise<void> => {
    if (this.#phase !== 'idle') return
    this.#phase = 'recording'
    this.#modifier = new LoneModifier()
    this.#owner.showRecording(true)
    void this.#readPrintedKeys().then(printedKeys => (this.#printedKeys = printedKeys))
    try {
      await suspendHotkeys(this.#api, this.#isMac)
    } catch (error) {
      const what = this.#isMac ? 'native key recording' : 'suspend hotkey'
      console.error(`[nuv-renderer] ${what} failed`, error)
      // Cancels the recording on macOS, where nothing reports the keys now. Elsewhere, the page reads them.
      if (this.#isMac) this.cancel()
    }
  }

  /** Cancels the recording when the control loses the focus, except while a single key is held on macOS. */
  leave = (): void => {
    if (!this.#heldKey) this.cancel()
  }

  cancel = (): void => {
    if (this.#phase !== 'recording') return
    this.#endRecording()
    this.#phase = 'idle'
    void resumeHotkeys(this.#api, this.#isMac)
  }

  keyDown(event: PressedKey & Pick<KeyboardEvent, 'metaKey' | 'repeat'>): void {
    if (this.#isMac || this.#phase !== 'recording' || event.repeat) return
    if (event.metaKey || event.code.startsWith('Meta')) {
      this.#owner.refuse('Win', 'Windows 键组合被系统占用，请换一个')
      this.cancel()
      return
    }
    this.#modifier.press(event.code)
    const accelerator = acceleratorFromKeyEvent(event, this.#printedKeys)
    if (accelerator) void this.#offer(accelerator)
  }

  keyUp({ code }: Pick<KeyboardEvent, 'code'>): void {
    if (this.#isMac || this.#phase !== 'recording') return
    const key = this.#modifier.release(code)
    if (key) void this.#offer(key, { isSingleKey: true })
  }

  /** Handles the keys that the runtime program reports on macOS. */
  keyRecorded({ accelerator, key, phase }: PageEvents['hotkeyRecorded']): void {
    if (this.#phase !== 'recording') return
    if (accelerator) {
      void this.#offer(accelerator)
    } else if (key && SINGLE_KEY_LABELS.mac.has(key)) {
      const offerKey = () => void this.#offer(key, { isSingleKey: true })
      if (phase === 'pressed') {
        this.#forgetHeldKey()
        this.#heldKey = { name: key, timer: setTimeout(offerKey, SINGLE_KEY_HOLD_MS) }
      } else if (this.#heldKey?.name === key) offerKey()
    }
  }

  async #offer(pressed: string, { isSingleKey = false } = {}): Promise<void> {
    this.#forgetHeldKey()
    const isAction = this.#owner.scope === 'session-action' && tryParseHotkey(pressed)
    const accelerator = isAction ? normalizeActionHotkey(pressed) : pressed
    const check = checkHotkey(accelerator, this.#isMac ? 'mac' : 'windows')
    if (check.verdict === 'reserved') {
      this.#endRecording()
      this.#owner.refuse(accelerator, check.reason)
    } else if (this.#owner.mayHave(accelerator) && (await this.#isWanted(accelerator, check))) {
      this.#endRecording()
      await this.#store(accelerator, isSingleKey)
    } else {
      this.#endRecording()
    }
    await resumeHotkeys(this.#api, this.#isMac)
    this.#phase = 'idle'
    this.#owner.finished()
  }

  /** Asks the user before the hotkey takes over a key that they need. True if they agree or lose nothing. */
  async #isWanted(accelerator: string, check: HotkeyVerdict): Promise<boolean> {
    const confirmation = confirmationFor(accelerator, this.#owner.scope, check)
    if (!confirmation) return true
    this.#phase = 'confirming'
    try {
      return (await this.#api.confirmDangerousHotkey({ accelerator, ...confirmation })).confirmed
    } catch (error) {
      console.error('[nuv-renderer] dangerous hotkey confirm failed', error)
      return false
    }
  }

  async #store(accelerator: string, isSingleKey: boolean): Promise<void> {
    try {
      await this.#owner.accept(accelerator)
      if (isSingleKey && !this.#owner.isAskedByDesktop) await this.#api.requestAccessibility()
    } catch (error) {
      console.error('[nuv-renderer] hotkey commit failed', error)
    }
  }

  #endRecording(): void {
    this.#forgetHeldKey()
    this.#phase = 'storing'
    this.#owner.showRecording(false)
  }

  #forgetHeldKey(): void {
    clearTimeout(this.#heldKey?.timer)
    this.#heldKey = null
  }
}

/**
 * The `reason` for asking the user before taking this hotkey, or `null` when there is nothing to ask. An
 * action's hotkey works only during a dictation, so it may be a key for typing, except Escape, which cancels
 * the dictation.
 */
function confirmationFor(
  accelerator: string,
  scope: HotkeyScope,
  check: HotkeyVerdict,
): { reason?: string } | null {
  if (check.verdict !== 'ok') return { reason: check.reason }
  if (scope === 'session-action') return accelerator === 'Escape' ? { reason: '放弃听写' } : null
  return isTypingHotkey(accelerator) ? {} : null
}
