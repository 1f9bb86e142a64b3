/*
 * Loads the dictation statistics into a reducer store and shows them with buttons to refresh and
 * share. Loading starts when the view appears, after a newly completed session, and on request.
 * Each of these calls `loadStats`, which gets the store, and the screen draws whatever phase and
 * data the store then holds. Sharing goes through the same store, and paging the heat map only
 * changes an offset in it.
 */
import { Copy, Download, RefreshCw, Share } from 'lucide-react'
import { useEffect, useEffectEvent, useLayoutEffect, useMemo } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { useSnapshot } from '../base/snapshots'
import { useReducerStore } from '../base/useReducerStore'
import { Button } from '../widgets/Button'
import { ContextMenu } from '../widgets/ContextMenu'
import { IconButton } from '../widgets/IconButton'
import { useToast } from '../widgets/toasts'
import { useContextMenu } from '../widgets/useContextMenu'
import { buildHeatmapWeeks, pageHeatmapWeeks } from './heatmap'
import { loadStats } from './load-stats'
import { StatsContent } from './StatsContent'
import { renderStatsShareCard } from './share-card/render-stats-share-card'
import { shareStatsCard } from './share-card/share-stats-card'
import { initialStatsState, type ShareMode, statsLoadReducer } from './stats-reducer'
import './StatsView.css'
import '../widgets/list-screen.css'

/** Shows how much the user dictated in the last year, how much time that saved, and on which days. */
export function StatsView() {
  // Demo mode has statistics of its own: the new `key` makes the screen start anew.
  const workspace = useSnapshot(({ demoMode }) => demoMode.revision)
  return <StatsScreen key={workspace} />
}

function StatsScreen() {
  const { t, language } = useI18n()
  const api = useDesktopApi()
  const toast = useToast()
  const [state, store] = useReducerStore(initialStatsState, statsLoadReducer)
  const { load, share, pageOffset } = state
  const { data } = load
  // Depends on the data alone, so paging doesn't build the weeks again: only the cheaper cut by
  // `pageOffset` is repeated.
  const weeks = useMemo(() => (data ? buildHeatmapWeeks(data.daily, data.endDate) : []), [data])

  // Effects are stopped while another view is shown, so the statistics are loaded again each time this view
  // appears. A layout effect starts that before the first paint, which would otherwise show zeros.
  const lastCompletedSessionId = useSnapshot(({ lastResult }) => lastResult?.sessionId)
  // Reads the latest session without making it a dependency of the layout effect. Otherwise each
  // dictation would run that effect's cleanup, which detaches the store and closes an open menu.
  const loadShown = useEffectEvent(() => void loadStats(api, store, lastCompletedSessionId))
  const menu = useContextMenu()
  const { close: closeMenu } = menu
  useLayoutEffect(() => {
    loadShown()
    return () => {
      store.send({ type: 'detach' })
      // The state outlives the stopped effects, so a menu left open would be there again when the
      // view returns.
      closeMenu()
    }
  }, [store, closeMenu])
  useEffect(() => {
    // Skips the load if there is no session yet or its figures are already synced. With 'a'
    // synced, a result from 'b' loads again. The id is read from the store itself, because the
    // layout effect has run before and may have changed the store since this rendering.
    if (!lastCompletedSessionId || lastCompletedSessionId === store.read().syncedSessionId) return
    void loadStats(api, store, lastCompletedSessionId)
  }, [api, store, lastCompletedSessionId])

  // Passes no session: this load is wanted even if nothing was dictated since the last one.
  const refresh = () => void loadStats(api, store)
  // Returns the click handler for a mode, so nothing is drawn until a menu item is chosen.
  const shareAs = (mode: ShareMode) => () =>
    void shareStatsCard(mode, {
      api,
      store,
      // The weeks are those handed over by `shareStatsCard`. The theme is read from the page at
      // the moment of drawing, so the card matches the colours on screen even when they follow the
      // system.
      drawCard: (stats, weeksOnScreen) =>
        renderStatsShareCard({
          stats,
          weeks: weeksOnScreen,
          language,
          dark: document.documentElement.dataset.theme === 'dark',
        }),
      showToast: text => toast.show(t(text)),
    })
  const shareItems = [
    { label: t('复制统计卡片'), icon: <Copy />, onClick: shareAs('copy') },
    { label: t('保存为图片'), icon: <Download />, onClick: shareAs('save') },
  ]

  // True for every load, whereas the placeholders also require that there is no data. A refresh
  // therefore turns the icon and blocks its button, while the old figures stay visible and can
  // still be shared.
  const isLoading = load.phase === 'loading'
  return (
    <div className="stats list-screen">
      <header className="list-screen__header">
        <h1>{t('使用统计')}</h1>
        <p>{t('查看口述效率与使用习惯。')}</p>
        <IconButton label={t('刷新')} disabled={isLoading} onClick={refresh}>
          <RefreshCw className={isLoading ? 'spinner' : undefined} />
        </IconButton>
        <Button
          aria-haspopup="menu"
          disabled={!data || share.phase === 'working'}
          onClick={event => menu.openAtRight(event.currentTarget, shareItems)}
        >
          <Share aria-hidden />
          {t('分享')}
        </Button>
      </header>
      <div className="list-screen__body">
        <div className="stats__column">
          {load.phase === 'failed' && (
            <div className="stats__failure" role="alert">
              <p>{t(load.message)}</p>
              <Button size="sm" onClick={refresh}>
                {t('重试')}
              </Button>
            </div>
          )}
          <StatsContent
            data={data}
            page={pageHeatmapWeeks(weeks, pageOffset)}
            isPending={isLoading && !data}
            store={store}
          />
        </div>
      </div>
      <ContextMenu state={menu.state} onClose={menu.close} />
    </div>
  )
}
