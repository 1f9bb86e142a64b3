import { randomUUID } from 'node:crypto'
import { extractNoteTitle } from '#shared/notes/note-title'
import type { NoteAttachment, NoteEntry } from '#shared/notes/records'
import type { AddAttachmentResult, CopyAttachmentRequest } from '#shared/notes/requests'
import { type AgentSettingsPatch, agentSettingsPatchSchema } from '#shared/settings/agent-schema'
import type { UserSettings } from '#shared/settings/schema'
import { AGENT_SETTINGS_FIELDS } from '#shared/settings/vocabulary'
import { stripAttachmentMarkup } from '#shared/text/html'
import { htmlToText } from '#shared/text/html-to-text'
import { startBroadcast } from '../../base/host'
import { currentUiLanguage } from '../../base/language'
import type { DatabaseStores, FallbackStores } from '../../database'
import type { SettingsWriter } from '../../settings/apply'
import type { SettingsStore } from '../../settings/settings-store'
import {
  agentNoteHtml,
  readableNoteHtml,
  renamedNoteHtml,
  rewrittenNoteHtml,
  storedMarkup,
} from '../note-text/agent-note-html'
import { listForeignFiles, showCopies } from '../note-text/foreign-files'
import { findPart, isEndless, LONGEST_PART, partsOfNote } from '../note-text/note-parts'
import type { AgentAppApi } from './environment'
import { noteSummaryForAgent, noteVersion } from './note-summary'

const MOST_FOUND_NOTES = 20
const MOST_LISTED_NOTES = 50

export interface AgentAppServices {
  stores: Pick<DatabaseStores | FallbackStores, 'notes' | 'folders'>
  settings: Pick<SettingsStore, 'read'>
  applySettings: SettingsWriter['applySettings']
  /** Moves a note and its recording to the trash. Without a trash, they are deleted for good. */
  deleteNote(sessionId: string): Promise<void>
  copyAttachment(request: CopyAttachmentRequest): Promise<AddAttachmentResult>
  /**
   * Asks the pages to save unsaved notes now. Otherwise a page saves them a moment after the user has typed.
   */
  saveDrafts(): Promise<unknown>
}

