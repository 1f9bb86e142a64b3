/*
 * Checks how a period is cut into whole weeks, how those weeks are paged, and where month names
 * are placed. The later tests build their weeks with `buildHeatmapWeeks` itself, so a mistake
 * there makes the paging and label tests fail as well. All dates are fixed, so the results don't
 * depend on the day of the run.
 */
import { describe, expect, test } from 'vitest'
import { buildHeatmapWeeks, heatmapMonthLabels, pageHeatmapWeeks } from './heatmap'

const DAY_MS = 24 * 3600 * 1000

const dayAt = (date: string) => ({ date, words: 5, audioMs: 2000, sessions: 1, level: 1 })
/**
 * Only the first day gets a record. The days after it, up to `last`, are filled with zeros.
 */
const weeksOf = (first: string, last: string) => buildHeatmapWeeks([dayAt(first)], last)

describe('the weeks of a period', () => {
  test('begin on the Sunday before it and end on the Saturday after it', () => {
    // March 4, 2026 is a Wednesday, so three pad days come before it, and March 10 is a Tuesday,
    // so four future days follow. March 9 has no record and must still appear as a day with zeros.
    const weeks = buildHeatmapWeeks([dayAt('2026-03-04'), dayAt('2026-03-08')], '2026-03-10')
    expect(weeks.map(({ weekStartDate }) => weekStartDate)).toEqual(['2026-03-01', '2026-03-08'])
    expect(weeks.map(({ cells }) => cells.map(({ kind }) => kind[0]).join(''))).toEqual([
      'pppdddd',
      'dddffff',
    ])
    expect(weeks[1]!.cells.slice(0, 2)).toMatchObject([
      { words: 5, level: 1 },
      { words: 0, level: 0 },
    ])
  })

  // February 30 is refused as an end date, so the last record, March 9, ends the period, which
  // then touches two weeks.
  test.each([
    ['nothing is known', [], '2026-03-10', 0],
    ['its end is no day of the calendar', [dayAt('2026-03-01'), dayAt('2026-03-09')], '2026-02-30', 2],
    ['it ends before it begins', [dayAt('2026-03-10')], '2026-03-01', 0],
  ])('are counted correctly when %s', (_, daily, endDate, count) => {
    expect(buildHeatmapWeeks(daily, endDate)).toHaveLength(count)
  })
})

test('a year can be paged back to its first week', () => {
  const year = weeksOf('2025-01-04', '2026-01-05')
  expect(year).toHaveLength(54)
  // With 54 weeks and 21 to a page, the largest offset is 33, so a request for 36 is cut to 33 and
  // shows the first week.
  const pages = [0, 12, 24, 36].map(offset => {
    const { weeks, hasEarlier, hasLater, offset: shown } = pageHeatmapWeeks(year, offset)
    return [shown, year.indexOf(weeks[0]!) + 1, weeks.length, hasEarlier, hasLater]
  })
  expect(pages).toEqual([
    [0, 34, 21, true, false],
    [12, 22, 21, true, true],
    [24, 10, 21, true, true],
    [33, 1, 21, false, true],
  ])
})

test.each([
  // The label of April has room three weeks after that of March, but not two weeks after it (next case).
  ['2026-03-08', 'en', ['0 Mar', '3 Apr']],
  ['2026-03-15', 'en', ['0 Mar']],
  ['2026-03-08', 'zh', ['0 三月', '3 四月']],
] as const)('month labels from %s on do not overlap', (first, language, labels) => {
  // Both starting dates are Sundays, so 27 more days make exactly four whole weeks. April 1 then
  // falls in week 3 or in week 2, on either side of the gap of three.
  const last = new Date(Date.parse(first) + 27 * DAY_MS).toISOString().slice(0, 10)
  const named = heatmapMonthLabels(weeksOf(first, last), language)
  expect(named.map(({ weekIndex, month }) => `${weekIndex} ${month}`)).toEqual(labels)
})
