/*
 * Tests the logic behind the release notes without rendering anything: when the reducer lets a
 * note load, and how dates, versions and titles are shortened for the list.
 */
import { expect, test } from 'vitest'
import type { ReleaseNote } from '#shared/updates/records'
import { releaseSummaryOf, shortVersion } from '../release-title'
import { formatReleaseDate } from './release-date'
import { type ReleaseNotesAction, type ReleaseNotesState, releaseNotesReducer } from './release-notes-state'

test('the note of a version is loaded once, and again only after a failure', () => {
  const note = { version: '1.0.0' } as ReleaseNote
  let state: ReleaseNotesState = { version: '1.0.0', index: null, notes: {} }
  // Tells whether the reducer returned a new object. For `note.load` that means there is something
  // to load.
  const changes = (action: ReleaseNotesAction) => {
    const before = state
    state = releaseNotesReducer(state, action)
    return state !== before
  }
  const load = () => changes({ type: 'note.load', version: '1.0.0' })
  // The first call marks the note as `loading`, so the second has nothing to do.
  expect([load(), load()]).toEqual([true, false])
  // A `null` note stands for a failed request, and `failed` permits another load.
  changes({ type: 'note.loaded', version: '1.0.0', note: null })
  expect(state.notes).toEqual({ '1.0.0': 'failed' })
  expect(load()).toBe(true)
  changes({ type: 'note.loaded', version: '1.0.0', note })
  expect(load()).toBe(false)
  expect(state.notes).toEqual({ '1.0.0': note })
})

test('a release is listed with its date, a short version number and a summary', () => {
  expect(formatReleaseDate('2026-01-01', 'en-US', 'long')).toBe('January 1, 2026')
  expect(formatReleaseDate('2026-01-01', 'zh-CN', 'short')).toBe('1月1日')
  expect(['9.1.0', '9.1.2', '10.0.10'].map(shortVersion)).toEqual(['9.1', '9.1.2', '10.0.10'])
  // The second title begins with the separator, so its name would be empty: the separator is found
  // at 0, and the title stays whole.
  const titles = ['Aurora — faster start', ' — nameless', 'Faster start']
  expect(titles.map(releaseSummaryOf)).toEqual(['faster start', ' — nameless', 'Faster start'])
})
