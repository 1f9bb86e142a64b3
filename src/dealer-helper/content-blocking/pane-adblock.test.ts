import { FiltersEngine } from '@ghostery/adblocker'
import { expect, test, vi } from 'vitest'
import type { WebRequest } from '#desktop/contract'
import { FakeProfile } from '../../main/base/testing/fake-profiles'
import { ADBLOCK_LIST_URLS } from './filter-lists'
import { PaneAdblockManager } from './pane-adblock'

vi.mock('../debug-log', () => ({ dealerDebugLog() {} }))

/** Loads come to their end when the test says so. */
function createManager() {
  const loads: { urls: string[]; finish(filters: string): Promise<void>; fail(): Promise<void> }[] = []
  const settled = () => new Promise<void>(resolve => setImmediate(resolve))
  const manager = new PaneAdblockManager(
    urls =>
      new Promise((resolve, reject) => {
        loads.push({
          urls,
          finish(filters) {
            resolve(FiltersEngine.parse(filters))
            return settled()
          },
          fail() {
            reject(new Error('no network'))
            return settled()
          },
        })
      }),
  )
  return { manager, loads }
}

const script: WebRequest = {
  url: 'https://ads.test/a.js',
  type: 'script',
  documentUrl: 'https://site.test/',
}
const blocks = (profile: FakeProfile, request = script) =>
  profile.filter?.decide(request)?.outcome === 'blocked'

test('what the chosen lists name is blocked in the sites that are open, and in those that open later', async () => {
  const { manager, loads } = createManager()
  const [first, second] = [new FakeProfile('first'), new FakeProfile('second')]
  manager.attach(first)
  expect(loads).toHaveLength(0)
  manager.applyConfig({ enabled: true, lists: ['easyprivacy', 'easylist'] })
  expect(loads[0]!.urls).toEqual([ADBLOCK_LIST_URLS.easyprivacy, ADBLOCK_LIST_URLS.easylist])
  await loads[0]!.finish('||ads.test^')
  manager.attach(second)
  manager.applyConfig({ enabled: true, lists: ['easylist', 'easyprivacy'] })
  expect([blocks(first), blocks(second)]).toEqual([true, true])
  // Where the user goes is their own choice.
  expect(blocks(first, { ...script, type: 'document' })).toBe(false)
  expect(loads).toHaveLength(1)
})

test('switched off and on again, the same filters are there at once', async () => {
  const { manager, loads } = createManager()
  const profile = new FakeProfile('site')
  manager.attach(profile)
  manager.applyConfig({ enabled: true, lists: ['easylist'] })
  await loads[0]!.finish('||ads.test^')
  manager.applyConfig({ enabled: false, lists: ['easylist'] })
  expect([profile.filter, profile.frameScripts]).toEqual([null, []])
  manager.applyConfig({ enabled: true, lists: ['easylist'] })
  expect(blocks(profile)).toBe(true)
  expect(loads).toHaveLength(1)
})

test('lists that the user has given up meanwhile block nothing', async () => {
  const { manager, loads } = createManager()
  const profile = new FakeProfile('site')
  manager.attach(profile)
  manager.applyConfig({ enabled: true, lists: ['easylist'] })
  manager.applyConfig({ enabled: true, lists: ['easyprivacy'] })
  await loads[1]!.finish('||trackers.test^')
  await loads[0]!.finish('||ads.test^')
  expect(blocks(profile)).toBe(false)
  expect(blocks(profile, { ...script, url: 'https://trackers.test/a.js' })).toBe(true)
})

test('a search that replaces another one keeps its sites clean when the old ones close', async () => {
  const { manager, loads } = createManager()
  const profile = new FakeProfile('site')
  manager.applyConfig({ enabled: true, lists: ['easylist'] })
  manager.attach(profile)
  await loads[0]!.finish('||ads.test^')
  manager.attach(profile)
  manager.detach(profile)
  expect(blocks(profile)).toBe(true)
  manager.detach(profile)
  expect(profile.filter).toBeNull()
})

test('without a network sites open as they are, and the next one tries again', async () => {
  const { manager, loads } = createManager()
  const profile = new FakeProfile('site')
  manager.applyConfig({ enabled: true, lists: ['easylist'] })
  manager.attach(profile)
  await loads[0]!.fail()
  expect(profile.filter).toBeNull()
  manager.attach(new FakeProfile('next'))
  await loads[1]!.finish('||ads.test^')
  expect(blocks(profile)).toBe(true)
})
