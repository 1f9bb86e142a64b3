/*
 * Draws one page of the activity heat map as a table with weekdays as rows and weeks as columns,
 * above an axis with month names and paging buttons. The page comes from outside, and the buttons
 * only send actions to the store. The grid itself remembers which day is pointed at and which had
 * the focus. From these it derives the one open tooltip and the one cell that the Tab key reaches.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { type CSSProperties, type KeyboardEvent, memo, useMemo, useState } from 'react'
import { useI18n } from '../base/i18n'
import { IconButton } from '../widgets/IconButton'
import { OpenTooltip } from '../widgets/Tooltip'
import { type FigureTexts, formatHeatmapDay } from './format'
import { type HeatmapCell, type HeatmapWeek, heatmapMonthLabels, type pageHeatmapWeeks } from './heatmap'
import type { StatsStore } from './stats-reducer'

interface ActivityHeatmapProps {
  page: ReturnType<typeof pageHeatmapWeeks>
  store: StatsStore
}

/**
 * A heat map with a cell for each day: the more words were dictated, the stronger its colour. The arrow keys
 * move from day to day, and screen readers read each one.
 */
export function ActivityHeatmap({ page, store }: ActivityHeatmapProps) {
  const { t, language } = useI18n()
  const { weeks, maxOffset, hasEarlier, hasLater } = page
  // On the axis, column 1 belongs to the first button, so the label of week 0 starts in column 2.
  // A label spans three weeks at most, and fewer at the right edge: with 53 weeks, one at index 51
  // gets column 53 and a span of 2.
  return (
    <div className="heatmap" style={{ '--weeks': weeks.length } as CSSProperties}>
      <HeatmapGrid weeks={weeks} />
      <div className="heatmap__axis">
        <IconButton
          label={t('更早时段')}
          disabled={!hasEarlier}
          onClick={() => store.send({ type: 'step_heatmap_prev', maxOffset })}
        >
          <ChevronLeft />
        </IconButton>
        {heatmapMonthLabels(weeks, language).map(({ weekIndex, month }) => (
          <span
            key={weekIndex}
            style={{ gridColumn: `${weekIndex + 2} / span ${Math.min(3, weeks.length - weekIndex)}` }}
          >
            {month}
          </span>
        ))}
        <IconButton
          label={t('更近时段')}
          disabled={!hasLater}
          onClick={() => store.send({ type: 'step_heatmap_next' })}
        >
          <ChevronRight />
        </IconButton>
      </div>
    </div>
  )
}

const WEEKDAYS = [...'SMTWTFS']
/**
 * Steps in days. Weeks run from left to right, so a sideways move is seven days. Other keys have
 * no entry and keep their usual effect.
 */
const STEPS: Record<string, number> = { ArrowUp: -1, ArrowDown: 1, ArrowLeft: -7, ArrowRight: 7 }

function HeatmapGrid({ weeks }: { weeks: HeatmapWeek[] }) {
  const texts = useI18n()
  const { t, dateLocale } = texts
  // Cells of another kind are left out, so the arrow keys pass over them. The steps of seven rely
  // on the remaining days being in order and without gaps.
  const days = useMemo(
    () => weeks.flatMap(({ cells }) => cells).filter(({ kind }) => kind === 'day'),
    [weeks],
  )
  const [pointedDate, setPointedDate] = useState<string>()
  // Unlike the pointed day, this one survives a blur, so that Tab leads back to it.
  const [focusedDate, setFocusedDate] = useState<string>()
  // The Tab key stops at only one day: the one that had the focus last or, if that isn't shown, the newest.
  const tabStop = days.some(({ date }) => date === focusedDate) ? focusedDate : days.at(-1)?.date

  const handleKey = (event: KeyboardEvent<HTMLElement>) => {
    const step = STEPS[event.key]
    if (!step) return
    event.preventDefault()
    // From index 10, the left arrow leads to 3. From index 3 it leads to -4, where there is no
    // day, so the focus stays. The key's default action is already prevented by then, so the page
    // doesn't scroll at the edges either.
    const next = days[days.findIndex(({ date }) => date === tabStop) + step]
    // Moving the focus is enough: `onFocus` on the table then updates the tab stop and the
    // tooltip.
    if (next) event.currentTarget.querySelector<HTMLElement>(`[data-date="${next.date}"]`)?.focus()
  }

  return (
    <table
      // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: its cells take the focus
      role="grid"
      aria-label={t('使用活跃情况')}
      onKeyDown={handleKey}
      onFocus={({ target }) => {
        setFocusedDate(dateOf(target))
        setPointedDate(dateOf(target))
      }}
      onBlur={() => setPointedDate(undefined)}
      onPointerOver={({ target }) => setPointedDate(dateOf(target))}
      onPointerLeave={() => setPointedDate(undefined)}
    >
      <tbody>
        {WEEKDAYS.map((letter, day) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the days of the week keep their order
          <tr key={day}>
            <th scope="row" aria-label={weekdayName(weeks, day, dateLocale)}>
              {letter}
            </th>
            {weeks.map(({ weekStartDate, cells }) => {
              // The position in `cells` is the weekday, starting with Sunday, so every week needs
              // all seven cells, including those that aren't shown as days.
              const cell = cells[day]!
              const { date } = cell
              return (
                <Cell
                  key={weekStartDate}
                  cell={cell}
                  texts={texts}
                  isPointed={date === pointedDate}
                  isTabStop={date === tabStop}
                />
              )
            })}
          </tr>
        ))}
      </tbody>
    </table>
  )
}

/**
 * The target may be an element inside the cell. Row headers and cells without a day give
 * undefined, which closes the tooltip.
 */
const dateOf = (target: EventTarget) => (target as Element).closest<HTMLElement>('td')?.dataset.date

interface CellProps {
  cell: HeatmapCell
  texts: FigureTexts
  isPointed: boolean
  isTabStop: boolean
}

/**
 * When the pointer moves to another day, only the cell it leaves and the one it enters get new
 * props. The others are skipped, as long as `cell` and `texts` remain the same objects.
 */
const Cell = memo(function Cell({ cell, texts, isPointed, isTabStop }: CellProps) {
  // Without a date and a tab index, such a cell can get neither the tooltip nor the focus.
  if (cell.kind !== 'day') return <td className={`heat heat--${cell.kind}`} />
  const { date, level } = cell
  const label = formatHeatmapDay(cell, texts)
  return (
    <td className="heat" data-level={level} data-date={date} aria-label={label} tabIndex={isTabStop ? 0 : -1}>
      {isPointed && (
        <OpenTooltip content={label}>
          <i />
        </OpenTooltip>
      )}
    </td>
  )
})

/**
 * JavaScript reads a date without a time as midnight UTC. Formatted in a time zone west of that,
 * it would name the day before. Needs at least one week.
 */
const weekdayName = (weeks: HeatmapWeek[], day: number, dateLocale: string) =>
  new Date(weeks[0]!.cells[day]!.date).toLocaleDateString(dateLocale, { weekday: 'long', timeZone: 'UTC' })
