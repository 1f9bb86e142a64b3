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

/** What surrounds the outside sites of a search. They themselves lie above this page. */
export function DealerWorkspaceView() {
  const panes = useSnapshot(({ dealer }) => dealer.panes)
  const activeSourceId = useSnapshot(({ dealer }) => dealer.activeSourceId)
  const expandedSourceId = useSnapshot(({ dealer }) => dealer.expandedSourceId)
  const liftedSourceId = useSnapshot(({ dealer }) => dealer.liftedSourceId)
  const pictures = usePanePictures()
  const { heldSourceId, approach, press } = usePaneDrag()
  useKeysForSites(activeSourceId)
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

/** A click that does nothing to a pane leaves the keys where the ring is, not with this page. */
function useKeysForSites(activeSourceId: DealerSourceId | null): void {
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
  // Among the other windows it is found by what it was opened for.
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
