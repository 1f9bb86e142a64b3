import { X } from 'lucide-react'
import { useEffect } from 'react'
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
