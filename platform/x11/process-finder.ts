import { readFile } from 'node:fs/promises'
import type { Reply } from 'x11'
import type { X11Connection } from './connection'

interface ResourceExtension {
  ClientIdMask: { LocalClientPID: number }
  QueryClientIds(specs: { client: number; mask: number }[], reply: Reply<{ value: number[] }[]>): void
}

/** Gives the process behind any window, also behind one that is never shown; 0 when it runs elsewhere. */
export type FindProcess = (window: number) => Promise<number>

export async function openProcessFinder(connection: X11Connection): Promise<FindProcess> {
  const resources = await connection.extension<ResourceExtension>('res')
  const mask = resources.ClientIdMask.LocalClientPID
  return async window => {
    const [found] = await connection.ask<{ value: number[] }[]>(reply =>
      resources.QueryClientIds([{ client: window, mask }], reply),
    )
    return found?.value[0] ?? 0
  }
}

/** Whether a process was started by another, directly or through others. */
export async function descendsFrom(pid: number, ancestor: number): Promise<boolean> {
  for (let current = pid; current > 1; ) {
    if (current === ancestor) return true
    const status = await readFile(`/proc/${current}/stat`, 'utf8').catch(() => '')
    // The name in parentheses may hold anything; the state and the parent follow it.
    current = Number(status.slice(status.lastIndexOf(')') + 2).split(' ')[1])
  }
  return false
}
