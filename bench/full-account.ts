import { once } from 'node:events'
import path from 'node:path'
import type { Page } from 'puppeteer-core'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { launchApplication, RunningApplication } from '../platform/virtual-desktop/application'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { LocalDatabase } from '../src/main/database/connection'
import { FILLED, fillAccount } from './filled-account'
import { compare, type Measurement, median } from './measurement'
import { isReadable, TEXT } from './start'
import { Witness } from './witness'

const STARTS = 5
const REQUESTS = 15
const MOST_TIMES_EMPTY = 1.3
const ANSWER_LIMIT_MS = 50

/** What years of data cost a user: at the start, and with every click that changes something. */
export async function measureFullAccount(): Promise<Measurement[]> {
  const desktop = await VirtualDesktop.start()
  const witness = await Witness.open(desktop)
  const empty = path.join(desktop.folder, 'empty')
  const full = path.join(desktop.folder, 'full')
  fill(full)

  const timeStart = (userData: string) => async () => {
    const start = performance.now()
    const { process } = launchApplication(desktop, { userData })
    const painted = await witness.when('there is text', TEXT, isReadable)
    const ended = once(process, 'exit')
    process.kill()
    await ended
    await witness.when('the window is gone', TEXT, pixels => !isReadable(pixels))
    return painted - start
  }
  try {
    // The first start of each makes its profile.
    await timeStart(full)()
    await timeStart(empty)()
    const [fullStart, emptyStart] = await compare(STARTS, timeStart(full), timeStart(empty))
    const application = await RunningApplication.start(desktop, { userData: full })
    const answers = await timeAnswers(await application.page())
    await application.quit()
    const times = fullStart! / emptyStart!
    const answer = median(answers)
    return [
      {
        name: `start to painted main window, ${FILLED}`,
        value: times,
        unit: 'times that of an empty account',
        aim: `within ${MOST_TIMES_EMPTY}`,
        met: times <= MOST_TIMES_EMPTY,
      },
      {
        name: `a changed setting to its answer in the page, ${FILLED}`,
        value: answer,
        unit: 'ms',
        aim: `under ${ANSWER_LIMIT_MS}`,
        met: answer < ANSWER_LIMIT_MS,
      },
    ]
  } finally {
    witness.close()
    await desktop.stop()
  }
}

function timeAnswers(page: Page): Promise<number[]> {
  return page.evaluate(
    async (settings, rounds) => {
      const times = []
      for (let round = 0; round < rounds; round++) {
        const start = performance.now()
        await nuv.saveSettings({ ...settings, attachmentMaxMB: 10 + round }, settings)
        times.push(performance.now() - start)
      }
      return times
    },
    DEFAULT_SETTINGS,
    REQUESTS,
  )
}

function fill(folder: string): void {
  const database = new LocalDatabase(path.join(folder, 'nuv.db'), { ...console, info() {} })
  fillAccount(database.openDatabase())
  database.closeDatabase()
}
