import type { HistoryEntry } from '#shared/history/records'
import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import type { NoteColorTag } from '#shared/notes/colors'
import type { FolderEntry, NoteAttachment, NoteEntry } from '#shared/notes/records'
import type { OutputMode } from '#shared/settings/vocabulary'

// Functions that the database and the fallback files have in common. The database returns results directly,
// the files return promises, so code that works with both has to await every result.

export type Awaitable<T> = T | Promise<T>

export type NoteChange = Partial<Pick<NoteEntry, 'finalText' | 'colorTag' | 'folderId'>>

export interface NotesStore {
  /**
   * Notes outside the trash, in the order of `compareNotes`. The welcome note is translated into `language`,
   * by default that of the previous call, and at first that of the interface.
   */
  list(language?: ResolvedUiLanguage): Awaitable<NoteEntry[]>
  findById(sessionId: string): Awaitable<NoteEntry | null>
  /** Ids of all stored notes, including unreadable ones and those in the trash. */
  storedIds(): Awaitable<string[]>
  /** Adds the note or replaces the one with its id. */
  append(note: NoteEntry): Awaitable<NoteEntry[]>
  /** Removes the note for good. */
  remove(sessionId: string): Awaitable<NoteEntry[]>
  updateAudioFlag(sessionId: string, hasAudio: boolean): Awaitable<void>
  updateColor(sessionId: string, colorTag: NoteColorTag): Awaitable<void>
  /**
   * Saves the text of a note, even if the note is in the trash. Throws `NOTE_NOT_FOUND` if there is no such
   * note, so that a lost text doesn't count as saved.
   */
  updateText(sessionId: string, finalText: string): Awaitable<void>
  updateFolder(sessionId: string, folderId: string | null): Awaitable<void>
  /**
   * Reads and changes a note outside the trash in one step, so that no other change can come in between.
   * Returns the changed note, or `null` if there is none. If `decide` throws, nothing is changed.
   */
  change(sessionId: string, decide: (note: NoteEntry) => NoteChange): Awaitable<NoteEntry | null>
  seedWelcomeNote(language?: ResolvedUiLanguage): Awaitable<void>
  refreshWelcomeNote(language: ResolvedUiLanguage): Awaitable<void>
  clear(): Awaitable<void>
}

export interface HistoryStore {
  /** History entries outside the trash, newest first. */
  list(): Awaitable<HistoryEntry[]>
  /** Ids of all stored history entries, including unreadable ones and those in the trash. */
  storedIds(): Awaitable<string[]>
  /** Adds the history entry or replaces the one with its id. */
  append(entry: HistoryEntry): Awaitable<HistoryEntry[]>
  /** Removes the history entry for good. */
  remove(sessionId: string): Awaitable<HistoryEntry[]>
  updateAudioFlag(sessionId: string, hasAudio: boolean): Awaitable<void>
  updateText(sessionId: string, finalText: string, outputMode?: OutputMode): Awaitable<void>
  clear(): Awaitable<void>
}

export interface FoldersStore {
  /** All folders by name. */
  list(): Awaitable<FolderEntry[]>
  /** Creates a folder. Throws "folder name cannot be empty", as `rename` does. */
  create(name: string): Awaitable<FolderEntry>
  rename(folderId: string, name: string): Awaitable<void>
  /** Deletes the folder. Its notes stay, without a folder. */
  remove(folderId: string): Awaitable<void>
}

export interface AttachmentLookup {
  attachment: NoteAttachment
  /** Id of the note to which the attachment belongs. */
  sessionId: string
}

export interface AttachmentsStore {
  /** Finds an attachment, even if it was removed from its text or is in the trash with its note. */
  findById(attachmentId: string): AttachmentLookup | null
  insert(sessionId: string, attachment: NoteAttachment): void
  /** Deletes the record of an attachment and returns it; `null` if there is none. */
  hardDelete(attachmentId: string): NoteAttachment | null
  /** Ids of attachments that were removed from the text of their note, while the note isn't in the trash. */
  idsRemovedFromText(): string[]
  /** Finds an attachment that was removed from its text and that no note shows any more; `null` otherwise. */
  findUnused(attachmentId: string): StoredAttachment | null
  /**
   * Finds attachments of the given notes in the trash that the text of another note shows, too. That happens
   * if they could not be copied when they were pasted there, as on a full disk.
   */
  listShared(sessionIds: string[]): SharedAttachment[]
  /** Assigns a shared attachment to the other note that shows it, and updates the links in its text. */
  handOver(attachment: SharedAttachment, filePath: string): void
}

export interface SharedAttachment extends StoredAttachment {
  id: string
  /** Id of the other note that shows the attachment and takes it over. */
  otherNoteId: string
}

export interface StoredAttachment {
  sessionId: string
  filePath: string
}

export interface ExpiredTrashItem {
  sessionId: string
  deletedAt: string
}

/** Trims the name of a folder. Throws if it is empty. */
export function normalizeFolderName(name: string): string {
  const trimmed = name.trim()
  if (!trimmed) throw new Error('folder name cannot be empty')
  return trimmed
}
