import { randomUUID } from 'node:crypto'
import { setImmediate } from 'node:timers/promises'
import { noteEntryPlainText } from '#shared/capsule/drag-payload'
import type { NoteEntry } from '#shared/notes/records'
import { type AgentSettingsPatch, agentSettingsPatchSchema } from '#shared/settings/agent-schema'
import type { UserSettings } from '#shared/settings/schema'
import { AGENT_SETTINGS_FIELDS } from '#shared/settings/vocabulary'
import { startBroadcast } from '../../base/host'
import { currentUiLanguage } from '../../base/language'
import type { DatabaseStores, FallbackStores } from '../../database'
import type { SettingsWriter } from '../../settings/apply'
import type { SettingsStore } from '../../settings/settings-store'
import { agentNoteHtml, rewrittenNoteHtml } from './agent-note-html'
import type { AgentAppApi, AgentNoteSummary } from './environment'
import { noteSummaryForAgent, noteVersion } from './note-summary'

const MOST_FOUND_NOTES = 20
const SUMMARIES_AT_ONCE = 100

export interface AgentAppServices {
  stores: Pick<DatabaseStores | FallbackStores, 'notes' | 'folders'>
  settings: Pick<SettingsStore, 'read'>
  applySettings: SettingsWriter['applySettings']
  /** Into the trash, where there is one, with its recording. */
  deleteNote(sessionId: string): Promise<void>
  /** What the user types in a note is stored a moment later, or when somebody asks for it. */
  saveDrafts(): Promise<void>
}

/** What the agent may do with the user's notes and settings. Its messages are written for the model. */
export function createAgentAppApi(services: AgentAppServices): AgentAppApi {
  const { notes, folders } = services.stores
  const listNotes = async () => notes.list(currentUiLanguage())

  return {
    async listNotes() {
      const named = (await folders.list()).map(({ id, name }) => ({ id, name }))
      // Of very many notes the model gets the first ones only, but all folders.
      return { folders: named, notes: await summarize(await listNotes()) }
    },

    async readNote(id) {
      const note = await notes.findById(id)
      return note && { ...noteSummaryForAgent(note), html: note.finalText, text: noteEntryPlainText(note) }
    },

    async searchNotes(query, limit = MOST_FOUND_NOTES) {
      const hits = await notes.searchNotes(query, { limit })
      const listed = new Map((await listNotes()).map(note => [note.sessionId, note]))
      const found = hits.flatMap(({ sessionId }) => listed.get(sessionId) ?? [])
      return found.slice(0, limit).map(noteSummaryForAgent)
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
      startBroadcast()
      return noteSummaryForAgent(note)
    },

    async updateNote({ id, content, colorTag, folderId, ifUnmodifiedSince }) {
      if (typeof folderId === 'string' && !(await folders.list()).some(({ id }) => id === folderId)) {
        throw new Error(`Folder not found: ${folderId}`)
      }
      const before = await notes.findById(id)
      if (!before) throw noteNotFound(id)
      // Whoever is writing in the note keeps their words, and the agent hears of them.
      if (content !== undefined) await services.saveDrafts()
      const changed = await notes.change(id, note => {
        assertNoteUnmodified(note, ifUnmodifiedSince ?? noteVersion(before))
        return {
          finalText: content === undefined ? undefined : rewrittenNoteHtml(note.finalText, content),
          colorTag,
          folderId,
        }
      })
      if (!changed) throw noteNotFound(id)
      startBroadcast()
      return noteSummaryForAgent(changed)
    },

    async deleteNote(id) {
      if (!(await notes.findById(id))) throw noteNotFound(id)
      await services.deleteNote(id)
      startBroadcast()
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

/** Thousands of notes take a while: a dictation can begin in between. */
async function summarize(notes: NoteEntry[]): Promise<AgentNoteSummary[]> {
  const summaries: AgentNoteSummary[] = []
  for (const note of notes) {
    if (summaries.length % SUMMARIES_AT_ONCE === 0) await setImmediate()
    summaries.push(noteSummaryForAgent(note))
  }
  return summaries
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
