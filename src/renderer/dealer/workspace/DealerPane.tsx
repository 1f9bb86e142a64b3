import { GripVertical } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import type { DealerPaneState } from '#shared/dealer/records'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { classNames } from '../../widgets/class-names'
import { NavigationControls, PlaceControls } from './PaneControls'
import { placeFrame } from './pane-drag'
import type { usePaneDrag } from './usePaneDrag'
import type { PanePicture } from './usePanePictures'

interface DealerPaneProps {
  pane: DealerPaneState
  /** A picture that replaces the hidden site during a drag. Otherwise, the site covers this area. */
  picture: PanePicture | undefined
  isActive: boolean
  isExpanded: boolean
  isLifted: boolean
  /** True for a pane that is being dragged or was just dropped: it ignores the place in its state. */
  isHeld: boolean
  onApproach: ReturnType<typeof usePaneDrag>['approach']
  onPress: ReturnType<typeof usePaneDrag>['press']
}

/** The frame around an outside site. Its header has the controls for the site, and can be dragged. */
export function DealerPane(props: DealerPaneProps) {
  const { pane, picture, isActive, isExpanded, isLifted, isHeld, onApproach, onPress } = props
  const { sourceId, frameBounds, canGoBack, canGoForward } = pane
  const { t } = useI18n()
  const title = t(pane.title)
  const frame = useRef<HTMLElement>(null)
  useLayoutEffect(() => {
    if (!isHeld) placeFrame(frame.current!, frameBounds)
  }, [isHeld, frameBounds])

  return (
    <section
      ref={frame}
      className={classNames(
        'dealer-pane',
        isActive && 'dealer-pane--active',
        isLifted && 'dealer-pane--lifted',
      )}
      aria-label={title}
    >
      <header className="dealer-pane__header">
        <NavigationControls sourceId={sourceId} canGoBack={canGoBack} canGoForward={canGoForward} />
        <div
          className="dealer-pane__grip"
          onPointerEnter={event => onApproach(event, pane)}
          onPointerDown={event => onPress(event, pane, frame.current!)}
        >
          <GripVertical aria-hidden />
          <h2>{title}</h2>
        </div>
        <PlaceControls sourceId={sourceId} isExpanded={isExpanded} />
      </header>
      <div className="dealer-pane__body">
        {picture && <PaneImage key={picture.token} sourceId={sourceId} picture={picture} />}
      </div>
    </section>
  )
}

/** Reports when the picture is on the screen: then the site is hidden. Earlier, the pane would flicker. */
function PaneImage({
  sourceId,
  picture: { dataUrl, token },
}: Pick<DealerPaneState, 'sourceId'> & { picture: PanePicture }) {
  const api = useDesktopApi()
  const tellPainted = () => {
    if (token === null) return
    // Waits for two frames: the first one is on the screen only when the second one begins.
    requestAnimationFrame(() =>
      requestAnimationFrame(() => {
        api.dealerPaneSnapshotPainted({ sourceId, token }).catch(error => {
          console.error('[nuv-renderer] dealer pane snapshot painted ack failed', error)
        })
      }),
    )
  }
  return <img src={dataUrl} alt="" aria-hidden draggable={false} onLoad={tellPainted} />
}
