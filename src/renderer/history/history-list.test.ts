/*
 * Checks searching, date ranges, sorting and grouping against one fixed set of dictations. The
 * entries go through the real record class, so the tests also cover which texts and date forms a
 * search sees. Results are compared as ids in order.
 */
import { expect, test } from 'vitest'
import { type HistoryEntry, historyEntrySchema } from '#shared/history/records'
import { filterHistoryEntries, groupEntriesByDay } from './history-list'
import { historyRecordsOf } from './history-record'

/**
 * Local midnight on 10 March 2026, as months count from 0. The entries are built from local time
 * too, so the results don't depend on the time zone.
 */
const today = new Date(2026, 2, 10).getTime()

/** A dictation that took place this many days before `today`. */
const spoken = (sessionId: string, days: number, more: Partial<HistoryEntry> = {}) =>
  historyEntrySchema.parse({
    sessionId,
    createdAt: new Date(2026, 2, 10 - days, 12, 34, 56).toISOString(),
    target: {},
    state: 'done',
    rawText: '',
    finalText: '',
    model: '',
    ...more,
  })

/**
 * The ages lie on the edges of the ranges: 6 days is the last inside "7d" and 7 the first outside,
 * while 29 is the last inside "30d". The date "?" can't be read and becomes time 0, so that entry
 * is the oldest and in no limited range.
 */
const entries = [
  spoken('milk', 0, { finalText: 'Buy Oat Milk.', rawText: 'um buy oat milk', corrected: true }),
  spoken('list', 0, { finalText: '<ul><li>apples</li><li>pears</li></ul>', outputMode: 'structure' }),
  spoken('words', 6, { state: 'error', rawText: 'dear ann', error: 'Connection lost' }),
  spoken('silent', 7, { state: 'error', error: 'Connection lost' }),
  spoken('verbatim', 29, { finalText: 'As it was', rawText: 'um' }),
  spoken('undated', 30, { createdAt: '?', finalText: 'Once' }),
]

function found(filter: Partial<Parameters<typeof filterHistoryEntries>[1]>, locale = 'en-US') {
  const records = historyRecordsOf(entries, locale)
  const all = { query: '', dateRange: 'all', sortOrder: 'desc', ...filter } as const
  return filterHistoryEntries(records, all, today).map(({ sessionId }) => sessionId)
}

// Some entries are left out on purpose. "um" misses `verbatim`, whose transcript isn't searched
// because it wasn't corrected, and "connection" misses `words`, whose text takes the place of its
// error.
test.each([
  ['  oat MILK ', ['milk']],
  ['um buy', ['milk']],
  ['um', ['milk']],
  ['pears', ['list']],
  ['li>', []],
  ['connection', ['silent']],
  ['12:34:56', ['milk', 'list', 'words', 'silent', 'verbatim']],
  ['march 4, 2026', ['words']],
  ['3/4/2026', ['words']],
])('a search for %j finds %j', (query, ids) => expect(found({ query })).toEqual(ids))

test('a Chinese date is found with and without blanks', () => {
  expect(found({ query: '3 月 4 日' }, 'zh-CN')).toEqual(['words'])
  expect(found({ query: '3月4日' }, 'zh-CN')).toEqual(['words'])
})

test.each([
  ['today', ['milk', 'list']],
  ['7d', ['milk', 'list', 'words']],
  ['30d', ['milk', 'list', 'words', 'silent', 'verbatim']],
] as const)('the date range %s counts whole days', (dateRange, ids) =>
  expect(found({ dateRange })).toEqual(ids),
)

test('ascending order starts with the oldest, and entries of the same time keep their order', () => {
  // `milk` and `list` have equal times, so the comparison gives 0 and the stable sort leaves them
  // as they were.
  expect(found({ sortOrder: 'asc' })).toEqual(['undated', 'verbatim', 'silent', 'words', 'milk', 'list'])
})

test('entries are grouped by day, with headings in the language of the user', () => {
  const groups = (locale: string) =>
    groupEntriesByDay(historyRecordsOf(entries.slice(0, 3), locale), locale).map(
      ({ heading, weekday, records }) => [heading, weekday, records.length],
    )
  expect(groups('en-US')).toEqual([
    ['March 10, 2026', 'Tuesday', 2],
    ['March 4, 2026', 'Wednesday', 1],
  ])
  expect(groups('zh-CN')[0]).toEqual(['2026 年 3 月 10 日', '星期二', 2])
})
