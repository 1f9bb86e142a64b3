import path from 'node:path'
import type { Page } from 'puppeteer-core'
import { MAX_LIVE_PHRASES } from '#shared/phrases/records'
import { PASSWORD, startTestBackend, TestUser } from '../platform/backend/testing/test-user'
import { RunningApplication } from '../platform/virtual-desktop/application'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { LocalDatabase } from '../src/main/database/connection'
import { GrowingIndex } from '../src/main/database/notes-index'
import { fillAccount, ownWord } from './filled-account'
import { compare, type Measurement } from './measurement'

const ROUNDS = 9
const MOST_TIMES = 1.5
const FEW = 100
const MANY = 10_000

/** Compares lists of thousands of items with short ones: screens should open and search just as fast. */
export async function measureScreens(): Promise<Measurement[]> {
  const [desktop, backend] = await Promise.all([VirtualDesktop.start(), startTestBackend()])
  const credentials = { email: 'ada@example.com', password: PASSWORD }
  await TestUser.register(backend, credentials.email, 'phone')

  const openAccount = async (count: number) => {
    const userData = path.join(desktop.folder, String(count))
    const database = new LocalDatabase(path.join(userData, 'nuv.db'), { ...console, info() {} })
    const db = database.openDatabase()
    fillAccount(db, { notes: count, entries: count, phrases: phrasesOf(count) })
    // Completes the search index in advance: without it, searches after a start read the texts of all notes.
    await new GrowingIndex(db, console).grow()
    database.closeDatabase()
    const environment = { NUV_BACKEND_PORT: String(backend.port) }
    const application = await RunningApplication.start(desktop, { userData, environment })
    const page = await application.page()
    await page.evaluate(request => nuv.authLogin(request), credentials)
    return { application, page, count }
  }

  try {
    const many = await openAccount(MANY)
    const few = await openAccount(FEW)
    const ratio = async (time: (page: Page, count: number) => Promise<number>) => {
      const [manyTime, fewTime] = await compare(
        ROUNDS,
        () => time(many.page, many.count),
        () => time(few.page, few.count),
      )
      return manyTime! / fewTime!
    }
    const opening = await ratio(timeOpening)
    await waitUntil('all notes are here', () => showsCount(many.page, MANY), { every: 500, timeout: 300_000 })
    const search = await ratio(timeSearch('.notes'))
    const historyOpening = await ratio(timeHistoryOpening)
    await waitUntil('the whole history is here', () => hasWholeHistory(many.page), {
      every: 500,
      timeout: 300_000,
    })
    const historySearch = await ratio(timeSearch('.history'))
    for (const { page, count } of [many, few]) await openPhrases(page, phrasesOf(count))
    const phrasesSearch = await ratio((page, count) => timeSearch('.phrases')(page, phrasesOf(count)))
    await Promise.all([many, few].map(({ application }) => application.quit()))
    return [
      measurement('the notes screen opens', opening),
      measurement('a search of notes shows its hits', search),
      measurement('the history opens', historyOpening),
      measurement('a search of the history shows its hits', historySearch),
      measurement('a search of phrases shows its hits', phrasesSearch, MAX_LIVE_PHRASES),
    ]
  } finally {
    await desktop.stop()
    await backend.close()
  }
}

function measurement(what: string, times: number, many = MANY): Measurement {
  return {
    name: `${what}, ${many} against ${FEW}`,
    value: times,
    unit: 'times',
    aim: `within ${MOST_TIMES}`,
    met: times <= MOST_TIMES,
  }
}

const showsCount = (page: Page, count: number) =>
  page.evaluate(
    count => document.querySelector('.notes .list-screen__header p')?.textContent === `${count} notes`,
    count,
  )

/** Reloads the main window and returns the time until the first note is on the screen. */
async function timeOpening(page: Page): Promise<number> {
  await page.evaluate(() => {
    for (const row of document.querySelectorAll('.note-row')) row.classList.remove('note-row')
    location.reload()
  })
  return waitUntil('there are notes', () =>
    page.evaluate(() => document.querySelector('.note-row') && performance.now()),
  )
}

/**
 * Returns a function that measures a search: the time from the last character until only the single hit is
 * shown, plus the time from clearing the field until the list is back.
 */
function timeSearch(view: string) {
  return (page: Page, count: number): Promise<number> =>
    page.evaluate(
      async (view, query) => {
        const field = document.querySelector<HTMLInputElement>(`${view} .search-field input`)!
        const enter = async (text: string, isAnswered: (rows: number) => boolean) => {
          const { set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!
          set!.call(field, text)
          field.dispatchEvent(new Event('input', { bubbles: true }))
          while (!isAnswered(document.querySelectorAll(`${view} li`).length)) {
            await new Promise(requestAnimationFrame)
          }
        }
        const start = performance.now()
        await enter(query, rows => rows === 1)
        await enter('', rows => rows > 1)
        return performance.now() - start
      },
      view,
      ownWord(count - 1),
    )
}

/**
 * Reloads the main window, so that the history opens for the first time, and returns the time from the click
 * to its first row.
 */
async function timeHistoryOpening(page: Page): Promise<number> {
  await timeOpening(page)
  return page.evaluate(async () => {
    const items = [...document.querySelectorAll<HTMLElement>('nav button')]
    const start = performance.now()
    items.find(item => item.textContent === 'History')!.click()
    while (!document.querySelector('.history-row')) await new Promise(requestAnimationFrame)
    return performance.now() - start
  })
}

/** Number of phrases in an account with this many notes. An account can't have more than MAX_LIVE_PHRASES. */
const phrasesOf = (count: number) => Math.min(count, MAX_LIVE_PHRASES)

async function openPhrases(page: Page, count: number): Promise<void> {
  await page.locator('nav ::-p-text(Phrases)').click()
  await page.locator(`.phrases-footer ::-p-text(${count} phrases)`).wait()
}

const hasWholeHistory = (page: Page) =>
  page.evaluate(async count => (await nuv.getSnapshot()).history.length === count, MANY)
