import type { Power, Unsubscribe } from '#desktop/contract'
import { NOTE_NOT_FOUND } from '#shared/notes/requests'
import { mt } from '../base/language'

/** Makes the desktop ask before it ends the session while a note can't be saved, as on a full disk. */
export class UnsavedTexts {
  readonly #power: Pick<Power, 'holdSession'>
  readonly #sessionIds = new Set<string>()
  #release: Unsubscribe | null = null

  constructor(power: Pick<Power, 'holdSession'>) {
    this.#power = power
  }

  /** Saves the text of a note with `store`, and keeps track of whether that worked. */
  async follow(sessionId: string, store: () => unknown): Promise<void> {
    try {
      await store()
      this.#settle(sessionId)
    } catch (error) {
      // Forget the text of a deleted note, since it won't be saved again.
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
