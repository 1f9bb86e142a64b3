import { startTransition, useEffect, useState } from 'react'
import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import type { AppSnapshot } from '#shared/snapshot/records'
import { systemLanguage } from '../base/i18n'

interface SnapshotSource<Snapshot> {
  read(): Promise<Snapshot>
  follow(listener: (snapshot: Snapshot) => void): () => void
}

interface WindowSnapshot<Snapshot> {
  /** The newest one; null until the first has come. */
  snapshot: Snapshot | null
  language: ResolvedUiLanguage
  /** For `BootErrorPanel`. It stays for as long as the page lives. */
  error: string | null
}

/** For a small window, which is drawn anew with every snapshot. */
export function useWindowSnapshot<Snapshot extends Pick<AppSnapshot, 'uiLocale'>>(
  source: SnapshotSource<Snapshot>,
  failureText: string,
): WindowSnapshot<Snapshot> {
  const [snapshot, setSnapshot] = useState<Snapshot | null>(null)
  // What the user types goes first.
  const error = useSnapshotSource(source, failureText, next => startTransition(() => setSnapshot(next)))
  const language = snapshot?.uiLocale.resolved ?? systemLanguage()
  return { snapshot, language, error }
}

/** Gives an error when there is nothing to begin with. All arguments are those of the first rendering. */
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
