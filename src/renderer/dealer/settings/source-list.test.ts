/*
 * Checks the functions that change the list of sites, with lists written as short texts. Expected
 * results are built by the same helper as the input, so each comparison covers the order, the
 * enabled flags and the numbering from 0.
 */
import { expect, test } from 'vitest'
import type { DealerSearchSource, DealerSourceId } from '#shared/settings/vocabulary'
import { inOrder, withoutSource, withSource, withSourceMoved } from './source-list'

/** Makes a list from ids. The enabled sites are before the "|". */
function sources(text: string): DealerSearchSource[] {
  // Both sides of " | " must be present and non-empty: without the separator, `available` would be
  // undefined and spreading it would throw.
  const [enabled, available] = text.split(' | ').map(ids => ids.split(' ') as DealerSourceId[])
  return [...enabled!, ...available!].map((id, order) => ({ id, enabled: enabled!.includes(id), order }))
}

const five = sources('google chatgpt kimi baidu grok | sogou yandex')

test.each([
  [
    'one that is added comes last',
    withSource(sources('google kimi | sogou yandex'), 'yandex'),
    'google kimi yandex | sogou',
  ],
  [
    'one that is removed can be added first',
    withoutSource(five, 'kimi'),
    'google chatgpt baidu grok | kimi sogou yandex',
  ],
  [
    'one that moves right takes the place',
    withSourceMoved(five, 'google', 'baidu'),
    'chatgpt kimi baidu google grok | sogou yandex',
  ],
  [
    'one that moves left takes the place',
    withSourceMoved(five, 'grok', 'chatgpt'),
    'google grok chatgpt kimi baidu | sogou yandex',
  ],
])('%s', (_, changed, expected) => expect(changed).toEqual(sources(expected)))

test('a list that mixes enabled and other sites is sorted, with the enabled ones first', () => {
  // The orders become google 7, kimi 2 and, by the fallback, sogou 3. By number alone sogou would
  // come before google; the enabled flag outranks it.
  const mixed = sources('google kimi | sogou').map(source => ({
    ...source,
    order: { google: 7, kimi: 2 }[source.id as 'kimi'] ?? 3,
  }))
  expect(inOrder(mixed)).toEqual(sources('kimi google | sogou'))
})
