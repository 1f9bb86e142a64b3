/*
 * Fills an empty demo database with the sample notes, phrases, history and to-dos of one language.
 * `seedDemoDatabase` picks the content and passes it to one function per kind, each of which
 * writes through the app's own repositories or store. Times are counted back or forward from a
 * single `now`, and ids contain the revision of the activation. What varies between entries, such
 * as colour, app or duration, is derived from their index, so the same input gives the same
 * samples. Notes, history and to-dos pass through their schemas, so an invalid sample throws
 * instead of being stored.
 */
import type { Database } from 'better-sqlite3'
import { DEMO_OWNER, isoAfterDays } from '#shared/demo/records'
import type { SessionAction } from '#shared/dictation/records'
import { historyEntrySchema } from '#shared/history/records'
import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import { NOTE_COLOR_TAGS } from '#shared/notes/colors'
import { renderNoteMarkdown } from '#shared/notes/markdown-renderer'
import { noteEntrySchema } from '#shared/notes/records'
import { type HelpDoTodo, helpDoTodoSchema } from '#shared/todo/records'
import type { DatabaseResolver } from '../database/connection'
import { FoldersRepository } from '../database/folders-repository'
import { HistoryRepository } from '../database/history-repository'
import { NotesRepository } from '../database/notes-repository'
import { PhrasesRepository } from '../database/phrases-repository'
import { DEMO_WORKSPACE_CONTENT, type DemoContent } from './content'

/**
 * Has to fit the content: 12 phrases divided by 4 give the indexes 0 to 2 of three groups. More
 * phrases would point past the last group.
 */
const PHRASES_PER_GROUP = 4
/**
 * One shortcut per phrase, matched by index across both languages. Each row here covers one group.
 */
const DEMO_PHRASE_SHORTCUTS = [
  ...['ack', 'recap', 'meet', 'eg'],
  ...['lgtm', 'repro', 'scope', 'logs'],
  ...['goal', 'pilot', 'review', 'accept'],
]

/**
 * Seven names are repeated over the 18 entries, so the eighth entry uses the first app again.
 */
const DEMO_HISTORY_APPS: Record<ResolvedUiLanguage, string[]> = {
  zh: ['Cursor', 'WeChat', 'Notion', 'Mail', 'Safari', 'Linear', 'Xcode'],
  en: ['Cursor', 'Slack', 'Notion', 'Mail', 'Safari', 'Linear', 'Xcode'],
}
/**
 * One action per history entry, by position. It has to suit the text: index 3 is 'translate', and
 * the fourth sample in the content is a translation.
 */
const DEMO_HISTORY_ACTIONS: SessionAction[] = [
  ...(['insert', 'insert', 'note', 'translate', 'write', 'dealer'] as const),
  ...(['insert', 'note', 'insert', 'insert', 'write', 'note'] as const),
  ...(['translate', 'insert', 'dealer', 'insert', 'write', 'note'] as const),
]

/**
 * Days from today until the reminders of the first to-dos, at half past five. The other to-dos have no
 * reminder.
 */
const DEMO_TODO_REMINDER_DAYS = [0, 1, 4, 7]

/** Class that stores the sample to-dos in the database of demo mode. */
export type OpenTodoStore = new (
  resolveDb: DatabaseResolver,
) => {
  /**
   * `seedTodos` calls this before `applyPage` and ignores the result.
   */
  accounts: { read(owner: string): unknown }
  applyPage(owner: string, todos: HelpDoTodo[], cursor: number): void
}

interface Workspace {
  locale: ResolvedUiLanguage
  /**
   * Milliseconds since 1970. One value is used for all samples, so their distances in time stay
   * exact.
   */
  now: number
  /** Part of the sample ids, so that they differ each time that demo mode starts. */
  revision: number
  /**
   * The class itself, not an instance. `seedTodos` creates the store on the demo database.
   */
  openTodoStore: OpenTodoStore
}

/**
 * The repositories expect a function that returns the database. This one returns the given `db`
 * each time, so the samples can't end up in another database.
 */
export function seedDemoDatabase(db: Database, workspace: Workspace): void {
  const content = DEMO_WORKSPACE_CONTENT[workspace.locale]
  const resolveDb = () => db
  seedNotes(resolveDb, workspace, content)
  seedPhrases(resolveDb, workspace, content)
  seedHistory(resolveDb, workspace, content)
  seedTodos(resolveDb, workspace, content)
}

