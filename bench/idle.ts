import { readdir, readFile } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { DictatingUser } from '../test/support/dictating-user'
import { launchBareBrowser } from './bare-browser'
import type { Measurement } from './measurement'

/**
 * Seconds to wait after the start before the measurement: until then, the application still does work that
 * belongs to the start. Chromium, for example, checks every second how much memory its pages use.
 */
const SECONDS_TO_REST = 120
/**
 * Length of the measurement. It has to include rare work, above all the new speech session that is kept ready
 * for the next dictation.
 */
const SECONDS = 120
const TICKS_PER_SECOND = 100
const MOST_WAKES = 1
const MOST_TIMES_BARE = 2

/** Measures how much the application works while nobody uses it. */
export async function measureIdle(): Promise<Measurement[]> {
  const user = await DictatingUser.start()
  try {
    const { pid, userData } = user.application
    const runtime = JSON.parse(await readFile(path.join(userData, 'nuv-runtime.pid'), 'utf8'))
    const browser = launchBareBrowser(user.desktop)
    await user.editor.focus()
    await delay(SECONDS_TO_REST * 1000)
    const read = () =>
      Promise.all([countWakes(pid), countWakes(runtime.pid), processorTime(pid), processorTime(browser.pid!)])
    const before = await read()
    await delay(SECONDS * 1000)
    const after = await read()
    const [main, program, load, bareLoad] = after.map((value, index) => (value - before[index]!) / SECONDS)
    return [
      measurement('idle main process', main!, 'wakes a second', MOST_WAKES),
      measurement('idle runtime program', program!, 'wakes a second', MOST_WAKES),
      measurement(
        'idle application with all its windows',
        load! / bareLoad!,
        'times the processor time of a bare Chromium window',
        MOST_TIMES_BARE,
      ),
    ]
  } finally {
    await user.leave()
  }
}

function measurement(name: string, value: number, unit: string, most: number): Measurement {
  return { name, value, unit, aim: `at most ${most}`, met: value <= most }
}

async function countWakes(pid: number): Promise<number> {
  const status = await readFile(`/proc/${pid}/status`, 'utf8')
  return Number(/^voluntary_ctxt_switches:\s*(\d+)/m.exec(status)![1])
}

/** Returns the processor time in seconds that a process and all its descendants have used. */
async function processorTime(root: number): Promise<number> {
  const ids = (await readdir('/proc')).filter(name => /^\d+$/.test(name))
  const processes = await Promise.all(ids.map(readProcess))
  const family = new Set([root])
  // Process ids start again from the beginning at times, so a child can come before its parent in the list.
  // Search until no more descendants are found.
  for (let size = 0; size < family.size; ) {
    size = family.size
    for (const one of processes) if (one && family.has(one.parent)) family.add(one.pid)
  }
  const ticks = processes.map(one => (one && family.has(one.pid) ? one.ticks : 0))
  return ticks.reduce((sum, one) => sum + one, 0) / TICKS_PER_SECOND
}

/** Reads the parent and the processor time of a process. `null` when the process has just ended. */
async function readProcess(id: string) {
  const stat = await readFile(`/proc/${id}/stat`, 'utf8').catch(() => null)
  if (!stat) return null
  // Skips the program's name, which is in parentheses and may contain spaces and parentheses itself.
  const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ')
  return { pid: Number(id), parent: Number(fields[1]), ticks: Number(fields[11]) + Number(fields[12]) }
}
