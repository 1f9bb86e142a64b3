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

/** Provides the window's snapshots of the application's state, as soon as the first one has arrived. */
const SnapshotContext = createContext<SnapshotStore | null>(null)
export const SnapshotProvider = SnapshotContext.Provider

interface SnapshotGateProps {
  /** The error that is shown if the first snapshot can't be loaded for an unknown reason. */
  failureText: string
  /** Called with each snapshot before components get it. Returns false if the snapshot must not be shown. */
  applySnapshot?: (snapshot: AppSnapshot) => boolean
  children: ReactNode
}

/** Renders a window in the user's language once it has the application's state, and keeps that up to date. */
export function SnapshotGate({ failureText, applySnapshot = () => true, children }: SnapshotGateProps) {
  const api = useDesktopApi()
  const [snapshots] = useState(() => new SnapshotStore())
  const [isReady, setReady] = useState(false)
  const source = { read: api.getSnapshot, follow: api.onSnapshot }
  const error = useSnapshotSource(source, failureText, snapshot => {
    if (!applySnapshot(snapshot)) return
    snapshots.show(snapshot)
    // In a transition, React waits for the code of the first screen without showing a fallback.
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
 * Selects a part of the newest snapshot. The component renders again only when that part changes.
 *
 *     const { email } = useSnapshot(snapshot => snapshot.auth)
 *
 * Only select members here, and do slow work, such as sorting them, in `useMemo`. Pass the result through
 * `useDeferredValue` if it shows a screen that has to be loaded first, or if rendering it would delay typing.
 */
export function useSnapshot<Selected>(select: (snapshot: AppSnapshot) => Selected): Selected {
  const snapshots = useContext(SnapshotContext)
  if (!snapshots) throw new Error('There is no SnapshotGate above')
  return useSelected(snapshots, snapshot => select(snapshot!))
}

/**
 * Returns a function that requests a new snapshot of the application's state. It is for changes that cause no
 * event, such as a permission that the user has given in the system's settings.
 */
export function useRefresh(): () => Promise<void> {
  const api = useDesktopApi()
  const snapshots = useContext(SnapshotContext)
  return useCallback(async () => snapshots?.show(await api.refresh()), [api, snapshots])
}

/**
 * Whether all entries of a list have arrived. A list of thousands takes a moment after a start, and until
 * then an entry that isn't found may still exist. While `isAwaited` is true, the rest is loaded faster.
 */
export function useIsListComplete(name: SnapshotListName, isAwaited: boolean): boolean {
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
