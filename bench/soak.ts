import { DictatingUser } from '../test/support/dictating-user'
import type { Measurement } from './measurement'
import { readVitals, VITALS_OPTION } from './vitals'

const DICTATIONS = 200
/** Number of dictations before the first measurement. By then, all that is created once and kept exists. */
const WARMED_UP = 10

/**
 * Simulates an hour of use: every text has to arrive, and the application may use hardly more memory and open
 * files at the end than at the beginning, and no more processes and timers.
 */
export async function measureSoak(): Promise<Measurement[]> {
  process.env.NODE_OPTIONS = VITALS_OPTION
  const user = await DictatingUser.start()
  delete process.env.NODE_OPTIONS
  try {
    const lost = await dictate(user, 1, WARMED_UP)
    const before = await readVitals(user)
    lost.push(...(await dictate(user, WARMED_UP + 1, DICTATIONS)))
    const after = await readVitals(user)
    for (const failure of lost) console.error(failure)
    const more = (name: string, value: number, limit: number) => {
      const aim = limit ? `at most ${limit} more than after ${WARMED_UP}` : `as after ${WARMED_UP}`
      return { name: `${name} after ${DICTATIONS} dictations`, value, unit: 'more', aim, met: value <= limit }
    }
    const memory = after.megabytes / before.megabytes
    return [
      {
        name: `texts that did not arrive in ${DICTATIONS} dictations`,
        value: lost.length,
        unit: '',
        aim: 'none',
        met: lost.length === 0,
      },
      {
        name: `memory after ${DICTATIONS} dictations`,
        value: memory,
        unit: 'times',
        aim: `under 1.2 times that after ${WARMED_UP}`,
        met: memory < 1.2,
      },
      // Allows 10 more open files, since some HTTP connections are kept open for the next request.
      more('open files', after.openFiles - before.openFiles, 10),
      more('processes', after.processes - before.processes, 0),
      more('timers', after.timers - before.timers, 0),
    ]
  } finally {
    await user.leave()
  }
}

/** Makes the dictations with these numbers. Returns an error message for each text that didn't arrive. */
async function dictate(user: DictatingUser, first: number, last: number): Promise<string[]> {
  const failures: string[] = []
  for (let number = first; number <= last; number++) {
    await user.editor.focus()
    await user.desktop.press('ctrl+a', 'Delete')
    try {
      await user.beginToSpeak(`this is dictation ${number}`)
      await user.finish()
      await user.editor.waitForText(`This is dictation ${number}.`)
    } catch (error) {
      failures.push(`Dictation ${number}: ${(error as Error).message}`)
      await user.desktop.press('Escape')
      await user.dictationIsOver()
    }
  }
  return failures
}
