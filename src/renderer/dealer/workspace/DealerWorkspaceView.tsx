import { X } from 'lucide-react'
import { useEffect } from 'react'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { IconButton } from '../../widgets/IconButton'
import { DealerPane } from './DealerPane'
import { usePaneDrag } from './usePaneDrag'
import { usePanePictures } from './usePanePictures'
import './workspace.css'

/**
 * The page of the parallel search's window: its title bar and the frames around the outside sites. The helper
 * process shows the sites themselves above this page.
 */
export function DealerWorkspaceView() {
  const panes = useSnapshot(({ dealer }) => dealer.panes)
  const activeSourceId = useSnapshot(({ dealer }) => dealer.activeSourceId)
  const expandedSourceId = useSnapshot(({ dealer }) => dealer.expandedSourceId)
  const liftedSourceId = useSnapshot(({ dealer }) => dealer.liftedSourceId)
  const pictures = usePanePictures()
  const { heldSourceId, approach, press } = usePaneDrag()
  useFocusReturn(activeSourceId)
  return (
    <div className="dealer-workspace">
      <WorkspaceHeader />
      {panes
        .filter(({ visible }) => visible)
        .map(pane => {
          const { sourceId } = pane
          const isHeld = sourceId === heldSourceId
          const isLifted = isHeld || sourceId === liftedSourceId
          return (
            <DealerPane
              key={sourceId}
              pane={pane}
              picture={pictures.get(sourceId)}
              isActive={isLifted || sourceId === activeSourceId}
              isExpanded={sourceId === expandedSourceId}
              isLifted={isLifted}
              isHeld={isHeld}
              onApproach={approach}
              onPress={press}
            />
          )
        })}
    </div>
  )
}

/** After a click that does nothing in this page, returns the keyboard focus to the active site. */
function useFocusReturn(activeSourceId: DealerSourceId | null): void {
  const api = useDesktopApi()
  useEffect(() => {
    const giveBack = ({ target }: PointerEvent) => {
      const isForPane = (target as Element).closest('.dealer-pane__grip, button:enabled')
      if (!activeSourceId || isForPane) return
      api.dealerPaneAction({ sourceId: activeSourceId, action: 'focus' }).catch(() => {})
    }
    window.addEventListener('pointerup', giveBack)
    return () => window.removeEventListener('pointerup', giveBack)
  }, [api, activeSourceId])
}

function WorkspaceHeader() {
  const api = useDesktopApi()
  const { t } = useI18n()
  const query = useSnapshot(({ dealer }) => dealer.query)
  const title = t('并行搜索')
  // The title contains the question, so that the user finds the window among others.
  useEffect(() => {
    document.title = query ? `${title} · ${query}` : title
  }, [title, query])
  return (
    <header className="dealer-header">
      <p className="dealer-header__query">{query || '—'}</p>
      <h1>{title}</h1>
      <IconButton label={t('关闭全部')} onClick={() => void api.closeDealerWindows().catch(() => {})}>
        <X />
      </IconButton>
    </header>
  )
}
