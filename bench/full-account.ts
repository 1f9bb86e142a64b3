import { once } from 'node:events'
import path from 'node:path'
import type { Page } from 'puppeteer-core'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { launchApplication, RunningApplication } from '../platform/virtual-desktop/application'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { LocalDatabase } from '../src/main/database/connection'
import { FILLED, fillAccount } from './filled-account'
import { compare, type Measurement } from './measurement'
import { ScreenWatcher } from './screen-watcher'
import { isReadable, TEXT } from './start'

const STARTS = 5
const REQUESTS = 15
const MOST_START_TIMES = 1.3
/** An empty account answers in 17 ms on an idle machine. Three times as long still feels immediate. */
const MOST_ANSWER_TIMES = 3

/**
 * Compares an account with years of data with an empty one: the start of the application, and the answer to a
 * changed setting.
 */
export async function measureFullAccount(): Promise<Measurement[]> {
  const desktop = await VirtualDesktop.start()
  const empty = path.join(desktop.folder, 'empty')
  const full = path.join(desktop.folder, 'full')
  const database = new LocalDatabase(path.join(full, 'nuv.db'), { ...console, info() {} })
  fillAccount(database.openDatabase())
  database.closeDatabase()
  try {
    const start = await compareStarts(desktop, full, empty)
    const answers = await compareAnswers(desktop, full, empty)
    return [
      measurement('start to painted main window', start, MOST_START_TIMES),
      measurement('changed setting to its answer while texts still arrive', answers.early, MOST_ANSWER_TIMES),
      measurement('changed setting to its answer', answers.later, MOST_ANSWER_TIMES),
    ]
  } finally {
    await desktop.stop()
  }
}

function measurement(what: string, times: number, most: number): Measurement {
  return {
    name: `${what}, ${FILLED}`,
    value: times,
    unit: 'times that of an empty account',
    aim: `within ${most}`,
    met: times <= most,
  }
}

async function compareStarts(desktop: VirtualDesktop, full: string, empty: string): Promise<number> {
  const watcher = await ScreenWatcher.open(desktop)
  const timeStart = (userData: string) => async () => {
    const start = performance.now()
    const { process } = launchApplication(desktop, { userData })
    const painted = await watcher.when('there is text', TEXT, isReadable)
    const ended = once(process, 'exit')
    process.kill()
    await ended
    await watcher.when('the window is gone', TEXT, pixels => !isReadable(pixels))
    return painted - start
  }
  // The first start with each folder also creates a browser profile, so it isn't measured.
  await timeStart(full)()
  await timeStart(empty)()
  const [fullTime, emptyTime] = await compare(STARTS, timeStart(full), timeStart(empty))
  watcher.close()
  return fullTime! / emptyTime!
}

/**
 * Compares the answer times right after the start, while notes and history still arrive in the page, and once
 * the page has them all.
 */
async function compareAnswers(desktop: VirtualDesktop, full: string, empty: string) {
  const applications = [
    await RunningApplication.start(desktop, { userData: empty }),
    await RunningApplication.start(desktop, { userData: full }),
  ]
  const [emptyPage, fullPage] = await Promise.all(applications.map(application => application.page()))
  const compareNow = async () => {
    const timeAnswer = (page: Page) => async () => (await changeSetting(page)).time
    const [fullTime, emptyTime] = await compare(REQUESTS, timeAnswer(fullPage!), timeAnswer(emptyPage!))
    return fullTime! / emptyTime!
  }
  const early = await compareNow()
  const hasAll = async () => !(await changeSetting(fullPage!)).isPartial
  await waitUntil('the page has everything', hasAll, { every: 1000, timeout: 300_000 })
  const later = await compareNow()
  await Promise.all(applications.map(application => application.quit()))
  return { early, later }
}

function changeSetting(page: Page) {
  return page.evaluate(async settings => {
    const changed = { ...settings, attachmentMaxMB: 10 + Math.floor(Math.random() * 40) }
    const start = performance.now()
    const answer = await nuv.saveSettings(changed, settings)
    return { time: performance.now() - start, isPartial: 'incomplete' in answer }
  }, DEFAULT_SETTINGS)
}
