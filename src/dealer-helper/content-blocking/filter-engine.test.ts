import { mkdtemp, readdir, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { loadFilterEngine } from './filter-engine'

vi.mock('../debug-log', () => ({ dealerDebugLog() {} }))

const LISTS: Record<string, () => Response> = {
  'https://lists.test/ads': () => new Response('[Adblock Plus 2.0]\n||ads.test^'),
  'https://lists.test/trackers': () => new Response('! Title: Trackers\n||trackers.test^'),
  'https://lists.test/sign-in': () => new Response('<!doctype html><title>Welcome to our network</title>'),
  'https://lists.test/broken': () => new Response('! Out of order', { status: 500 }),
}
const online = async (url: string) => LISTS[url]!()
const offline = async () => {
  throw new Error('no network')
}
const count = (engine: Awaited<ReturnType<typeof loadFilterEngine>>) =>
  engine.getFilters().networkFilters.length

test('cached lists load without a network, in any order, unless the cache file is damaged', async () => {
  const cacheFolder = path.join(await mkdtemp(path.join(tmpdir(), 'filters-')), 'cache')
  const urls = ['https://lists.test/ads', 'https://lists.test/trackers']
  expect(count(await loadFilterEngine(urls, { cacheFolder, fetch: online }))).toBe(2)
  expect(count(await loadFilterEngine(urls.toReversed(), { cacheFolder, fetch: offline }))).toBe(2)

  const [file, ...others] = await readdir(cacheFolder)
  expect([file, others]).toEqual([expect.stringMatching(/^engine-[0-9a-f]{16}\.bin$/), []])
  await writeFile(path.join(cacheFolder, file!), 'damaged')
  await expect(loadFilterEngine(urls, { cacheFolder, fetch: offline })).rejects.toThrow('no network')
  expect(count(await loadFilterEngine(urls, { cacheFolder, fetch: online }))).toBe(2)
})

test('outdated cached lists are used at once, and updated ones from the next load on', async () => {
  const cacheFolder = await mkdtemp(path.join(tmpdir(), 'filters-'))
  const urls = ['https://lists.test/ads']
  await loadFilterEngine(urls, { cacheFolder, fetch: online })
  const [file] = await readdir(cacheFolder)
  await utimes(path.join(cacheFolder, file!), 0, 0)
  expect(count(await loadFilterEngine(urls, { cacheFolder, fetch: offline }))).toBe(1)

  const newer = async () => new Response('! Title: Ads\n||ads.test^\n||more-ads.test^')
  expect(count(await loadFilterEngine(urls, { cacheFolder, fetch: newer }))).toBe(1)
  await vi.waitFor(async () =>
    expect(count(await loadFilterEngine(urls, { cacheFolder, fetch: offline }))).toBe(2),
  )
})

test.each(['sign-in', 'broken'])('a response that is no filter list is not cached: %s', async name => {
  const cacheFolder = await mkdtemp(path.join(tmpdir(), 'filters-'))
  const urls = ['https://lists.test/ads', `https://lists.test/${name}`]
  await expect(loadFilterEngine(urls, { cacheFolder, fetch: online })).rejects.toThrow('no filter list')
  expect(await readdir(cacheFolder)).toEqual([])
})
