import { readFile } from 'node:fs/promises'
import { getDesktop } from './desktop'
import { FAILURE_MARK, flushPackagedLog } from './log'
import { logFileIn } from './log-writer'

/** Number of lines that still fit into a `mailto:` link, which mail programs limit. */
const MOST_LINES = 8

/** Returns the last lines of the log that report a failure, also those of earlier starts. */
export async function recentFailures(): Promise<string[]> {
  await flushPackagedLog()
  const log = await readFile(logFileIn(getDesktop().app.folder('logs')), 'utf8').catch(() => '')
  return log
    .split('\n')
    .filter(line => line.split(' ')[1] === FAILURE_MARK)
    .slice(-MOST_LINES)
}
