/*
 * Checks how `normalizeSourceList` corrects a list: sorting by `order`, filtering, filling up from
 * the defaults, renumbering and limiting the enabled sources.
 */
import { expect, test } from 'vitest'
import { normalizeSourceList } from './source-list'
import {
  DEALER_SOURCE_IDS,
  DEFAULT_DEALER_BROWSER_SOURCES,
  DEFAULT_DEALER_SOURCES,
  isDealerBrowserSourceId,
} from './vocabulary'

test('at most five sources stay enabled, the first ones by order', () => {
  // Negated orders turn the list around: the 17 ids get the orders 0 down to -16, so `deepseek`
  // sorts first.
  const reversed = DEFAULT_DEALER_SOURCES.map(({ id, order }) => ({ id, enabled: true, order: -order }))
  const normalized = normalizeSourceList(reversed, DEFAULT_DEALER_SOURCES)
  expect(normalized.map(source => source.id)).toEqual(DEALER_SOURCE_IDS.toReversed())
  expect(normalized.map(source => source.order)).toEqual([...DEALER_SOURCE_IDS.keys()])
  expect(normalized.map(source => source.enabled).lastIndexOf(true)).toBe(4)
  // `toBe` compares identity: a list that is already correct must come back as the same object,
  // not as an equal copy.
  expect(normalizeSourceList(normalized, DEFAULT_DEALER_SOURCES)).toBe(normalized)
})

test('drops refused and repeated sources, and adds missing ones', () => {
  const normalized = normalizeSourceList(
    [
      { id: 'chatgpt', enabled: true, order: 0 },
      { id: 'baidu', enabled: true, order: 7 },
      { id: 'douyin', enabled: true, order: 2 },
      { id: 'baidu', enabled: false, order: 1 },
    ],
    DEFAULT_DEALER_BROWSER_SOURCES,
    isDealerBrowserSourceId,
  )
  // The `baidu` entry with order 1 sorts before the one with order 7, so the disabled one wins.
  // Missing defaults follow behind the given sources.
  expect(normalized.slice(0, 4)).toEqual([
    { id: 'baidu', enabled: false, order: 0 },
    { id: 'douyin', enabled: true, order: 1 },
    { id: 'google', enabled: true, order: 2 },
    { id: 'sogou', enabled: true, order: 3 },
  ])
  expect(normalized).toHaveLength(DEFAULT_DEALER_BROWSER_SOURCES.length)
  expect(normalizeSourceList([], DEFAULT_DEALER_BROWSER_SOURCES)).toEqual(DEFAULT_DEALER_BROWSER_SOURCES)
})
