/*
 * Keeps dictation entries in one JSON list, where an id replaces its earlier entry. Reading sorts
 * by creation time, and every change is a function from the old list to the new one, run by
 * `JsonList` in turn.
 */
import path from 'node:path'
import { type HistoryEntry, historyEntrySchema } from '#shared/history/records'
import type { OutputMode } from '#shared/settings/vocabulary'
import { compareText } from '../note-order'
import type { HistoryStore } from '../stores'
import { JsonList, patchItems } from './json-list'

/** The dictation history in `history.json`, for when the database can't be used. It has no trash. */
export class HistoryJsonStore implements HistoryStore {
  readonly #entries: JsonList<HistoryEntry>

  constructor(userDataFolder: string) {
    this.#entries = new JsonList(path.join(userDataFolder, 'history.json'), historyEntrySchema)
  }

  async list(): Promise<HistoryEntry[]> {
    return newestFirst(await this.#entries.read())
  }

  async storedIds(): Promise<string[]> {
    return (await this.#entries.read()).map(entry => entry.sessionId)
  }

  append(entry: HistoryEntry): Promise<HistoryEntry[]> {
    // The new entry comes first whatever its time: one from 8:00 added to 10:00 and 9:00 gives
    // 8:00, 10:00, 9:00. Only `list` sorts it to the end.
    return this.#entries.change(entries => [entry, ...newestFirst(without(entries, entry.sessionId))])
  }

  remove(sessionId: string): Promise<HistoryEntry[]> {
    return this.#entries.change(entries => newestFirst(without(entries, sessionId)))
  }

  updateAudioFlag(sessionId: string, hasAudio: boolean): Promise<void> {
    return this.#patch(sessionId, { hasAudio })
  }

  /**
   * Replaces the delivered text by `undefined`, which JSON leaves out. Without an output mode, the
   * stored one stays.
   */
  updateText(sessionId: string, finalText: string, outputMode?: OutputMode): Promise<void> {
    return this.#patch(sessionId, {
      finalText,
      deliveredText: undefined,
      corrected: true,
      correctionFailed: false,
      ...(outputMode && { outputMode }),
    })
  }

  async clear(): Promise<void> {
    await this.#entries.change(() => [])
  }

  flush(): Promise<void> {
    return this.#entries.flush()
  }

  /**
   * An unknown id changes nothing and isn't reported.
   */
  async #patch(sessionId: string, changes: Partial<HistoryEntry>): Promise<void> {
    await this.#entries.change(entries =>
      patchItems(entries, entry => entry.sessionId === sessionId, changes),
    )
  }
}

function newestFirst(entries: HistoryEntry[]): HistoryEntry[] {
  // Compares the times as text, which suits ISO times of the same format. `toSorted` makes a copy,
  // so the list that was read keeps its order.
  return entries.toSorted((a, b) => compareText(b.createdAt, a.createdAt))
}

function without(entries: HistoryEntry[], sessionId: string): HistoryEntry[] {
  return entries.filter(entry => entry.sessionId !== sessionId)
}
