/*
 * Implements the notes store on a single JSON list. Each change is a function that gets the stored
 * notes and returns the new ones; returning the same array means that nothing is written. The
 * store also looks after a welcome note, which the first `list` adds to an empty list and which
 * follows the language until it is edited. For this, it remembers the language of the last
 * listing.
 */
import path from 'node:path'
import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import type { NoteColorTag } from '#shared/notes/colors'
import { type NoteEntry, noteEntrySchema } from '#shared/notes/records'
import { NOTE_NOT_FOUND, WELCOME_NOTE_ID } from '#shared/notes/requests'
import { htmlToPlainText } from '#shared/text/html-to-text'
import { compareNotes } from '../note-order'
import type { NoteChange, NotesStore } from '../stores'
import { buildWelcomeNoteHtml } from '../welcome-note'
import { JsonList, patchItems } from './json-list'

/** Notes in `notes.json`, for when the database can't be used: without trash and attachments. */
export class NotesJsonStore implements NotesStore {
  readonly #notes: JsonList<NoteEntry>
  readonly #interfaceLanguage: () => ResolvedUiLanguage
  /** Language of the last `list`. `null` until the first one, which adds a welcome note to an empty list. */
  #listedLanguage: ResolvedUiLanguage | null = null

  constructor(userDataFolder: string, interfaceLanguage: () => ResolvedUiLanguage = () => 'zh') {
    this.#notes = new JsonList(path.join(userDataFolder, 'notes.json'), noteEntrySchema)
    this.#interfaceLanguage = interfaceLanguage
  }

  async list(language = this.#currentLanguage()): Promise<NoteEntry[]> {
    if (this.#listedLanguage === null) {
      // Only the first listing does this, so a list that the user empties later stays empty.
      await this.#notes.change(notes => (notes.length === 0 ? [buildWelcomeNoteEntry(language)] : notes))
    }
    // Also true at the first listing, when a stored welcome note may be in another language. The
    // language is remembered after the translation, so a failed one is tried again.
    if (this.#listedLanguage !== language) {
      await this.refreshWelcomeNote(language)
      this.#listedLanguage = language
    }
    return (await this.#notes.read()).toSorted(compareNotes)
  }

  async findById(sessionId: string): Promise<NoteEntry | null> {
    return (await this.#notes.read()).find(note => note.sessionId === sessionId) ?? null
  }

  /** Finds the notes that contain every word of the query. There are few notes, so no index is needed. */
  async searchNotes(query: string): Promise<{ sessionId: string }[]> {
    // Spaces at the ends would give empty words, which every text contains: " Blue pen " becomes
    // "blue" and "pen".
    const words = query.toLowerCase().split(/\s+/).filter(Boolean)
    const holdsAll = ({ finalText }: NoteEntry) => {
      const text = htmlToPlainText(finalText).toLowerCase()
      // `every` is true for an empty list, so without the check of the length, a blank query would
      // find all notes.
      return words.length > 0 && words.every(word => text.includes(word))
    }
    return (await this.#notes.read()).filter(holdsAll)
  }

  async storedIds(): Promise<string[]> {
    return (await this.#notes.read()).map(note => note.sessionId)
  }

  /** Adds the note, or replaces the one with the same id, whose creation time and folder are kept. */
  append(note: NoteEntry): Promise<NoteEntry[]> {
    return this.#notes.change(notes => {
      const stored = notes.find(other => other.sessionId === note.sessionId)
      // For a new note this is `undefined`, and spreading it adds nothing. For a stored one, it
      // overrides the time and folder of the note passed in.
      const kept = stored && { createdAt: stored.createdAt, folderId: stored.folderId }
      return [{ ...note, ...kept }, ...notes.filter(other => other !== stored)]
    })
  }

  remove(sessionId: string): Promise<NoteEntry[]> {
    return this.#notes.change(notes => notes.filter(note => note.sessionId !== sessionId))
  }

  updateAudioFlag(sessionId: string, hasAudio: boolean): Promise<void> {
    return this.#patch(sessionId, { hasAudio })
  }

  updateColor(sessionId: string, colorTag: NoteColorTag): Promise<void> {
    return this.#patch(sessionId, { colorTag })
  }

  async updateText(sessionId: string, finalText: string): Promise<void> {
    // `#patch` ignores unknown ids, so a missing note has to be reported here.
    if (!(await this.findById(sessionId))) throw new Error(NOTE_NOT_FOUND)
    // The time also marks a welcome note as edited, which ends its translation.
    await this.#patch(sessionId, { finalText, updatedAt: new Date().toISOString() })
  }

  updateFolder(sessionId: string, folderId: string | null): Promise<void> {
    return this.#patch(sessionId, { folderId })
  }

  async change(sessionId: string, decide: (note: NoteEntry) => NoteChange): Promise<NoteEntry | null> {
    const isWanted = (note: NoteEntry) => note.sessionId === sessionId
    // `decide` runs inside the change, so no other change can come between reading the note and
    // storing the decision.
    const notes = await this.#notes.change(stored => {
      const note = stored.find(isWanted)
      if (!note) return stored
      // Only `undefined` keeps the stored value: `folderId: null` takes the note out of its
      // folder.
      const { finalText, colorTag = note.colorTag, folderId = note.folderId } = decide(note)
      // An empty text is a change, too. Without a new text this is `false`, which adds nothing
      // when spread, so a new colour or folder leaves `updatedAt` alone.
      const text = finalText !== undefined && { finalText, updatedAt: new Date().toISOString() }
      return patchItems(stored, isWanted, { ...text, colorTag, folderId })
    })
    // Gives `null` if the note wasn't found; `decide` was not called then.
    return notes.find(isWanted) ?? null
  }

