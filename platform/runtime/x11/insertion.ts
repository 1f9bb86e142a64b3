import { Mutex } from 'async-mutex'
import type { InsertReply, InsertRequest, InsertTarget, SubmitReply, SubmitRequest } from '../desktop-access'
import type { InputWatch } from './input-watch'
import type { Paste } from './paste'
import { describeTarget, readFocusToken, UNKNOWN_TARGET } from './targets'
import type { Typist } from './typist'
import { type ApplicationWindow, descendsFrom, isKnownAs, type Windows } from './windows'

/** A hotkey is let go within moments; who still holds one is doing something else. */
const KEYS_PATIENCE_MS = 5000

export interface InsertionParts {
  windows: Windows
  watch: InputWatch
  typist: Typist
  paste: Paste
  /** The application that this program belongs to. */
  hostPid: number
}

/** Puts text into the application it was meant for, and nowhere else. */
export class Insertion {
  readonly #parts: InsertionParts
  /** Two texts at once would mix up their keys and the clipboard. */
  readonly #turns = new Mutex()

  constructor(parts: InsertionParts) {
    this.#parts = parts
  }

  insert(request: InsertRequest): Promise<InsertReply> {
    const { text, focusSnapshot, skipRestore, replaceSelection, restoreForegroundAfterInsert } = request
    return this.#inTarget(focusSnapshot, restoreForegroundAfterInsert, async window => {
      if (typeof window === 'string') return { ok: false, target: await this.#inFront(), reason: window }
      const target = describeTarget(window)
      if (await this.#parts.paste.into(window, text, { leavesText: skipRestore })) return { ok: true, target }
      // A dictation may end on the clipboard; a selection that stands unchanged is a failure.
      return { ok: !replaceSelection, textInputFocused: false, target, reason: 'not-taken' }
    })
  }

  submit(request: SubmitRequest): Promise<SubmitReply> {
    const { allowedBundleIds, expectedBundleId, focusSnapshot, restoreForegroundAfterSubmit } = request
    return this.#inTarget(focusSnapshot, restoreForegroundAfterSubmit, async window => {
      const isMeant =
        typeof window !== 'string' &&
        isKnownAs(window, expectedBundleId) &&
        allowedBundleIds.some(identifier => isKnownAs(window, identifier))
      if (isMeant) this.#parts.typist.press({ kind: 'combo', modifiers: [], key: 'Enter' })
      return { ok: isMeant, submitted: isMeant }
    })
  }

  /** Does the work in the window that the token names, or with the reason why it can't be done there. */
  #inTarget<Result>(
    token: string,
    returnsFocus: boolean,
    work: (window: ApplicationWindow | string) => Promise<Result>,
  ): Promise<Result> {
    return this.#turns.runExclusive(async () => {
      // The keys of the hotkey would change the ones we press, or start something else in the application.
      if (!(await this.#parts.watch.keysAreUp(KEYS_PATIENCE_MS))) return work('keys-held')
      const before = await this.#parts.windows.focused()
      const window = await this.#reach(token, before)
      if (!window) return work('focus-changed')
      const result = await work(window)
      if (returnsFocus && before && before.id !== window.id) await this.#parts.windows.activate(before)
      return result
    })
  }

  /** Null when the user has turned to another application since. */
  async #reach(token: string, focused: ApplicationWindow | null): Promise<ApplicationWindow | null> {
    const meant = readFocusToken(token)
    if (!meant || meant.id === focused?.id) return focused
    // Our own windows only borrow the focus, and a window that was pointed at never had to have it.
    const mayTakeFocus =
      meant.wasPointedAt || !focused || (await descendsFrom(focused.pid, this.#parts.hostPid))
    const window = mayTakeFocus ? await this.#parts.windows.find(meant.id) : null
    return window && (await this.#parts.windows.activate(window)) ? window : null
  }

  async #inFront(): Promise<InsertTarget> {
    const window = await this.#parts.windows.focused()
    return window ? describeTarget(window) : UNKNOWN_TARGET
  }
}
