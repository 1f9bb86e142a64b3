import { expect, test, vi } from 'vitest'
import type { DictationStats, DictationStatsDay } from '#shared/statistics/records'
import { createReducerStore } from '../base/useReducerStore'
import { loadStats } from './load-stats'
import { shareStatsCard } from './share-card/share-stats-card'
import { initialStatsState, statsLoadReducer } from './stats-reducer'

/**
 * Holds just the fields that these tests need; the cast hides the rest. With no days there are no
 * weeks, so the page offset stays 0.
 */
const stats = { totalWords: 7, endDate: '2026-03-10', daily: [] as DictationStatsDay[] } as DictationStats
const newStore = () => createReducerStore(initialStatsState(), statsLoadReducer)
/**
 * An answer may also be a promise. The async function then waits for it, which lets a test delay
 * the response.
 */
const answering = (answer: unknown) => ({ getDictationStats: async () => answer }) as never

/**
 * Gives a promise together with the function that settles it. The promise's callback runs at once,
 * so `resolve` is set before it is returned.
 */
function lateAnswer() {
  let resolve!: (answer: unknown) => void
  const promise = new Promise(settle => {
    resolve = settle
  })
  return { promise, resolve }
}

async function loadedStore() {
  const store = newStore()
  await loadStats(answering({ ok: true, stats }), store, 'first')
  return store
}

test('only the response to the newest request counts, and its dictation is remembered', async () => {
  const store = newStore()
  const late = lateAnswer()
  // Isn't awaited, so that the second request starts and finishes while this one is still open.
  // Its own answer then carries an outdated number and must change nothing.
  const first = loadStats(answering(late.promise), store, 'first')
  await loadStats(answering({ ok: true, stats }), store, 'second')
  late.resolve({ ok: true, stats: { ...stats, totalWords: 1 } })
  await first
  expect(store.read()).toMatchObject({ load: { phase: 'ready', data: stats }, syncedSessionId: 'second' })
})

test('a failed request is reported, and the previous figures stay', async () => {
  const store = await loadedStore()
  // No dictation is passed here, so the one remembered from the first load must remain.
  await loadStats(answering({ ok: false, message: 'Out of order' }), store)
  expect(store.read()).toMatchObject({
    load: { phase: 'failed', message: 'Out of order', data: stats },
    syncedSessionId: 'first',
  })
})

test('after the user has left the page, late figures are ignored and no message appears', async () => {
  const store = await loadedStore()
  const late = lateAnswer()
  const loaded = loadStats(answering(late.promise), store)
  const showToast = vi.fn()
  const api = { copyStatsImage: async () => late.promise } as never
  // Both calls run up to their first wait before they return, so loading and sharing have begun
  // when `detach` is sent. Sharing can start during loading because the previous figures are still
  // there.
  const shared = shareStatsCard('copy', { api, store, showToast, drawCard: () => 'data:' })
  store.send({ type: 'detach' })
  // Settles both requests at once. The copy itself succeeds, yet its message must not appear.
  late.resolve({ ok: true, stats: { ...stats, totalWords: 1 } })
  await Promise.all([loaded, shared])
  expect(store.read()).toMatchObject({ load: { phase: 'ready', data: stats }, share: { phase: 'idle' } })
  expect(showToast).not.toHaveBeenCalled()
})

// A cancelled save gives no message, because that was the user's choice. A card that can't be
// drawn counts as a failure, even though the API would have answered with success.
test.each([
  ['save', { ok: true }, 'data:', '统计卡片已保存'],
  ['save', { ok: false, canceled: true }, 'data:', undefined],
  ['save', { ok: false }, 'data:', '生成统计卡片失败'],
  ['copy', { ok: true }, undefined, '生成统计卡片失败'],
] as const)('sharing by "%s" can be tried again after the response %j', async (mode, answer, card, told) => {
  const store = await loadedStore()
  const showToast = vi.fn()
  const api = { copyStatsImage: async () => answer, saveStatsImage: vi.fn(async () => answer) }
  await shareStatsCard(mode, { api, store, showToast, drawCard: () => card })
  expect(showToast.mock.calls).toEqual(told ? [[told]] : [])
  // If sharing stayed in its working phase, the reducer would refuse the next attempt.
  expect(store.read().share).toEqual({ phase: 'idle' })
  if (mode === 'save') {
    expect(api.saveStatsImage).toHaveBeenCalledWith({
      dataUrl: 'data:',
      defaultName: 'Nuvra-Stats-2026-03-10.png',
    })
  }
})
