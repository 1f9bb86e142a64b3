import { useEffect, useState } from 'react'

interface SnapshotSource<Snapshot> {
  read(): Promise<Snapshot>
  follow(listener: (snapshot: Snapshot) => void): () => void
}

/**
 * Gives an error for `BootErrorPanel` when there is nothing to begin with; it stays for as long as the page lives.
 * All arguments are those of the first rendering.
 */
export function useSnapshotSource<Snapshot>(
  source: SnapshotSource<Snapshot>,
  failureText: string,
  show: (snapshot: Snapshot) => void,
): string | null {
  const [error, setError] = useState<string | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: they live as long as the page
  useEffect(() => {
    source.read().then(show, reason => {
      console.error('[nuv-renderer] getSnapshot failed', reason)
      setError(reason instanceof Error ? `初始化失败：${reason.message}` : failureText)
    })
    return source.follow(show)
  }, [])
  return error
}
