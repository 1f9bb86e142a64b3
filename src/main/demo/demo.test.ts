/*
 * Runs demo mode against real stores in a temporary folder, with a fake desktop and a stub host,
 * and checks what users would see and what reaches the disk. Each test gets new stores, settings
 * and a new feature, then enters demo mode through the same request handlers as the debug window.
 * The expected counts follow from the sample content and the rules by which it is seeded, so a
 * change there has to be matched here. The statistics need none of this setup, since they are
 * computed from a query, a language and a fixed time.
 */
import { createHash } from 'node:crypto'
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { Page } from '#desktop/contract'
import { DEMO_OWNER } from '#shared/demo/records'
import { translateUiText } from '#shared/i18n/translate'
import { parseTodoNotes } from '#shared/todo/notes'
import {
  currentDemoRevision,
  getDemoModeStatus,
  getDemoWorkspace,
  setDemoWorkspace,
} from '../base/demo-state'
import type { Feature } from '../base/feature'
import { type Host, initHost } from '../base/host'
import { mainState } from '../base/state'
import { installFakeDesktop } from '../base/testing/fake-desktop'
import { createStores, type DatabaseStores } from '../database'
import { createSettingsWriter, type SettingsWriter } from '../settings/apply'
import { SettingsStore } from '../settings/settings-store'
import { HelpDoTodoStore } from '../todo/todo-store'
import { demoFeature } from '.'
import { DEMO_WORKSPACE_CONTENT } from './content'
import { buildDemoStats } from './stats'

/**
 * These are assigned again before each test. The helpers below read them when they are called, so
 * they work with the current test's objects.
 */
let folder: string
let desktop: ReturnType<typeof installFakeDesktop>
let settings: SettingsStore
let writer: SettingsWriter
let stores: DatabaseStores
let feature: Feature
/**
 * Runs the task at once by default. One test replaces it for a single call to make something
 * happen in the middle of the activation.
 */
const withRefreshesPaused = vi.fn((task: () => Promise<unknown>) => task())
const saveDrafts = vi.fn(async () => {})
const demoModeChanged = vi.fn(async () => {})

// The order counts: the writer reports language changes to the feature, so the feature has to
// exist before the first settings are applied. At that point no demo workspace is set, so
// `setDemoLocale` returns without doing anything.
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'demo-'))
  desktop = installFakeDesktop()
  // Demo mode can only be started from the page of this window.
  mainState.debugWindow = desktop.windows.create({ width: 1, height: 1, page: {} })
  // `toggleDemoMode` returns whatever the host broadcasts. This stub answers with a copy of the
  // demo status, which lets a test inspect the result of `leave()`.
  initHost({ broadcastSnapshot: async () => ({ demoMode: { ...getDemoModeStatus() } }) } as unknown as Host)
  settings = new SettingsStore({ folder, platform: 'linux', locale: () => 'en-US' })
  const logger = { ...console, info: () => {} }
  stores = createStores({ userDataFolder: folder, interfaceLanguage: () => 'en', logger }) as DatabaseStores
  writer = createSettingsWriter({
    ...desktop,
    settings,
    settingsChanged: async () => {},
    // The arrow function looks up `feature` only when the language changes, because the variable
    // is assigned after the writer is created.
    languageChanged: async language => feature.languageChanged?.(language),
  })
  feature = createFeature()
  // English and the dark theme are the user's own choice here. Tests change both in demo mode and
  // expect them back afterwards.
  await writer.applySettings(stored => ({ ...stored, uiLanguage: 'en', theme: 'dark' }))
  // Gives the user exactly one note of their own. A list of length 1 therefore means that the
  // user's data is showing, not the samples.
  stores.notes.seedWelcomeNote()
})
// The demo workspace and the mocks outlive a test, so both are reset here. Clearing the mocks
// forgets their calls but keeps their default implementations. The database is closed before its
// folder is deleted.
afterEach(async () => {
  setDemoWorkspace(null)
  stores.database.closeDatabase()
  vi.clearAllMocks()
  await rm(folder, { recursive: true })
})

/**
 * Passing `null` stands for a user whose data isn't in a database. Without an argument, the
 * default is evaluated at the call and picks the current test's database.
 */
function createFeature(database: DatabaseStores['database'] | null = stores.database): Feature {
  return demoFeature({
    settings,
    settingsWriter: writer,
    database,
    refresher: { withRefreshesPaused } as never,
    theme: desktop.theme,
    saveDrafts,
    // Hands over the real class, so the to-do samples pass through the same storage code that
    // reads them back in the test.
    loadTodoStore: async () => HelpDoTodoStore,
    demoModeChanged,
  })
}

