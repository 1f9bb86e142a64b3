import { readFile } from 'node:fs/promises'
import type { Reply } from 'x11'
import type { X11Connection } from './connection'

interface ResourceExtension {
  ClientIdMask: { LocalClientPID: number }
  QueryClientIds(specs: { client: number; mask: number }[], reply: Reply<{ value: number[] }[]>): void
}

/**
 * Resolves to the id of the process that has opened a window, even if the window is never shown; 0 when the
 * process has exited or runs on another computer.
 */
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

/** Whether the process is `ancestor`, or was started by it, directly or through other processes. */
export async function descendsFrom(pid: number, ancestor: number): Promise<boolean> {
  for (let current = pid; current > 1; ) {
    if (current === ancestor) return true
    const [, parent] = await statusOf(current)
    current = Number(parent)
  }
  return false
}

/** The kernel's data on a process: state, parent, group, session, terminal and more. Empty when it has exited. */
export async function statusOf(pid: number): Promise<string[]> {
  const status = await readFile(`/proc/${pid}/stat`, 'utf8').catch(() => '')
  // Skips the process name in parentheses, which can hold any character.
  return status.slice(status.lastIndexOf(')') + 2).split(' ')
}
