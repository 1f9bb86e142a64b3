import { readFile } from 'node:fs/promises'
import { getDesktop } from './desktop'
import { FAILURE_MARK, flushPackagedLog } from './log'
import { logFileIn } from './log-writer'

/** As many as a mail program takes with an address. */
const MOST_LINES = 8

/** The last lines of the log that tell of a failure, also of earlier starts. */
export async function recentFailures(): Promise<string[]> {
  await flushPackagedLog()
  const log = await readFile(logFileIn(getDesktop().app.folder('logs')), 'utf8').catch(() => '')
  return log
    .split('\n')
    .filter(line => line.split(' ')[1] === FAILURE_MARK)
    .slice(-MOST_LINES)
}
