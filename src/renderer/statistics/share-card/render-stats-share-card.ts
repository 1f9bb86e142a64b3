/*
 * Paints the whole statistics card on a canvas that is never added to the page, and encodes it as
 * a PNG. The heat map's layout is computed first because it decides the height of the card. The
 * sections are then painted from top to bottom on one shared context, at fixed positions above the
 * heat map. Texts come from the same figure functions for any language, with a translator bound to
 * the language passed in.
 */
import { DATE_LOCALES, type ResolvedUiLanguage, translateUiText } from '#shared/i18n/translate'
import type { DictationStats } from '#shared/statistics/records'
import { activityFigures, keyFigures } from '../figures'
import type { FigureTexts } from '../format'
import { type HeatmapWeek, heatmapMonthLabels } from '../heatmap'
import { drawCardHeatmap, layOutCardHeatmap } from './card-heatmap'
import { type Drawing, drawBox, drawText, drawValueParts } from './drawing'
import { type CardPalette, DARK_CARD, LIGHT_CARD } from './palette'

interface StatsShareCard {
  stats: DictationStats
  /** The weeks of the heat map that are on the screen. */
  weeks: readonly HeatmapWeek[]
  language: ResolvedUiLanguage
  dark: boolean
}

/** The picture has twice the size of the card, which makes it sharp on high-resolution displays, too. */
const SCALE = 2
const WIDTH = 720
const MARGIN = 40
const CONTENT_WIDTH = WIDTH - 2 * MARGIN
/**
 * Two boxes and their gap fill the content width exactly: 2 * 314 + 12 = 640.
 */
const FIGURE = { top: 98, width: 314, height: 90, gap: 12 }

/** Draws the statistics card. Returns a PNG in a data URL, or `undefined` if the browser can't draw. */
export function renderStatsShareCard({ stats, weeks, language, dark }: StatsShareCard): string | undefined {
  const palette = dark ? DARK_CARD : LIGHT_CARD
  // For 21 weeks the heat map's panel ends at 667, which makes the card 703 high.
  const height = layOutCardHeatmap(weeks.length).bottom + 36
  const canvas = document.createElement('canvas')
  canvas.width = WIDTH * SCALE
  canvas.height = height * SCALE
  const drawing = canvas.getContext('2d')
  if (!drawing) return undefined
  // Must follow the setting of the canvas size, which resets the context. From here on, all
  // positions are in card units, not in pixels of the picture.
  drawing.scale(SCALE, SCALE)

  const t: FigureTexts['t'] = (text, params) => translateUiText(language, text, params)
  const texts = { t, language, dateLocale: DATE_LOCALES[language] }
  drawing.fillStyle = palette.ground
  // Fills the whole card before anything else, since a canvas starts out transparent and a later
  // fill would hide the content.
  drawing.fillRect(0, 0, WIDTH, height)
  drawHeading(drawing, palette, texts)
  drawKeyFigures(drawing, palette, keyFigures(stats, texts))
  drawActivity(drawing, palette, texts, stats)
  // The month names are computed from the same weeks that are drawn, because `weekIndex` counts
  // columns from the first of them.
  drawCardHeatmap(drawing, { weeks, months: heatmapMonthLabels(weeks, language), palette, t })
  return canvas.toDataURL('image/png')
}

function drawHeading(drawing: Drawing, { ink, softInk }: CardPalette, { t }: FigureTexts): void {
  drawText(drawing, t('使用统计'), MARGIN, 52, { font: '600 22', colour: ink })
  drawText(drawing, t('查看口述效率与使用习惯。'), MARGIN, 74, { font: '400 12', colour: softInk })
  drawing.textAlign = 'right'
  drawText(drawing, 'Nuvra', WIDTH - MARGIN, 52, { font: '500 12', colour: softInk })
  // The sections below place their texts by the left edge, so the alignment must be set back.
  drawing.textAlign = 'left'
}

function drawKeyFigures(
  drawing: Drawing,
  { card: fill, cardEdge: edge, ink, softInk }: CardPalette,
  figures: ReturnType<typeof keyFigures>,
): void {
  const { top, width, height, gap } = FIGURE
  for (const [index, { label, parts }] of figures.entries()) {
    // Fills two columns row by row. The fourth figure, with index 3, lands at x = 40 + 326 = 366
    // and y = 98 + 102 = 200. A fifth one would start at y = 302 and run into the activity
    // section.
    const x = MARGIN + (index % 2) * (width + gap)
    const y = top + Math.floor(index / 2) * (height + gap)
    drawBox(drawing, { x, y, width, height, radius: 12 }, { fill, edge })
    drawText(drawing, label, x + 20, y + 30, { font: '400 12', colour: softInk })
    // The hints of the figures are tooltips and don't appear in the picture.
    drawValueParts(drawing, x + 20, y + 68, parts, 28, ink, ink)
  }
}

function drawActivity(
  drawing: Drawing,
  { ink, softInk }: CardPalette,
  texts: FigureTexts,
  stats: DictationStats,
): void {
  drawText(drawing, texts.t('使用活跃情况'), MARGIN, 324, { font: '500 14', colour: ink })
  for (const [index, { label, parts }] of activityFigures(stats, texts).entries()) {
    // Divides the width by the three figures that `activityFigures` returns, so they start at 40,
    // about 253 and about 467. A fourth would begin at the right margin.
    const x = MARGIN + (index * CONTENT_WIDTH) / 3
    drawValueParts(drawing, x, 360, parts, 24, ink, softInk)
    drawText(drawing, label, x, 380, { font: '400 12', colour: softInk })
  }
}
