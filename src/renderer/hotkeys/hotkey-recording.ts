import type { DesktopApi } from '#shared/desktop-api'
import { normalizeActionHotkey } from '#shared/hotkeys/action-hotkeys'
import { tryParseHotkey } from '#shared/hotkeys/grammar'
import { SINGLE_KEY_LABELS } from '#shared/hotkeys/labels'
import { checkHotkey, type HotkeyVerdict, isTypingHotkey } from '#shared/hotkeys/rules'
import type { PageEvents } from '#shared/ipc/messages'
import type { PrintedKeys } from './printed-keys'
import { acceleratorFromKeyEvent, LoneModifier, type PressedKey } from './recorder-keys'
import { resumeHotkeys, type SilencingApi, silenceHotkeys } from './silent-hotkeys'

/** A single key that the system reports counts when it is released, or when it was held this long. */
const SINGLE_KEY_HOLD_MS = 700

type RecorderApi = SilencingApi & Pick<DesktopApi, 'confirmDangerousHotkey' | 'requestAccessibility'>

export type HotkeyScope = 'global' | 'session-action'

export interface RecordingOwner {
  scope: HotkeyScope
  /** A request for access would bring up questions there that the user expects in the setup. */
  isAskedByDesktop?: boolean
  /** Whoever says no has told the user why. */
  mayHave(accelerator: string): boolean
  /** Stores the hotkey. The registered ones act again when it is done. */
  accept(accelerator: string): unknown
  /** `reason` is a text to be translated. */
  refuse(accelerator: string, reason: string): void
  /** Whether the next key will be taken. */
  showRecording(isRecording: boolean): void
  finished(): void
}

/** `confirming` waits for the user's word on a key that other applications need; `storing` for the owner. */
type Phase = 'idle' | 'recording' | 'confirming' | 'storing'

/** From the wish for another hotkey to the key that was pressed for it. */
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
      await silenceHotkeys(this.#api, this.#isMac)
    } catch (error) {
      const what = this.#isMac ? 'native key recording' : 'suspend hotkey'
      console.error(`[nuv-renderer] ${what} failed`, error)
      // Where the page reads the keys itself, they can still be recorded.
      if (this.#isMac) this.cancel()
    }
  }

  /** The user has turned to something else. A key that is still held is meant all the same. */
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

  /** What the system has read, on macOS. */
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

  /** Asks before the hotkey takes a key that its user needs for something else. */
  async #isWanted(accelerator: string, check: HotkeyVerdict): Promise<boolean> {
    const loss = lossBy(accelerator, this.#owner.scope, check)
    if (!loss) return true
    this.#phase = 'confirming'
    try {
      return (await this.#api.confirmDangerousHotkey({ accelerator, ...loss })).confirmed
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

/** An action has its key only while somebody speaks: there it can take nothing but the way to give a dictation up. */
function lossBy(accelerator: string, scope: HotkeyScope, check: HotkeyVerdict): { reason?: string } | null {
  if (check.verdict !== 'ok') return { reason: check.reason }
  if (scope === 'session-action') return accelerator === 'Escape' ? { reason: '放弃听写' } : null
  return isTypingHotkey(accelerator) ? {} : null
}
