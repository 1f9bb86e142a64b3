import type { HistoryEntry } from '#shared/history/records'
import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import type { NoteColorTag } from '#shared/notes/colors'
import type { FolderEntry, NoteAttachment, NoteEntry } from '#shared/notes/records'
import type { OutputMode } from '#shared/settings/vocabulary'

// What the database and the fallback files both offer. The database answers at once, the files by promise:
// whoever takes a store as one of these awaits every answer.

export type Awaitable<T> = T | Promise<T>

export type NoteChange = Partial<Pick<NoteEntry, 'finalText' | 'colorTag' | 'folderId'>>

export interface NotesStore {
  /** Live notes, in the order of `compareNotes`. Without a language the welcome note keeps the one it has. */
  list(language?: ResolvedUiLanguage): Awaitable<NoteEntry[]>
  findById(sessionId: string): Awaitable<NoteEntry | null>
  /** Of everything that is stored, also of what lies in the trash or can't be read. */
  storedIds(): Awaitable<string[]>
  /** Adds the note or replaces the one with its id. */
  append(note: NoteEntry): Awaitable<NoteEntry[]>
  /** Removes the note for good. */
  remove(sessionId: string): Awaitable<NoteEntry[]>
  updateAudioFlag(sessionId: string, hasAudio: boolean): Awaitable<void>
  updateColor(sessionId: string, colorTag: NoteColorTag): Awaitable<void>
  /** Also of a note in the trash. Fails with `NOTE_NOT_FOUND`: no text counts as saved that isn't. */
  updateText(sessionId: string, finalText: string): Awaitable<void>
  updateFolder(sessionId: string, folderId: string | null): Awaitable<void>
  /**
   * Looks at a live note and changes it in one step, so that nobody else's change comes in between. Gives what the note
   * has become, or null when there is none. When `decide` throws, nothing has changed.
   */
  change(sessionId: string, decide: (note: NoteEntry) => NoteChange): Awaitable<NoteEntry | null>
  seedWelcomeNote(language?: ResolvedUiLanguage): Awaitable<void>
  refreshWelcomeNote(language: ResolvedUiLanguage): Awaitable<void>
  clear(): Awaitable<void>
}

export interface HistoryStore {
  /** Live entries, newest first. */
  list(): Awaitable<HistoryEntry[]>
  /** Of everything that is stored, also of what lies in the trash or can't be read. */
  storedIds(): Awaitable<string[]>
  /** Adds the entry or replaces the one with its id. */
  append(entry: HistoryEntry): Awaitable<HistoryEntry[]>
  /** Removes the entry for good. */
  remove(sessionId: string): Awaitable<HistoryEntry[]>
  updateAudioFlag(sessionId: string, hasAudio: boolean): Awaitable<void>
  updateText(sessionId: string, finalText: string, outputMode?: OutputMode): Awaitable<void>
  clear(): Awaitable<void>
}

export interface FoldersStore {
  /** All folders by name. */
  list(): Awaitable<FolderEntry[]>
  /** Fails with "folder name cannot be empty", as `rename` does. */
  create(name: string): Awaitable<FolderEntry>
  rename(folderId: string, name: string): Awaitable<void>
  /** Its notes stay, without a folder. */
  remove(folderId: string): Awaitable<void>
}

export interface AttachmentLookup {
  attachment: NoteAttachment
  /** The note that owns it. */
  sessionId: string
}

export interface AttachmentsStore {
  /** Also finds one that was taken out of its text, or lies in the trash with its note. */
  findById(attachmentId: string): AttachmentLookup | null
  insert(sessionId: string, attachment: NoteAttachment): void
  /** Gives what it deleted. */
  hardDelete(attachmentId: string): NoteAttachment | null
  /** Of files that were taken out of the text of a live note. */
  takenOutIds(): string[]
  /** Null for any other file, and for one that the text of any note leads to. */
  findUnused(attachmentId: string): StoredAttachment | null
  /**
   * Files of trashed notes among these that the text of another note shows: the disk may have been too full to copy them when
   * they were pasted there.
   */
  listShared(sessionIds: string[]): SharedAttachment[]
  /** Makes a shared file one of the other note, whose text then leads to it there. */
  handOver(attachment: SharedAttachment, filePath: string): void
}

export interface SharedAttachment extends StoredAttachment {
  id: string
  /** The other note. */
  heirId: string
}

export interface StoredAttachment {
  sessionId: string
  filePath: string
}

export interface ExpiredTrashItem {
  sessionId: string
  deletedAt: string
}

/** A folder's name as both stores keep it. */
export function normalizeFolderName(name: string): string {
  const trimmed = name.trim()
  if (!trimmed) throw new Error('folder name cannot be empty')
  return trimmed
}
