import { readdir, readFile, rm } from 'node:fs/promises'
import path from 'node:path'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import type { DictatingUser } from '../test/support/dictating-user'

const script = `
import { renameSync, writeFileSync } from 'node:fs'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
process.on('SIGUSR2', () => {
  setFlagsFromString('--expose-gc')
  runInNewContext('gc')()
  const file = process.env.TMPDIR + '/timers-' + process.pid
  const timers = process.getActiveResourcesInfo().filter(name => name === 'Timeout')
  writeFileSync(file + '.new', String(timers.length))
  renameSync(file + '.new', file)
})`

/**
 * Value for NODE_OPTIONS. With it, a program that receives SIGUSR2 collects its garbage and writes the number
 * of its active timers to a file.
 */
export const VITALS_OPTION = `--import=data:text/javascript,${encodeURIComponent(script)}`

export interface Vitals {
  megabytes: number
  openFiles: number
  processes: number
  timers: number
}

/** Measures what the application and all its processes use, after a garbage collection. */
export async function readVitals(user: DictatingUser): Promise<Vitals> {
  const { application, desktop, page } = user
  for (const one of [page, await application.page('hud')]) {
    const session = await one.createCDPSession()
    await session.send('HeapProfiler.collectGarbage')
    await session.detach()
  }
  const pidFile = path.join(application.userData, 'nuv-runtime.pid')
  const runtime = JSON.parse(await readFile(pidFile, 'utf8')).pid
  const timers = await Promise.all(
    [application.pid, runtime].map(pid => countTimers(pid, `${desktop.environment.TMPDIR}/timers-${pid}`)),
  )

  const processes = descendants(application.pid, await desktop.run('ps', '-eo', 'pid=,ppid='))
  const held = await Promise.all(
    processes.map(async pid => {
      const files = await readdir(`/proc/${pid}/fd`)
      const memory = await readFile(`/proc/${pid}/smaps_rollup`, 'utf8')
      return { files: files.length, kilobytes: Number(/^Pss:\s+(\d+)/m.exec(memory)?.[1]) }
    }),
  )
  return {
    megabytes: held.reduce((sum, { kilobytes }) => sum + kilobytes, 0) / 1024,
    openFiles: held.reduce((sum, { files }) => sum + files, 0),
    processes: processes.length,
    timers: timers.reduce((sum, count) => sum + count, 0),
  }
}

async function countTimers(pid: number, answer: string): Promise<number> {
  await rm(answer, { force: true })
  process.kill(pid, 'SIGUSR2')
  return Number(await waitUntil('the program answers', () => readFile(answer, 'utf8')))
}

function descendants(root: number, list: string): number[] {
  const family = new Set([root])
  const pairs = list.split('\n').map(line => line.trim().split(/\s+/).map(Number))
  // In the list of processes, a child may stand before its parent: search until no more are found.
  for (let size = 0; size < family.size; ) {
    size = family.size
    for (const [pid, parent] of pairs) if (family.has(parent!)) family.add(pid!)
  }
  return [...family]
}