/**
 * The handler throws synchronously when the page is wrong. Being `async`, this wrapper turns that
 * into a rejected promise, which `rejects` can check. The default page is looked up at each call.
 */
const enter = async (page: Page = mainState.debugWindow!.page) => feature.requests!.debugEnableDemoMode!(page)
const leave = async () => feature.requests!.debugDisableDemoMode!(mainState.debugWindow!.page)

/**
 * Pairs each file name with a hash of its contents, so that an added, removed or changed file
 * makes the comparison fail. It expects a flat folder, since `readFile` rejects for a directory.
 */
async function filesOnDisk() {
  const names = await readdir(folder)
  const contents = await Promise.all(names.map(name => readFile(path.join(folder, name))))
  return names.map((name, index) => [name, createHash('sha256').update(contents[index]!).digest('hex')])
}

// Both languages must satisfy the same counts, so their content lists need equal lengths.
test.each(['en', 'zh'] as const)('demo mode has samples of every kind (%s)', async language => {
  // The language has to be set first, because entering demo mode reads it from the settings to
  // choose the samples.
  await writer.applySettings(stored => ({ ...stored, uiLanguage: language }))
  await enter()
  const { name, contacts, terms } = DEMO_WORKSPACE_CONTENT[language]
  const { notes, folders, history, phrases, database } = stores

  const listed = notes.list()
  // Ten notes are seeded, but the last one is deleted softly and is missing from the list.
  expect(listed).toHaveLength(9)
  // The ids contain the revision of the current activation, so they can't be written down as
  // constants.
  expect(listed.filter(note => note.isPinned).map(note => note.sessionId)).toEqual([
    `demo-${currentDemoRevision()}-note-1`,
    `demo-${currentDemoRevision()}-note-2`,
  ])
  // Comparing sets shows that no folder stays empty and that no listed note lies outside the
  // folders.
  expect(new Set(listed.map(note => note.folderId))).toEqual(new Set(folders.list().map(({ id }) => id)))
  expect([notes.countDeleted(), folders.list().length]).toEqual([1, 3])
  expect(history.list()).toHaveLength(18)

  const state = phrases.getState()
  // Counts the phrases of each group. Twelve phrases in blocks of four give 4, 4, 4, and none may
  // count as a change that is still pending.
  const sizes = state.groups.map(({ id }) => state.phrases.filter(({ groupId }) => groupId === id).length)
  expect([sizes, state.pendingCount]).toEqual([[4, 4, 4], 0])

  // Opens a second store on the database that is active now and reads the to-dos under the owner
  // they were seeded for.
  const { todos, pending } = new HelpDoTodoStore(database.openDatabase).snapshot(DEMO_OWNER, 'ready')
  const open = todos.filter(todo => todo.state === 'open')
  // Of nine to-dos, those with index 6, 7 and 8 are completed, which leaves six open.
  expect([todos.length, open.length, pending]).toEqual([9, 6, 0])
  // Reminders are set to 17:30 in local time, so the hour is read with `getHours` and not in UTC.
  // Today's reminder counts even if that time has passed.
  expect(open.filter(todo => todo.remind_at && new Date(todo.remind_at).getHours() === 17)).toHaveLength(4)
  const first = todos.find(todo => todo.id.endsWith('-todo-1'))
  expect(parseTodoNotes(first?.notes).subtasks.map(({ done }) => done)).toEqual([true, false])

  const { dictionary, systemContacts } = await settings.read()
  // The first nine entries are the fixed terms that both languages share. The four terms of the
  // content follow, 13 in total.
  expect(dictionary.slice(9).map(({ canonical }) => canonical)).toEqual(terms)
  expect([dictionary.length, systemContacts.names, contacts.length]).toEqual([13, contacts, 20])
  expect(getDemoWorkspace()).toMatchObject({
    account: { status: 'authenticated', profile: { displayName: name } },
    devices: [{ isCurrent: true }, { isCurrent: false }, { isCurrent: false }],
  })
})

// The language change in the middle makes this cover a second activation as well, not just
// entering and leaving.
test('changes in demo mode never reach the disk, and the user’s own data is back afterwards', async () => {
  const before = await filesOnDisk()
  await enter()
  expect(saveDrafts).toHaveBeenCalledOnce()
  await writer.applySettings(stored => ({ ...stored, uiLanguage: 'zh', theme: 'light', hotkey: 'F9' }))
  stores.notes.clear()
  stores.history.clear()
  stores.phrases.createGroup('mine')

  // Taken after the language change, so this is the database of the Chinese samples. Leaving must
  // close it.
  const demo = stores.database.openDatabase()
  expect(await leave()).toMatchObject({ demoMode: { active: false, locale: null } })
  expect(await filesOnDisk()).toEqual(before)
  expect(demo.open).toBe(false)
  expect(stores.notes.list()).toHaveLength(1)
  expect(stores.phrases.getState().groups).toEqual([])
  expect(await settings.read()).toMatchObject({ uiLanguage: 'en', theme: 'dark' })
  expect(desktop.theme.source()).toBe('dark')
  // One call each for entering, for the change to Chinese and for leaving.
  expect(demoModeChanged).toHaveBeenCalledTimes(3)
})