function seedNotes(resolveDb: DatabaseResolver, { now, revision }: Workspace, content: DemoContent): void {
  const folders = new FoldersRepository(resolveDb)
  const notes = new NotesRepository(resolveDb)
  // Folders come first, because the notes refer to their ids.
  const folderIds = content.folders.map(name => folders.create(name).id)
  const sessionIds = content.notes.map(([title, body], index) => {
    const sessionId = `demo-${revision}-note-${index + 1}`
    // The first note dates from yesterday and the tenth from ten days ago, so the order of the
    // content is newest first.
    const time = isoAfterDays(now, -(index + 1))
    // The title is stored as the raw text and again as the heading of the rendered body. Colours
    // start over when the list of tags is used up.
    notes.append(
      noteEntrySchema.parse({
        sessionId,
        createdAt: time,
        updatedAt: time,
        rawText: title,
        finalText: renderNoteMarkdown(`# ${title}\n\n${body}`),
        colorTag: NOTE_COLOR_TAGS[index % NOTE_COLOR_TAGS.length],
        hasAudio: false,
      }),
    )
    // Deals the notes out in turn. With three folders, index 4 goes to 4 % 3 = 1, the second
    // folder.
    notes.updateFolder(sessionId, folderIds[index % folderIds.length]!)
    return sessionId
  })
  // Pins the first two notes. This and the deletion below come after the loop, when all notes are
  // stored.
  for (const sessionId of sessionIds.slice(0, 2)) notes.pinInMemory(sessionId)
  // Gives the view of deleted notes one entry. It was deleted a day ago, while the note itself is
  // older.
  notes.softDelete(sessionIds.at(-1)!, isoAfterDays(now, -1))
}

function seedPhrases(
  resolveDb: DatabaseResolver,
  { now }: Workspace,
  { groups, phrases }: DemoContent,
): void {
  // The repository gets a clock that stands still at `now`, so its times agree with those of the
  // other samples.
  const store = new PhrasesRepository(resolveDb, () => new Date(now))
  const groupIds = groups.map(name => store.createGroup(name).id)
  for (const [index, text] of phrases.entries()) {
    // Index 5 goes to group floor(5 / 4) = 1 with the shortcut 'repro' and isn't pinned. Index 4
    // is pinned, as is the first phrase of each group.
    store.createPhrase({
      text,
      shortcut: DEMO_PHRASE_SHORTCUTS[index],
      groupId: groupIds[Math.floor(index / PHRASES_PER_GROUP)],
      isPinned: index % PHRASES_PER_GROUP === 0,
    })
  }
  // Creating groups and phrases counts as a local change. Marking the changes as acknowledged
  // brings the pending count to 0, as the tests expect.
  store.acknowledgeInMemoryChanges()
}

function seedHistory(
  resolveDb: DatabaseResolver,
  { locale, now, revision }: Workspace,
  content: DemoContent,
): void {
  const history = new HistoryRepository(resolveDb)
  const apps = DEMO_HISTORY_APPS[locale]
  for (const [index, [rawText, finalText]] of content.history.entries()) {
    const processName = apps[index % apps.length]!
    // Entries are 0.56 days apart: the first is about half an hour old, the eighteenth about nine
    // and a half days. The remainders scatter the durations within limits. At index 9, 17433 %
    // 16400 = 1033, which gives 3933 ms of speech; latency stays between 380 and 1339 ms.
    history.append(
      historyEntrySchema.parse({
        sessionId: `demo-${revision}-history-${index + 1}`,
        createdAt: isoAfterDays(now, -(0.56 * index + 0.02)),
        target: { processName, bundleId: `demo.${processName.toLowerCase()}` },
        state: 'done',
        rawText,
        finalText,
        corrected: true,
        model: 'streaming-asr',
        latencyMs: 380 + ((139 * index) % 960),
        durationMs: 2900 + ((1937 * index) % 16_400),
        outputMode: 'structure',
        hasAudio: false,
        action: DEMO_HISTORY_ACTIONS[index],
      }),
    )
  }
}

function seedTodos(
  resolveDb: DatabaseResolver,
  { now, revision, openTodoStore: TodoStore }: Workspace,
  content: DemoContent,
): void {
  // Indexes 0 to 3 get reminders, 0 and 3 are important, and from 6 on they are completed. `seq`
  // counts from 1, so the last to-do has the highest number.
  const todos = content.todos.map(([title, notes], index) =>
    helpDoTodoSchema.parse({
      id: `demo-${revision}-todo-${index + 1}`,
      title,
      notes,
      remind_at: reminderTime(now, DEMO_TODO_REMINDER_DAYS[index]),
      completed: index >= 6,
      is_important: index === 0 || index === 3,
      created_at: isoAfterDays(now, -(index + 2)),
      updated_at: isoAfterDays(now, -index / 2),
      deleted_at: null,
      version: 1,
      seq: index + 1,
    }),
  )
  const store = new TodoStore(resolveDb)
  store.accounts.read(DEMO_OWNER)
  // The cursor equals the highest `seq`, 9 for nine to-dos, so the page counts as read to its end.
  store.applyPage(DEMO_OWNER, todos, todos.length)
}

function reminderTime(now: number, days: number | undefined): string | null {
  // Compares with `undefined` because 0 is a valid value and means today. To-dos beyond the end of
  // the list of days get no reminder.
  if (days === undefined) return null
  const time = new Date(now)
  // Works in local calendar days. The date rolls over into the next month, so 30 June plus 4 is 4
  // July, and a clock change in between doesn't move the reminder from 17:30.
  time.setDate(time.getDate() + days)
  time.setHours(17, 30, 0, 0)
  return time.toISOString()
}