  /** Takes all notes out of a folder. */
  async clearFolder(folderId: string): Promise<void> {
    await this.#notes.change(notes =>
      patchItems(notes, note => note.folderId === folderId, { folderId: null }),
    )
  }

  /**
   * Unlike the first `list`, this also adds the welcome note beside other notes, but never a
   * second one.
   */
  async seedWelcomeNote(language = this.#currentLanguage()): Promise<void> {
    await this.#notes.change(notes =>
      notes.some(note => note.sessionId === WELCOME_NOTE_ID)
        ? notes
        : [buildWelcomeNoteEntry(language), ...notes],
    )
  }

  /** Translates the welcome note into the interface language, unless the user has edited it. */
  async refreshWelcomeNote(language: ResolvedUiLanguage): Promise<void> {
    const finalText = buildWelcomeNoteHtml(language)
    // The comparison of the texts avoids a needless write. The translation doesn't set
    // `updatedAt`, so the note can be translated again later.
    const isOutdated = (note: NoteEntry) =>
      note.sessionId === WELCOME_NOTE_ID && !note.updatedAt && note.finalText !== finalText
    await this.#notes.change(notes => patchItems(notes, isOutdated, { finalText }))
  }

  async clear(): Promise<void> {
    await this.#notes.change(() => [])
  }

  flush(): Promise<void> {
    return this.#notes.flush()
  }

  #currentLanguage(): ResolvedUiLanguage {
    // Once notes were listed, their language wins over that of the interface: after `list('en')`,
    // a plain `list()` stays English.
    return this.#listedLanguage ?? this.#interfaceLanguage()
  }

  async #patch(sessionId: string, changes: Partial<NoteEntry>): Promise<void> {
    await this.#notes.change(notes => patchItems(notes, note => note.sessionId === sessionId, changes))
  }
}

/**
 * Leaves `updatedAt` out, by which `refreshWelcomeNote` recognizes an unedited note.
 */
function buildWelcomeNoteEntry(language: ResolvedUiLanguage): NoteEntry {
  return {
    sessionId: WELCOME_NOTE_ID,
    createdAt: new Date().toISOString(),
    rawText: '',
    finalText: buildWelcomeNoteHtml(language),
    hasAudio: false,
    colorTag: 'blue',
    attachments: [],
  }
}
