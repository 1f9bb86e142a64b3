/*
 * Lets the agent list, read, search, create, update and delete the user's notes. Each call gets
 * the app API from `environment` only when it runs, and hands it the input that the schema has
 * accepted. An update first passes through `meantChange`, which drops parameters that were merely
 * filled in. Deleting is the one call here that describes itself for a question to the user.
 */
import { z } from 'zod'
import { noteColorTagSchema } from '#shared/notes/records'
import { mt } from '../../base/language'
import { type AgentNoteChange, type AgentToolEnvironment, appApiOf } from './environment'
import { defineTool } from './tool'

export function noteTools(environment: AgentToolEnvironment) {
  return {
    list_notes: defineTool({
      description:
        "List the user's built-in Nuvra notes, the latest ones first, and all folders. Use before reading or editing a note.",
      parameters: z.strictObject({ folderId: z.string().optional() }),
      // An empty `folderId` counts as left out, so it isn't looked up as the id of a folder.
      execute: async ({ folderId }) => appApiOf(environment).listNotes(folderId || undefined),
    }),
    read_note: defineTool({
      description:
        'Read one built-in Nuvra note by id, including HTML, plain text, and version. Of a long note you get one part at a time.',
      parameters: z.strictObject({ id: z.string(), part: z.number().int().min(1).optional() }),
      // A missing note is returned as an ordinary result with an `error`, not thrown, so the model
      // sees which id was wrong.
      execute: async ({ id, part }) =>
        (await appApiOf(environment).readNote(id, part)) ?? { error: `Note not found: ${id}` },
    }),
    search_notes: defineTool({
      description: "Full-text search the user's built-in Nuvra notes.",
      parameters: z.strictObject({ query: z.string(), limit: z.number().min(1).max(100).optional() }),
      async execute({ query, limit }) {
        const appApi = appApiOf(environment)
        // A query of spaces alone passes the schema, so it is refused here, before any search.
        if (!query.trim()) throw new Error('search_notes requires a query')
        return appApi.searchNotes(query.trim(), limit)
      },
    }),
    create_note: defineTool({
      description:
        'Create a built-in Nuvra note from a title and/or content: Markdown, plain text or simple HTML. The content needn’t repeat the title.',
      parameters: z.strictObject({
        title: z.string().optional(),
        content: z.string().optional(),
        colorTag: noteColorTagSchema.optional(),
      }),
      execute: async note => ({ ok: true, note: await appApiOf(environment).createNote(note) }),
    }),
    update_note: defineTool({
      description:
        'Update a built-in Nuvra note. content replaces the whole body, or the given part of a long note: to change something in it, send the html from read_note with that change. Pictures and files stay, and the words of the user that it replaces go to the trash. Pass ifUnmodifiedSince from read_note to protect concurrent edits.',
      parameters: z.strictObject({
        id: z.string(),
        title: z.string().optional(),
        content: z.string().optional(),
        part: z.number().int().min(1).optional(),
        colorTag: noteColorTagSchema.optional(),
        folderId: z.string().nullable().optional(),
        ifUnmodifiedSince: z.string().optional(),
      }),
      execute: async change => ({
        ok: true,
        note: await appApiOf(environment).updateNote(meantChange(change)),
      }),
    }),
    delete_note: defineTool({
      description: 'Move a built-in Nuvra note to the trash. The user can restore it later.',
      parameters: z.strictObject({ id: z.string() }),
      // The user sees the note's title. The id stands in when the note isn't found, so that the
      // question still names something.
      describe: async ({ id }) => ({
        question: mt('删除这条笔记吗？'),
        details: (await appApiOf(environment).readNote(id))?.title ?? id,
        scope: mt('删除任何笔记'),
      }),
      async execute({ id }) {
        return { ok: true, title: await appApiOf(environment).deleteNote(id) }
      },
    }),
  }
}

/**
 * Removes empty parameters. Many models fill in every parameter, with "" or `null` where they want no change,
 * and that must not delete anything in the note.
 */
function meantChange({ id, folderId, ...change }: AgentNoteChange): AgentNoteChange {
  // Blank strings and `null` go, numbers such as `part` stay: title "" with content "New" leaves
  // only the content. A title or body therefore can't be emptied through this tool.
  const said = Object.entries(change).filter(([, value]) => String(value ?? '').trim())
  // `null` takes a note out of its folder only as the sole change, since many models fill in every parameter.
  const isMeant = folderId === null ? said.every(([name]) => name === 'ifUnmodifiedSince') : folderId
  // `ifUnmodifiedSince` is a condition, not a change, so `null` beside it alone still counts. With
  // `folderId: null` and title "New", only the title is sent and the note keeps its folder. An
  // empty `folderId` is dropped in every case.
  return { id, ...Object.fromEntries(said), ...(isMeant && { folderId }) }
}
