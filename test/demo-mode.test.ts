import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import Sqlite from 'better-sqlite3'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { tellAgent } from './support/agent-user'
import { DictatingUser } from './support/dictating-user'

let user: DictatingUser
let developerTools: Page
beforeAll(async () => {
  user = await DictatingUser.start({ isDevelopment: true })
  await user.desktop.press('ctrl+alt+d')
  developerTools = await user.application.page('debug')
})
afterAll(() => user.leave())

const enter = () => developerTools.evaluate(async () => void (await nuv.debugEnableDemoMode()))
const leave = () => developerTools.evaluate(async () => void (await nuv.debugDisableDemoMode()))
const see = (text: string) => user.page.locator(`::-p-text(${text})`).wait()

/**
 * Everything that the application has stored, except the data of its browser: hashes of the files, and the
 * rows of the database.
 */
function stored() {
  const folder = user.application.userData
  const database = path.join(folder, 'nuv.db')
  const files = readdirSync(folder, { recursive: true, withFileTypes: true })
    .map(entry => ({ entry, file: path.join(entry.parentPath, entry.name) }))
    .filter(({ entry, file }) => entry.isFile() && !file.startsWith(path.join(folder, 'browser')))
    .filter(({ file }) => !file.startsWith(database))
    .map(({ file }) => `${file} ${createHash('sha256').update(readFileSync(file)).digest('hex')}`)
    .sort()
  return { files, rows: rowsIn(database) }
}

/** Reads the rows, because SQLite also changes the files by itself when it empties its log. */
function rowsIn(database: string): Record<string, unknown[]> {
  const connection = new Sqlite(database, { readonly: true })
  try {
    const tables = connection
      .prepare<[], string>("SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE '%_fts%'")
      .pluck()
      .all()
    return Object.fromEntries(
      tables.map(table => [table, connection.prepare(`SELECT * FROM "${table}"`).all()]),
    )
  } finally {
    connection.close()
  }
}

/** The user's data that a restart restores: not the sign-in, which the development build doesn't store. */
async function belongings() {
  const { notes, history, folders, trashCounts, settings } = await user.snapshot()
  return { notes, history, folders, trashCounts, settings }
}

test('nothing that is done in demo mode changes the user’s own data', async () => {
  await user.beginToSpeak('buy some bread')
  await user.finish()
  await user.page.locator('::-p-aria(New note)').click()
  await see('Saved')
  await user.page.bringToFront()
  await user.page.keyboard.type('Written just before')
  await enter()
  await see('Monday stand-up')
  const before = stored()

  await user.page.evaluate(async () => {
    const { settings, notes, history } = await nuv.getSnapshot()
    await nuv.deleteNote(notes[0]!.sessionId)
    await nuv.emptyTrash()
    await nuv.clearNotes()
    await nuv.convertToNote(history[0]!.sessionId)
    await nuv.cleanupAllRecordings()
    await nuv.clearHistory()
    await nuv.phrasesCreate({ text: 'sample' })
    await nuv.updateProfile({ displayName: 'Somebody' })
    // Suspends all hotkeys, as the settings do while the user chooses another one.
    await nuv.suspendHotkey()
    await nuv.saveSettings({
      ...settings,
      uiLanguage: 'zh',
      theme: 'dark',
      hotkey: 'F9',
      launchAtLogin: false,
    })
    await nuv.resumeHotkey()
  })
  await see('周一站会')
  expect(stored()).toEqual(before)

  await leave()
  await see('Written just before')
  const { notes, history, settings, auth } = await user.snapshot()
  expect([notes.length, history.length, auth.email]).toEqual([2, 1, 'ada@example.com'])
  expect(settings).toMatchObject({ uiLanguage: 'system', theme: 'light' })
  await user.editor.focus()
  await user.beginToSpeak('back to work')
  await user.finish()
  await user.editor.waitForText('Back to work.')
})

test('demo mode ends the turn of the agent, and the agent neither changes nor shows anything in it', async () => {
  await user.backend.set({ agentReplies: [{ text: 'Once upon a time', hangs: true }] })
  await user.page.evaluate(async () => {
    await nuv.agentModelConfigSetSecret({ slot: 'model', key: 'sk-own-0123456789' })
    await nuv.agentPutMemory({ memory: 'Likes tea', isEnabled: true }, 'byok')
  })
  const agentWindow = await tellAgent(user, 'tell me a story')
  await agentWindow.locator('::-p-text(Once upon a time)').wait()
  const conversationId = await agentWindow.evaluate(
    async () => (await nuv.agentWindowGetSnapshot()).conversationId!,
  )
  const record = path.join(user.application.userData, 'home-agent/conversations', `${conversationId}.json`)

  await enter()
  await waitUntil('the window is closed', () => agentWindow.isClosed())
  await waitUntil('the turn has ended', () => !JSON.parse(readFileSync(record, 'utf8')).activeRun)
  const before = stored()
  const answers = await user.page.evaluate(async id => {
    const requests = [
      nuv.agentLoadConversation(id),
      nuv.agentSendMessage({ conversationId: id, text: 'Go on' }),
      nuv.agentGetMemory('byok'),
      nuv.agentDeleteMemory('byok'),
      nuv.agentModelConfigGet(),
      nuv.agentModelConfigSetSecret({ slot: 'model', key: null }),
    ]
    const settled = await Promise.allSettled(requests)
    return settled.map(answer => (answer.status === 'rejected' ? answer.reason.message : answer.value))
  }, conversationId)
  expect(answers).toEqual(answers.map(() => expect.stringContaining('Not available in demo mode')))
  await user.desktop.press('ctrl+shift+space')
  expect(await user.notice('error')).toMatchObject({ message: 'Not available in demo mode' })
  expect(stored()).toEqual(before)

  await leave()
  const { items } = await user.page.evaluate(id => nuv.agentLoadConversation(id), conversationId)
  expect(items).toMatchObject([{ content: 'Tell me a story' }, { content: 'Once upon a time' }])
})

test('a dialog for a new phrase that was closed doesn’t open again when demo mode begins', async () => {
  await user.page.locator('::-p-aria([name="New"][role="button"])').click()
  await user.page.locator('::-p-aria([name="New phrase"][role="menuitem"])').click()
  await user.page.waitForSelector('[role=dialog] textarea')
  await user.page.keyboard.press('Escape')
  await enter()
  await see('lgtm')
  expect(await user.page.$('[role=dialog]')).toBeNull()
  await leave()
})

test('after a crash in demo mode, the next start has all of the user’s own data', async () => {
  const own = await belongings()
  await enter()
  await user.page.evaluate(async () => void (await nuv.clearHistory()))
  await user.restartAfterCrash()
  expect(await belongings()).toEqual(own)
})
