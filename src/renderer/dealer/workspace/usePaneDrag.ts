import { type PointerEvent, useEffect, useRef, useState } from 'react'
import type { DealerPaneState } from '#shared/dealer/records'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import { useDesktopApi } from '../../base/BridgeGate'
import { useSnapshot } from '../../base/snapshots'
import { setOverlayTooltipsSuppressed } from '../../widgets/OverlayTooltip'
import { PaneDrag } from './pane-drag'

/** Lets the user drag the panes to other places, one at a time. */
export function usePaneDrag() {
  const api = useDesktopApi()
  const area = useSnapshot(({ dealer }) => dealer.contentBounds)
  const draggingSourceId = useSnapshot(({ dealer }) => dealer.draggingSourceId)
  const drag = useRef<PaneDrag | null>(null)
  const [sentMoves] = useState(() => new Map<DealerSourceId, number>())
  const [held, setHeld] = useState<{ sourceId: DealerSourceId; isLetGo: boolean } | null>(null)

  useEffect(() => () => drag.current?.stop(), [])

  const isCarrying = held?.isLetGo === false
  useEffect(() => {
    if (!isCarrying) return
    setOverlayTooltipsSuppressed(true)
    return () => setOverlayTooltipsSuppressed(false)
  }, [isCarrying])

  // After the drop, the pane's state still has its old place until the helper process has handled the drop.
  // Until then, the pane stays where the user dropped it.
  const isDropKnown = held?.isLetGo && draggingSourceId !== held.sourceId
  useEffect(() => {
    if (isDropKnown) setHeld(null)
  }, [isDropKnown])

  // Taking the pictures that replace the sites during a drag needs a moment. Requested only at the press,
  // they would delay the drag, so they are requested as soon as the pointer reaches the header.
  const approach = ({ buttons }: PointerEvent, { sourceId }: DealerPaneState) => {
    if (buttons === 0) api.dealerDragPrepare({ sourceId }).catch(() => {})
  }
  const press = (event: PointerEvent<HTMLElement>, pane: DealerPaneState, frame: HTMLElement) => {
    if (event.button !== 0) return
    event.preventDefault()
    drag.current?.stop()
    const { sourceId } = pane
    drag.current = new PaneDrag(event.nativeEvent, event.currentTarget, {
      api,
      pane,
      area,
      sentMoves,
      frame,
      onStarted: () => setHeld({ sourceId, isLetGo: false }),
      onEnded: () => setHeld({ sourceId, isLetGo: true }),
    })
  }
  /** `heldSourceId` is the pane that is dragged, or that was just dropped and has no new place yet. */
  return { heldSourceId: held?.sourceId ?? null, approach, press }
}