test('a change of the language replaces the samples and keeps settings that were changed in demo mode', async () => {
  await enter()
  const english = stores.database.openDatabase()
  // Only the number is kept, for comparison with the revision after the samples are replaced.
  const { revision } = getDemoModeStatus()
  // Changed before the language, so the value has to survive the second activation, which builds
  // the sample settings anew.
  await writer.applySettings(stored => ({ ...stored, hudTheme: 'winter-frost' }))
  await writer.applySettings(stored => ({ ...stored, uiLanguage: 'zh' }))
  // A new language is a new activation, so the revision rises by one and the sample ids change
  // with it.
  expect(getDemoModeStatus()).toEqual({ active: true, locale: 'zh', revision: revision + 1 })
  expect(english.open).toBe(false)
  const { hudTheme, systemContacts } = await settings.read()
  expect([hudTheme, systemContacts.names[0]]).toEqual(['winter-frost', DEMO_WORKSPACE_CONTENT.zh.name])
})

describe('demo mode doesn’t start', () => {
  // A bare object is enough, since the check only needs to find that a session exists.
  const dictation = { sessionId: 'running' } as never

  // Each row has a title, the Chinese source text of the expected error and a function that
  // creates the obstacle.
  test.each<[string, string, () => void]>([
    ['during a dictation', '请先结束听写', () => Object.assign(mainState, { activeSession: dictation })],
    [
      'while the words of one are on their way',
      '请先结束听写',
      () => Object.assign(mainState, { unfinishedDeliveries: new Set([{}]) }),
    ],
    [
      'when one begins in the last moment',
      '请先结束听写',
      () =>
        withRefreshesPaused.mockImplementationOnce(task => {
          // By now both checks in `toggleDemoMode` have passed. Only the check that it hands down
          // to the activation can still notice this session.
          Object.assign(mainState, { pendingHudSession: dictation })
          return task()
        }),
    ],
    ['during the quit', '演示模式下不可用', () => Object.assign(mainState, { isQuitting: true })],
    ['without a database', '演示模式下不可用', () => Object.assign(feature, createFeature(null))],
  ])('%s', async (_, message, happen) => {
    // The obstacle is created before `enter` is called. The row without a database overwrites the
    // members of the existing feature, which works because `enter` reads the handler at each call.
    happen()
    // Errors are translated into the app's language, which is English here, so the source text is
    // translated before comparing.
    await expect(enter()).rejects.toThrow(translateUiText('en', message))
    expect(getDemoModeStatus().active).toBe(false)
    // The single note is the user's own, so a refused start has left their workspace in place.
    expect(stores.notes.list()).toHaveLength(1)
  })

  // The other window has the same shape, but its page is a different object, and the handler
  // compares by identity.
  test('when a page other than the debug window requests it', async () => {
    await expect(enter(desktop.windows.create({ width: 1, height: 1, page: {} }).page)).rejects.toThrow()
    expect(getDemoModeStatus().active).toBe(false)
  })
})

describe('the sample statistics', () => {
  // 15 June 2026, 20:00 UTC. In Tokyo it is already 05:00 on 16 June, so a week there runs from 10
  // to 16 June.
  const now = Date.UTC(2026, 5, 15, 20)

  // All seven days fall in the latest busy period, in which weekends have words, too. The average
  // is the fixed speaking speed for English.
  test('of a week have no day without a dictation', () =>
    expect(buildDemoStats({ days: 7, tz: 'Asia/Tokyo' }, 'en', now)).toMatchObject({
      ...{ activeDays: 7, currentStreakDays: 7, averageWpm: 184, timezone: 'Asia/Tokyo' },
      ...{ startDate: '2026-06-10', endDate: '2026-06-16' },
    }))

  // The time zone doesn't exist, so the computer's is used. The numbers hold in any zone: days 0
  // to 13 ago form the current streak, and days 48 to 75 ago, between two days off, form the one
  // of 28.
  test('of a year end with a streak of two weeks, and have a longer one before', () => {
    const { daily, currentStreakDays, longestStreakDays } = buildDemoStats({ tz: 'Mars/Crater' }, 'zh', now)
    expect([daily.length, currentStreakDays, longestStreakDays]).toEqual([366, 14, 28])
  })
})
