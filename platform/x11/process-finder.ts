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
