/*
 * Draws the heat map panel of the statistics card: weekday letters, one square per day, month
 * names below the grid and a colour legend. The layout is computed from the number of weeks alone,
 * so the caller can learn the panel's bottom edge before a canvas exists, and drawing repeats the
 * same computation to get matching positions. Weeks run in columns from left to right, and days in
 * rows from Sunday down. Coordinates are in card units.
 */
import type { Translate } from '#shared/i18n/translate'
import type { HeatmapWeek, MonthLabel } from '../heatmap'
import { type Drawing, drawBox, drawText, measureText } from './drawing'
import type { CardPalette } from './palette'

const LEFT = 40
const WIDTH = 640
const TOP = 396
const MARGIN = 20
const GRID_LEFT = 90
const GRID_TOP = TOP + MARGIN
/**
 * The grid ends one margin before the panel's right edge: 40 + 640 - 20 - 90 = 570.
 */
const GRID_WIDTH = LEFT + WIDTH - MARGIN - GRID_LEFT
const GAP = 4
const LARGEST_CELL = 23
const CELL_RADIUS = 4
/** Distance from the heat map down to the text of its legend. */
const LEGEND_DROP = 46
const WEEKDAYS = [...'SMTWTFS']
const SWATCH = { size: 11, step: 15, radius: 2 }

/** Computes the size of the heat map on the card. If there are too many weeks, its cells become smaller. */
export function layOutCardHeatmap(weekCount: number) {
  // At least one column is assumed, so that an empty heat map doesn't divide by zero and still
  // gets a panel.
  const columns = Math.max(1, weekCount)
  // 21 weeks leave (570 - 80) / 21 = 23.3, so the cells keep the largest size of 23. With 22 weeks
  // they shrink to 22. Rounding down keeps the grid within its width.
  const cell = Math.min(LARGEST_CELL, Math.floor((GRID_WIDTH - GAP * (columns - 1)) / columns))
  const gridHeight = 7 * cell + 6 * GAP
  return {
    cell,
    gridRight: GRID_LEFT + columns * cell + (columns - 1) * GAP,
    gridBottom: GRID_TOP + gridHeight,
    bottom: GRID_TOP + gridHeight + LEGEND_DROP + MARGIN,
  }
}

interface CardHeatmap {
  weeks: readonly HeatmapWeek[]
  months: readonly MonthLabel[]
  palette: CardPalette
  t: Translate
}

export function drawCardHeatmap(drawing: Drawing, { weeks, months, palette, t }: CardHeatmap): void {
  const { cell, gridRight, gridBottom, bottom } = layOutCardHeatmap(weeks.length)
  const { card: fill, cardEdge: edge, softInk: colour, heat } = palette
  // The panel comes first, because its fill would cover whatever was drawn there before.
  drawBox(drawing, { x: LEFT, y: TOP, width: WIDTH, height: bottom - TOP, radius: 12 }, { fill, edge })

  const columnAt = (week: number) => GRID_LEFT + week * (cell + GAP)
  const rowAt = (day: number) => GRID_TOP + day * (cell + GAP)
  drawing.textAlign = 'center'
  drawing.textBaseline = 'middle'
  for (const [day, letter] of WEEKDAYS.entries()) {
    drawText(drawing, letter, LEFT + MARGIN + 9, rowAt(day) + cell / 2, { font: '400 10', colour })
  }
  // Alignment stays set on the context. The month names and the legend compute their x as a left
  // edge, so centred text would shift them.
  drawing.textAlign = 'left'
  drawing.textBaseline = 'alphabetic'

  for (const [week, { cells }] of weeks.entries()) {
    for (const [day, shown] of cells.entries()) {
      // Days before the period leave a gap, while days after it get an outlined square. A level
      // without a colour falls back to that of level 0.
      if (shown.kind === 'pad') continue
      drawBox(
        drawing,
        { x: columnAt(week), y: rowAt(day), width: cell, height: cell, radius: CELL_RADIUS },
        shown.kind === 'day'
          ? { fill: heat[shown.level] ?? heat[0] }
          : { fill: palette.future, edge: palette.futureEdge },
      )
    }
  }

  for (const { weekIndex, month } of months) {
    const style = { font: '400 11', colour }
    // A name at one of the last columns is moved left so that it ends at the grid's right edge.
    const rightmost = gridRight - measureText(drawing, month, style)
    drawText(drawing, month, Math.min(columnAt(weekIndex), rightmost), gridBottom + 22, style)
  }
  drawLegend(drawing, { right: gridRight, baseline: gridBottom + LEGEND_DROP, palette, t })
}

/**
 * Places the legend flush right by measuring its texts first and then drawing from left to right.
 */
function drawLegend(
  drawing: Drawing,
  { right, baseline, palette, t }: { right: number; baseline: number } & Pick<CardHeatmap, 'palette' | 't'>,
): void {
  const style = { font: '400 10', colour: palette.softInk }
  // The colour of level 0 is left out, which leaves four swatches.
  const swatches = palette.heat.slice(1)
  const widthOf = (text: string) => measureText(drawing, text, style) + 6
  // Four swatches take 4 * 15 - 4 = 56, since no gap follows the last one.
  let x = right - widthOf(t('更少')) - widthOf(t('更多')) - (swatches.length * SWATCH.step - GAP)
  x += drawText(drawing, t('更少'), x, baseline, style) + 6
  for (const fill of swatches) {
    const { size, radius } = SWATCH
    drawBox(drawing, { x, y: baseline - 9, width: size, height: size, radius }, { fill })
    x += SWATCH.step
  }
  // The loop has already added the gap of 4 after the last swatch. With 2 more the distance is the
  // 6 counted in `widthOf`, so the text ends exactly at `right`.
  drawText(drawing, t('更多'), x + 2, baseline, style)
}
