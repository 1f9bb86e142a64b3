import { ArrowLeft, ArrowRight, ExternalLink, Link, Maximize2, Minimize2, RotateCw, X } from 'lucide-react'
import { memo } from 'react'
import type { DealerPaneAction, DealerPaneState } from '#shared/dealer/records'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { IconButton } from '../../widgets/IconButton'
import { IS_MAC, platformOf } from '../../widgets/platform'

const KEY_SIGNS: Record<string, string> = { Shift: '⇧', ArrowLeft: '←', ArrowRight: '→' }

/** Props of a button that has a shortcut with the Control key, on macOS with the Command key. */
const shortcut = (...keys: string[]) => ({
  shortcut: [IS_MAC ? '⌘' : 'Ctrl', ...keys.map(key => KEY_SIGNS[key] ?? key)],
  'aria-keyshortcuts': [IS_MAC ? 'Meta' : 'Control', ...keys].join('+'),
})

/** On Linux, the parallel search has no shortcut for closing a site. */
const closeShortcut = platformOf(navigator.platform) === 'unknown' ? {} : shortcut('W')

function usePaneAction(sourceId: DealerPaneState['sourceId']) {
  const api = useDesktopApi()
  return (action: DealerPaneAction) => () => void api.dealerPaneAction({ sourceId, action }).catch(() => {})
}

/** Buttons to go back, go forward and reload the site. */
export const NavigationControls = memo(function NavigationControls(
  props: Pick<DealerPaneState, 'sourceId' | 'canGoBack' | 'canGoForward'>,
) {
  const { t } = useI18n()
  const act = usePaneAction(props.sourceId)
  return (
    <div className="pane-controls">
      <IconButton
        label={t('后退')}
        {...shortcut('ArrowLeft')}
        disabled={!props.canGoBack}
        onClick={act('go-back')}
      >
        <ArrowLeft />
      </IconButton>
      <IconButton
        label={t('前进')}
        {...shortcut('ArrowRight')}
        disabled={!props.canGoForward}
        onClick={act('go-forward')}
      >
        <ArrowRight />
      </IconButton>
      <IconButton label={t('刷新')} {...shortcut('R')} onClick={act('reload')}>
        <RotateCw />
      </IconButton>
    </div>
  )
})

interface PlaceControlsProps extends Pick<DealerPaneState, 'sourceId'> {
  isExpanded: boolean
}

/** Buttons to copy the site's address, to enlarge the site, to open it in the browser, and to close it. */
export const PlaceControls = memo(function PlaceControls({ sourceId, isExpanded }: PlaceControlsProps) {
  const { t } = useI18n()
  const act = usePaneAction(sourceId)
  return (
    <div className="pane-controls">
      <IconButton label={t('复制链接')} {...shortcut('Shift', 'C')} onClick={act('copy-url')}>
        <Link />
      </IconButton>
      <IconButton
        label={t(isExpanded ? '收起' : '展开')}
        {...shortcut('Shift', 'D')}
        onClick={act(isExpanded ? 'collapse' : 'expand')}
      >
        {isExpanded ? <Minimize2 /> : <Maximize2 />}
      </IconButton>
      <IconButton label={t('在浏览器中打开')} onClick={act('open-external')}>
        <ExternalLink />
      </IconButton>
      <IconButton label={t('关闭')} {...closeShortcut} onClick={act('close')}>
        <X />
      </IconButton>
    </div>
  )
})
