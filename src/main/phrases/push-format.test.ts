import { expect, test } from 'vitest'
import type { PendingPhraseOperation } from '#shared/phrases/records'
import { packPhraseBatches } from './push-format'

const phrase = (text: string): PendingPhraseOperation => ({
  kind: 'phrase',
  op: 'put',
  id: text.slice(0, 9),
  text,
  groupId: null,
  shortcut: null,
  isPinned: false,
  sortOrder: 1,
  createdAt: '',
  updatedAt: '',
  baseVersion: null,
})

test.each([
  ['as many as one request may hold', Array.from({ length: 201 }, () => '字'), [200, 1]],
  [
    'as much as one request may hold, in bytes',
    ['字'.repeat(300_000), '字'.repeat(190_000), '字'.repeat(20_000)],
    [2, 1],
  ],
  ['one that is too large by itself', ['a', 'x'.repeat(2_000_000), 'b'], [1, 1, 1]],
  ['nothing', [], []],
])('edits are sent in order and in as few requests as possible: %s', (_, texts, sizes) => {
  const operations = texts.map(phrase)
  const batches = packPhraseBatches(operations)
  expect(batches.map(batch => batch.length)).toEqual(sizes)
  expect(batches.flat()).toEqual(operations)
})
