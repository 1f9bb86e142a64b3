/*
 * Lays out the statistics: cards with key figures, then a card with activity figures, the heat map
 * and its legend. It holds no state. Data, page and loading state come from the parent, and the
 * store is merely passed on to the heat map's buttons. Placeholders go through the same layout as
 * real figures, so both take the same path to the screen.
 */
import type { DictationStats } from '#shared/statistics/records'
import { useI18n } from '../base/i18n'
import { KEYBOARD_FOCUS_RING } from '../widgets/keyboard-focus-ring'
import { Tooltip } from '../widgets/Tooltip'
import { ActivityHeatmap } from './ActivityHeatmap'
import { activityFigures, type Figure, keyFigures, NO_TOTALS } from './figures'
import { blankHeatmapWeeks, pageHeatmapWeeks } from './heatmap'
import type { StatsStore } from './stats-reducer'

interface StatsContentProps {
  data: DictationStats | undefined
  page: ReturnType<typeof pageHeatmapWeeks>
  /** True while the first figures are loading: placeholders are shown in their place. */
  isPending: boolean
  store: StatsStore
}

export function StatsContent({ data, page, isPending, store }: StatsContentProps) {
  const texts = useI18n()
  const { t } = texts
  // Also applies after a failed first load: the figures then show `NO_TOTALS`.
  const totals = data ?? NO_TOTALS
  // While the first load runs, blank weeks keep the heat map in place. Otherwise a page without
  // weeks leaves out the map together with its legend. The content is inert meanwhile, so the
  // placeholders can't be clicked or focused.
  const shownPage = isPending ? pageHeatmapWeeks(blankHeatmapWeeks(), 0) : page
  return (
    <div className="stats__content" aria-busy={isPending} inert={isPending}>
      <section className="stats__key-figures" aria-label={t('使用统计')}>
        {keyFigures(totals, texts).map(figure => (
          <KeyFigure key={figure.label} {...figure} />
        ))}
      </section>
      <section className="stats__activity" aria-labelledby="stats-activity">
        <h2 id="stats-activity">{t('使用活跃情况')}</h2>
        <div className="stats__card">
          <div className="stats__activity-figures">
            {activityFigures(totals, texts).map(({ label, parts }) => (
              <div key={label}>
                <FigureValue parts={parts} />
                <p>{label}</p>
              </div>
            ))}
          </div>
          {shownPage.weeks.length > 0 && (
            <>
              <ActivityHeatmap page={shownPage} store={store} />
              <footer className="stats__footer">
                {data?.totalSessions === 0 && <p>{t('开始语音输入后，这里会自动记录你的听写数据。')}</p>}
                <div className="stats__legend">
                  {t('更少')}
                  {[1, 2, 3, 4].map(level => (
                    <i key={level} className="heat" data-level={level} />
                  ))}
                  {t('更多')}
                </div>
              </footer>
            </>
          )}
        </div>
      </section>
    </div>
  )
}

/**
 * A card with a hint becomes a tab stop, so that the tooltip can be reached with the keyboard too.
 * One without a hint has nothing to open and is left out of the tab order.
 */
function KeyFigure({ label, parts, hint }: Figure) {
  const card = (
    // biome-ignore lint/a11y/useSemanticElements: `<fieldset>` is for form fields
    <div
      className="stats__card stats__key-figure"
      role="group"
      aria-label={label}
      tabIndex={hint ? 0 : undefined}
      {...KEYBOARD_FOCUS_RING}
    >
      <h2>{label}</h2>
      <FigureValue parts={parts} />
    </div>
  )
  return hint ? <Tooltip content={hint}>{card}</Tooltip> : card
}

/**
 * A value can have several parts, each a number with its unit. The unit is the key, so it may
 * occur only once within a figure.
 */
function FigureValue({ parts }: Pick<Figure, 'parts'>) {
  return (
    <p className="stats__value">
      {parts.map(({ value, unit }) => (
        <span key={unit}>
          <strong>{value}</strong> {unit}
        </span>
      ))}
    </p>
  )
}
