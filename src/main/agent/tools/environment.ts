// What the tools of a turn can access. Each turn has an environment of its own, which its sub-agents share.
import type {
  AgentMemory,
  AgentMemoryUpdate,
  HomeAgentIntegration,
  HomeAgentInteractionAnswer,
  HomeAgentInteractionOption,
} from '#shared/agent/records'
import type { NoteColorTag } from '#shared/notes/colors'
import type { AgentSettingsPatch } from '#shared/settings/agent-schema'
import type { AgentSource } from '../turn/turn'

export interface AgentToolEnvironment {
  toolApi: AgentToolApi
  memoryApi: AgentMemoryApi
  appApi?: AgentAppApi
  askUser(question: AgentQuestion): Promise<AgentQuestionOutcome>
}

export function appApiOf({ appApi }: AgentToolEnvironment): AgentAppApi {
  if (!appApi) throw new Error('该工具只能在 Nuvra 内置 Agent 中使用')
  return appApi
}

interface Abortable {
  signal?: AbortSignal
}

export interface AgentMemoryApi {
  get(request?: Abortable): Promise<AgentMemory>
  put(update: AgentMemoryUpdate, request?: Abortable): Promise<AgentMemory>
  delete(): Promise<AgentMemory>
}

export interface AgentQuestion {
  question: string
  description?: string
  /** The command or other content that the user is asked to allow, shown word for word with all its lines. */
  command?: string
  options?: HomeAgentInteractionOption[]
  allowCustomInput: boolean
  source: AgentSource
  signal: AbortSignal
}

export type AgentQuestionOutcome =
  | { kind: 'answered'; answer: HomeAgentInteractionAnswer }
  | { kind: 'dismissed'; reason: 'user_dismissed' }
  | { kind: 'cancelled'; reason: 'runtime_aborted' }

// Types for the web and for the services that the user has connected.

export interface WebSearchResult {
  title: string
  url: string
  snippet: string
  publishedAt?: string
}

export interface FetchedPage {
  status: number
  contentType: string
  body: string
  url?: string
  finalUrl?: string
  title?: string
  truncated?: true
  source?: 'local'
}

export interface AgentToolApi {
  listIntegrations(request?: Abortable): Promise<HomeAgentIntegration[]>
  webFetch(request: Abortable & { url: string; headers?: Record<string, string> }): Promise<FetchedPage>
  webSearch(
    request: Abortable & { query: string; count?: number },
  ): Promise<{ query: string; results: WebSearchResult[]; source?: string }>
  notionSearch(request: Abortable & { query: string; pageSize?: number }): Promise<unknown>
  gmailSearch(request: Abortable & { query: string; maxResults?: number }): Promise<unknown>
  googleCalendarList(
    request: Abortable & { timeMin?: string; timeMax?: string; maxResults?: number },
  ): Promise<unknown>
}

// Types for the user's notes and some settings.

export interface AgentNoteSummary {
  id: string
  title: string
  preview: string
  colorTag: NoteColorTag
  folderId: string | null
  createdAt: string
  updatedAt?: string
  /** Version of the note, which changes with every edit of its text. */
  version: string
}

export interface AgentNoteList {
  notes: AgentNoteSummary[]
  /** Tells the model how to find notes that are missing in the list. */
  hint?: string
}

export interface AgentNoteText extends AgentNoteSummary {
  html: string
  text: string
  /**
   * Only for a long note: the number of this part, the number of all parts, and an explanation for the model.
   */
  part?: number
  parts?: number
  hint?: string
}

export interface AgentNoteChange {
  id: string
  title?: string
  content?: string
  /** Number of the part of a long note that `content` replaces. */
  part?: number
  colorTag?: NoteColorTag
  folderId?: string | null
  ifUnmodifiedSince?: string
}

export interface AgentAppApi {
  listNotes(
    folderId?: string,
  ): Promise<
    AgentNoteList & { noteCount: number; folders: { id: string; name: string; noteCount: number }[] }
  >
  readNote(id: string, part?: number): Promise<AgentNoteText | null>
  searchNotes(query: string, limit?: number): Promise<AgentNoteList>
  createNote(note: { title?: string; content?: string; colorTag?: NoteColorTag }): Promise<AgentNoteSummary>
  updateNote(change: AgentNoteChange): Promise<AgentNoteSummary>
  /** Deletes a note and resolves to its title. */
  deleteNote(id: string): Promise<string>
  getSettings(): Promise<Required<AgentSettingsPatch>>
  updateSettings(patch: AgentSettingsPatch): Promise<Required<AgentSettingsPatch>>
}
