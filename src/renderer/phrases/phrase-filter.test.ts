/*
 * Tests filtering, counting and moving with sample phrases whose id is their text, so that
 * expected lists can be written as plain strings.
 */
import { expect, test } from 'vitest'
import { countPhrases, filterPhrases, type PhraseFilter } from './phrase-filter'
import { movePhrase } from './phrase-order'
import { group, phrase, snapshot } from './testing/sample-phrases'

/**
 * 'lost' names a group that isn't in the snapshot, so it must pass as ungrouped, next to the
 * phrase with no group at all.
 */
const phrases = snapshot(
  [
    phrase('top', { isPinned: true, groupId: 'Work' }),
    phrase('重要通知'),
    phrase('street', { shortcut: 'Addr', groupId: 'Home' }),
    phrase('lost', { groupId: 'of another computer' }),
  ],
  [group('Work'), group('Home')],
)
const codes = new Map([['重要通知', 'zyt']])

// The blank search of the first row is trimmed to nothing and lets every phrase pass. ' ZYT '
// matches the default code 'zyt', 'addr' a shortcut and 'work' the name of a group.
test.each<[PhraseFilter, string, string[]]>([
  [{ kind: 'all' }, '  ', ['top', '重要通知', 'street', 'lost']],
  [{ kind: 'pinned' }, '', ['top']],
  [{ kind: 'ungrouped' }, '', ['重要通知', 'lost']],
  [{ kind: 'group', groupId: 'Home' }, '', ['street']],
  [{ kind: 'all' }, ' ZYT ', ['重要通知']],
  [{ kind: 'all' }, 'addr', ['street']],
  [{ kind: 'all' }, 'work', ['top']],
  [{ kind: 'ungrouped' }, 'top', []],
])('the filter %j with the search "%s" shows %j', (filter, search, texts) => {
  expect(filterPhrases(phrases, filter, search, codes).map(({ text }) => text)).toEqual(texts)
})

test('each filter tells how many phrases it shows', () => {
  expect(countPhrases(phrases)).toEqual({
    all: 4,
    pinned: 1,
    ungrouped: 2,
    ofGroup: new Map([
      ['Work', 1],
      ['Home', 1],
    ]),
  })
})

test('a phrase can be moved among the pinned phrases or among the others, but not from one to the other', () => {
  const all = [phrase('P', { isPinned: true }), phrase('a'), phrase('b'), phrase('c')]
  const moved = movePhrase(all, 'c', 'a')
  expect(moved?.phrases.map(({ id }) => id)).toEqual(['P', 'c', 'a', 'b'])
  // The pinned 'P' keeps its place in the list but is missing here, as pinned phrases are ordered
  // apart.
  expect(moved?.orderedIds).toEqual(['c', 'a', 'b'])
  expect(movePhrase(all, 'c', 'P')).toBeNull()
})
