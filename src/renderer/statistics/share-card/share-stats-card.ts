import type { DictationStats } from '#shared/statistics/records'
import type { PageApi } from '../../base/bridge/desktop-api'
import { buildHeatmapWeeks, type HeatmapWeek, pageHeatmapWeeks } from '../heatmap'
import type { ShareMode, StatsStore } from '../stats-reducer'

interface ShareServices {
  api: Pick<PageApi, 'copyStatsImage' | 'saveStatsImage'>
  store: StatsStore
  /** Draws the statistics card. Returns a PNG in a data URL, or `undefined` if that fails. */
  drawCard: (stats: DictationStats, weeks: HeatmapWeek[]) => string | undefined
  /** Shows the user a message. `text` is its translation key. */
  showToast: (text: string) => void
}

const FAILED = '生成统计卡片失败'

/** Copies or saves a picture of the statistics that are on the screen. */
export async function shareStatsCard(mode: ShareMode, { api, store, drawCard, showToast }: ShareServices) {
  const { load, pageOffset, nextRequestId: requestId } = store.read()
  if (!load.data || !store.send({ type: 'begin_share', mode })) return
  const { daily, endDate } = load.data
  const share = async () => {
    const card = drawCard(load.data!, pageHeatmapWeeks(buildHeatmapWeeks(daily, endDate), pageOffset).weeks)
    if (!card) return FAILED
    if (mode === 'copy') return (await api.copyStatsImage(card)).ok ? '已复制统计卡片' : FAILED
    const saved = await api.saveStatsImage({ dataUrl: card, defaultName: `Nuvra-Stats-${endDate}.png` })
    if (saved.canceled) return null
    return saved.ok ? '统计卡片已保存' : FAILED
  }
  const outcome = await share().catch(error => {
    console.error('[nuv-renderer] share stats card failed', error)
    return FAILED
  })
  // Shows the outcome of sharing, if any. If the user has left the page, the store refuses the action.
  if (store.send({ type: 'end_share', requestId }) && outcome) showToast(outcome)
}
