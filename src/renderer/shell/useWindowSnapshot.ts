import { startTransition, useCallback, useEffect, useState } from 'react'
import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import type { AppSnapshot } from '#shared/records/snapshot'
import { systemLanguage } from './i18n'

interface SnapshotSource<Snapshot> {
  read(): Promise<Snapshot>
  follow(listener: (snapshot: Snapshot) => void): () => void
}

interface WindowSnapshot<Snapshot> {
  /** The newest one; null until the first has come. */
  snapshot: Snapshot | null
  language: ResolvedUiLanguage
  /** For a snapshot that came as the answer to a request. */
  show: (snapshot: Snapshot) => void
  /** For `BootErrorPanel`. It stays for as long as the page lives. */
  error: string | null
}

/** `source` and `isWanted` are those of the first rendering: both live as long as the page. */
export function useWindowSnapshot<Snapshot extends Pick<AppSnapshot, 'uiLocale'>>(
  source: SnapshotSource<Snapshot>,
  failureText: string,
  isWanted: (snapshot: Snapshot) => boolean = () => true,
): WindowSnapshot<Snapshot> {
  const [snapshot, setSnapshot] = useState<Snapshot | null>(null)
  const [error, setError] = useState<string | null>(null)

  // What the user types goes first.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  const show = useCallback((next: Snapshot) => {
    if (isWanted(next)) startTransition(() => setSnapshot(next))
  }, [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    source.read().then(show, reason => {
      console.error('[nuv-renderer] getSnapshot failed', reason)
      setError(reason instanceof Error ? `初始化失败：${reason.message}` : failureText)
    })
    return source.follow(show)
  }, [])
  const language = snapshot?.uiLocale.resolved ?? systemLanguage()
  return { snapshot, language, show, error }
}
