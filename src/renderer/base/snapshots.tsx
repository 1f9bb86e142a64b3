import {
  createContext,
  type ReactNode,
  startTransition,
  useCallback,
  useContext,
  useEffect,
  useState,
} from 'react'
import type { SnapshotListName } from '#shared/snapshot/envelope'
import type { AppSnapshot } from '#shared/snapshot/records'
import { useDesktopApi } from './BridgeGate'
import { BootErrorPanel } from './ErrorPanel'
import { I18nProvider, systemLanguage } from './i18n'
import { SnapshotStore } from './snapshot-store'
import { useSelected } from './useSelected'
import { useSnapshotSource } from './useSnapshotSource'

/** Has its first snapshot. */
const SnapshotContext = createContext<SnapshotStore | null>(null)
export const SnapshotProvider = SnapshotContext.Provider

interface SnapshotGateProps {
  /** What the user reads when there is nothing to begin with. */
  failureText: string
  /** Sees each snapshot first, and answers whether it is to be shown. */
  takeIn?: (snapshot: AppSnapshot) => boolean
  children: ReactNode
}

/** Shows a window, in its user's language, once it has a snapshot, and keeps it up to date. */
export function SnapshotGate({ failureText, takeIn = () => true, children }: SnapshotGateProps) {
  const api = useDesktopApi()
  const [snapshots] = useState(() => new SnapshotStore())
  const [isReady, setReady] = useState(false)
  const source = { read: api.getSnapshot, follow: api.onSnapshot }
  const error = useSnapshotSource(source, failureText, snapshot => {
    if (!takeIn(snapshot)) return
    snapshots.show(snapshot)
    // A transition waits for the first screen's code, without a fallback.
    startTransition(() => setReady(true))
  })

  if (error) return <BootErrorPanel error={error} language={systemLanguage()} />
  if (!isReady) return null
  return (
    <SnapshotProvider value={snapshots}>
      <LocalizedContent>{children}</LocalizedContent>
    </SnapshotProvider>
  )
}

function LocalizedContent({ children }: { children: ReactNode }) {
  const language = useSnapshot(({ uiLocale }) => uiLocale.resolved)
  return <I18nProvider language={language}>{children}</I18nProvider>
}

/**
 * What a component shows of the newest snapshot. It is drawn again only when that has changed.
 *
 *     const { email } = useSnapshot(snapshot => snapshot.auth)
 *
 * Select members, and leave what takes time, such as sorting them, to `useMemo`. Put through `useDeferredValue` what
 * brings in a screen that has to be loaded first, or draws so much that the user's typing would wait.
 */
export function useSnapshot<Selected>(select: (snapshot: AppSnapshot) => Selected): Selected {
  const snapshots = useContext(SnapshotContext)
  if (!snapshots) throw new Error('There is no SnapshotGate above')
  return useSelected(snapshots, snapshot => select(snapshot!))
}

/** Looks again at what tells nobody when it changes, such as the permissions that the system gives. */
export function useRefresh(): () => Promise<void> {
  const api = useDesktopApi()
  const snapshots = useContext(SnapshotContext)
  return useCallback(async () => snapshots?.show(await api.refresh()), [api, snapshots])
}

/**
 * Whether all items of a list are here. Thousands take a moment after a start, and until then nobody can say what the
 * list doesn't hold. It is whole sooner when the user waits for it.
 */
export function useIsListWhole(name: SnapshotListName, isAwaited: boolean): boolean {
  const api = useDesktopApi()
  const isWhole = useSnapshot(() => api.hasWholeList(name))
  const isHurried = isAwaited && !isWhole
  useEffect(() => {
    if (!isHurried) return
    api.hurryLists(true)
    return () => api.hurryLists(false)
  }, [api, isHurried])
  return isWhole
}
