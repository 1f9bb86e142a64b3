import type { OpenEditor } from './open-editor'

const MOST_EDITORS = 10

/** Keeps the editors of the notes that were open last: a user who reopens one can still undo changes. */
export class KeptEditors {
  readonly #editors = new Map<string, OpenEditor>()

  take(sessionId: string): OpenEditor | undefined {
    const kept = this.#editors.get(sessionId)
    this.#editors.delete(sessionId)
    return kept
  }

  keep(sessionId: string, open: OpenEditor): void {
    this.#editors.set(sessionId, open)
    const [oldest] = this.#editors
    if (this.#editors.size <= MOST_EDITORS || !oldest) return
    this.#editors.delete(oldest[0])
    oldest[1].editor.destroy()
  }
}
