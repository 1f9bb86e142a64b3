import type { Power, Unsubscribe } from '#desktop/contract'
import { NOTE_NOT_FOUND } from '#shared/notes/requests'
import { mt } from '../base/language'

/** For as long as texts wait for room on the disk, the desktop is to ask before it ends the session. */
export class UnsavedTexts {
  readonly #power: Pick<Power, 'holdSession'>
  readonly #sessionIds = new Set<string>()
  #release: Unsubscribe | null = null

  constructor(power: Pick<Power, 'holdSession'>) {
    this.#power = power
  }

  /** Passes on what becomes of the attempt to store a text. */
  async follow(sessionId: string, store: () => unknown): Promise<void> {
    try {
      await store()
      this.#settle(sessionId)
    } catch (error) {
      // Then nobody tries again.
      if (error instanceof Error && error.message === NOTE_NOT_FOUND) this.#settle(sessionId)
      else this.#wait(sessionId)
      throw error
    }
  }

  #wait(sessionId: string): void {
    this.#sessionIds.add(sessionId)
    this.#release ??= this.#power.holdSession(mt('最近的修改无法保存，磁盘可能已满。'))
  }

  #settle(sessionId: string): void {
    this.#sessionIds.delete(sessionId)
    if (this.#sessionIds.size > 0) return
    this.#release?.()
    this.#release = null
  }
}
