import { useEffect, useState } from 'react'

interface SnapshotSource<Snapshot> {
  read(): Promise<Snapshot>
  follow(listener: (snapshot: Snapshot) => void): () => void
}

/**
 * Calls `show` with the first snapshot of the state that a page shows, and with each later one. If the first
 * one can't be loaded, returns an error for `BootErrorPanel` until the page is reloaded. Later renders can't
 * change the arguments.
 */
export function useSnapshotSource<Snapshot>(
  source: SnapshotSource<Snapshot>,
  failureText: string,
  show: (snapshot: Snapshot) => void,
): string | null {
  const [error, setError] = useState<string | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the arguments of the first render stay valid
  useEffect(() => {
    source.read().then(show, reason => {
      console.error('[nuv-renderer] getSnapshot failed', reason)
      setError(reason instanceof Error ? `初始化失败：${reason.message}` : failureText)
    })
    return source.follow(show)
  }, [])
  return error
}
