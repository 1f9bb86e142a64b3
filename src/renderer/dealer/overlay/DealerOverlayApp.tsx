/*
 * Draws whatever the latest state pushed through the desktop API contains, and keeps nothing of
 * its own besides that state. Each state replaces the previous one as a whole, so a part that is
 * null or absent from the list disappears. Data flows back only from the button of a pane notice,
 * which sends a request for its site.
 */
import { CircleAlert } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { DealerOverlayState } from '#shared/dealer/overlay'
import { useDesktopApi } from '../../base/BridgeGate'
import { Button } from '../../widgets/Button'
import { GlobalNotice } from '../../widgets/GlobalNotice'
import { Spinner } from '../../widgets/Spinner'
import { TooltipText } from '../../widgets/TooltipText'
import './overlay.css'

/** The window above the outside sites: tooltips, notices, and messages about loading or failed sites. */
export function DealerOverlayApp() {
  const api = useDesktopApi()
  const [state, setState] = useState<DealerOverlayState | null>(null)
  // The effect returns what the subscription returns, so React calls that to unsubscribe on
  // unmount.
  useEffect(() => api.onDealerOverlayState(setState), [api])
  if (!state) return null

  const { tooltip, notice, paneNotices } = state
  return (
    <div className="dealer-overlay">
      {tooltip && (
        <div role="tooltip" className="nuv-tooltip" style={placeOf(tooltip)}>
          <TooltipText {...tooltip} />
        </div>
      )}
      {notice && (
        <div className="dealer-overlay__notice" style={placeOf(notice)}>
          <GlobalNotice message={notice.content} />
        </div>
      )}
      {paneNotices.map(paneNotice => (
        <PaneNotice key={paneNotice.sourceId} {...paneNotice} />
      ))}
    </div>
  )
}

/**
 * React turns these numbers into pixels.
 */
const placeOf = ({ x, y }: { x: number; y: number }) => ({ left: x, top: y })

function PaneNotice(props: DealerOverlayState['paneNotices'][number]) {
  const { sourceId, message, tone, action, width, height } = props
  const api = useDesktopApi()
  // Only an action with the id `reload` sends a request; any other id makes the button do nothing.
  // A rejected request is dropped silently, and the notice stays until a new state removes it.
  const run = () => {
    if (action?.id === 'reload') void api.dealerPaneAction({ sourceId, action: 'reload' }).catch(() => {})
  }
  return (
    <div
      role="status"
      className={`pane-notice pane-notice--${tone}`}
      style={{ ...placeOf(props), width, height }}
    >
      {tone === 'error' ? <CircleAlert size={16} aria-hidden /> : <Spinner />}
      <p>{message}</p>
      {action && (
        <Button size="xs" onClick={run}>
          {action.label}
        </Button>
      )}
    </div>
  )
}