/** Gives the agent access to the user's notes and settings. The error messages are written for the model. */
export function createAgentAppApi(services: AgentAppServices): AgentAppApi {
  const { notes, folders } = services.stores
  const listNotes = async () => notes.list(currentUiLanguage())
  /**
   * Version of each note that the agent knows, by the id of the note. The agent must not overwrite later
   * changes, whether it passes a version or not.
   */
  const knownVersions = new Map<string, string>()
  const remember = (note: NoteEntry) => knownVersions.set(note.sessionId, noteVersion(note))
  const ownVersions = new Map<string, string>()
  const rememberOwn = (note: NoteEntry) => {
    remember(note)
    ownVersions.set(note.sessionId, noteVersion(note))
  }
  const isOwn = (note: NoteEntry) => ownVersions.get(note.sessionId) === noteVersion(note)

  /**
   * Puts a copy of the old note into the trash if the agent has replaced text of the user, since they weren't
   * asked before.
   */
  const keepInTrash = async (before: NoteEntry, after: NoteEntry) => {
    if (isOwn(before) || holdsAllOf(after, before)) return
    const copy = { ...before, sessionId: randomUUID(), hasAudio: false, attachments: [] }
    await notes.append(copy)
    await services.deleteNote(copy.sessionId)
  }

  /**
   * Gives a note copies of the files that belong to other notes. After merging notes, the old ones are often
   * deleted, and their files with them.
   */
  const withOwnFiles = async (note: NoteEntry): Promise<NoteEntry> => {
    const { sessionId } = note
    const copies = new Map<string, NoteAttachment>()
    for (const source of listForeignFiles(note.finalText, sessionId)) {
      const answer = await services.copyAttachment({ sessionId, source })
      if (answer.ok) copies.set(source.attachmentId, answer.attachment)
    }
    if (copies.size === 0) return note
    const changed = await notes.change(sessionId, ({ finalText }) => ({
      finalText: showCopies(finalText, sessionId, copies),
    }))
    return changed ?? note
  }

  return {
    async listNotes(folderId) {
      const all = await listNotes()
      const named = (await folders.list()).map(({ id, name }) => ({
        id,
        name,
        noteCount: all.filter(note => note.folderId === id).length,
      }))
      const wanted = folderId === undefined ? all : all.filter(note => note.folderId === folderId)
      return {
        folders: named,
        noteCount: wanted.length,
        notes: wanted.slice(0, MOST_LISTED_NOTES).map(noteSummaryForAgent),
        hint:
          wanted.length > MOST_LISTED_NOTES
            ? `These are the latest ${MOST_LISTED_NOTES} notes of ${wanted.length}. search_notes finds the others by their words, and folderId lists those of one folder.`
            : undefined,
      }
    },

    async readNote(id, part = 1) {
      const note = await notes.findById(id)
      if (!note) return null
      remember(note)
      const parts = partsOfNote(storedMarkup(note.finalText || note.rawText))
      const stored = findPart(parts, part)
      const isCut = isEndless(stored)
      const html = readableNoteHtml(isCut ? stored.slice(0, LONGEST_PART) : stored)
      const read = { ...noteSummaryForAgent(note), html, text: htmlToText(stripAttachmentMarkup(html)) }
      if (parts.length === 1 && !isCut) return read
      const hint = isCut
        ? 'The end of this part was left out, since it is too long. It can’t be rewritten.'
        : 'This is one part of a long note. To read another, or to rewrite one, pass its number as part.'
      return { ...read, part, parts: parts.length, hint }
    },

    async searchNotes(query, limit = MOST_FOUND_NOTES) {
      const most = Math.min(limit, MOST_LISTED_NOTES)
      const hits = await notes.searchNotes(query, { limit: most + 1 })
      const listed = new Map((await listNotes()).map(note => [note.sessionId, note]))
      const found = hits.flatMap(({ sessionId }) => listed.get(sessionId) ?? [])
      return {
        notes: found.slice(0, most).map(noteSummaryForAgent),
        hint:
          found.length > most
            ? 'More notes hold these words. Search for more words to find them.'
            : undefined,
      }
    },

    async createNote({ title, content, colorTag = 'blue' }) {
      if (!title?.trim() && !content?.trim()) throw new Error('create_note requires a title or content.')
      const note: NoteEntry = {
        sessionId: randomUUID(),
        createdAt: new Date().toISOString(),
        rawText: '',
        finalText: agentNoteHtml({ title, content }),
        hasAudio: false,
        colorTag,
        attachments: [],
      }
      await notes.append(note)
      const created = await withOwnFiles(note)
      rememberOwn(created)
      startBroadcast()
      return noteSummaryForAgent(created)
    },

    async updateNote({ id, title, content, part, colorTag, folderId, ifUnmodifiedSince }) {
      if (typeof folderId === 'string' && !(await folders.list()).some(({ id }) => id === folderId)) {
        throw new Error(`Folder not found: ${folderId}`)
      }
      const before = await notes.findById(id)
      if (!before) throw noteNotFound(id)
      const known = knownVersions.get(id)
      const expected = ifUnmodifiedSince ?? known ?? noteVersion(before)
      const newTitle = title?.trim()
      // Save what the user is typing in this note first, so that the edit can't overwrite it.
      if (content !== undefined || newTitle) await services.saveDrafts()
      let replaced = before
      const written = await notes.change(id, note => {
        replaced = note
        // Check that a new text overwrites no later edit by the user. Other changes are checked only if the
        // agent passes a version.
        if (content !== undefined || ifUnmodifiedSince) assertNoteUnmodified(note, expected)
        const stored = note.finalText || note.rawText
        const text = content === undefined ? stored : rewrittenNoteHtml(stored, { content, part })
        const finalText = newTitle ? renamedNoteHtml(text, newTitle) : text
        return { finalText: finalText === stored ? undefined : finalText, colorTag, folderId }
      })
      if (!written) throw noteNotFound(id)
      if (content !== undefined) await keepInTrash(replaced, written)
      const changed = content === undefined ? written : await withOwnFiles(written)
      // Remember the new version if the agent knows its text, so that its next edit isn't a conflict.
      if (content !== undefined || isOwn(replaced)) rememberOwn(changed)
      else if (noteVersion(replaced) === known) remember(changed)
      startBroadcast()
      return noteSummaryForAgent(changed)
    },

    async deleteNote(id) {
      const note = await notes.findById(id)
      if (!note) throw noteNotFound(id)
      await services.deleteNote(id)
      startBroadcast()
      return extractNoteTitle(note)
    },

    async getSettings() {
      return pickAgentSettings(await services.settings.read())
    },

    async updateSettings(patch) {
      const changes = agentSettingsPatchSchema.parse(patch)
      if (Object.keys(changes).length === 0) {
        throw new Error('update_app_settings requires at least one field to change.')
      }
      const { settings } = await services.applySettings(stored => ({ ...stored, ...changes }))
      return pickAgentSettings(settings)
    },
  }
}

function holdsAllOf(note: NoteEntry, other: NoteEntry): boolean {
  const [text, otherText] = [note, other].map(({ finalText, rawText }) => htmlToText(finalText || rawText))
  return otherText!.split('\n').every(line => text!.includes(line.trim()))
}

const noteNotFound = (id: string) => new Error(`Note not found: ${id}`)

function assertNoteUnmodified(note: NoteEntry, expected: string): void {
  const version = noteVersion(note)
  if (expected === version) return
  throw new Error(
    `Conflict: the note was modified at ${version} (expected ${expected}). Someone (likely the user) edited it after you read it — call read_note again, merge your change into the latest content, then retry.`,
  )
}

function pickAgentSettings(settings: UserSettings): Required<AgentSettingsPatch> {
  const members = AGENT_SETTINGS_FIELDS.map(name => [name, settings[name]])
  return Object.fromEntries(members)
}
