import { FiltersEngine } from '@ghostery/adblocker'
import { expect, test, vi } from 'vitest'
import type { WebRequest } from '#desktop/contract'
import { FakeProfile } from '../../main/base/testing/fake-profiles'
import { ADBLOCK_LIST_URLS } from './filter-lists'
import { PaneAdblockManager } from './pane-adblock'

vi.mock('../debug-log', () => ({ dealerDebugLog() {} }))

/** Creates a manager whose filter lists load until the test calls `finish` or `fail`. */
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

test('the chosen lists block requests in open sites and in sites that open later', async () => {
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
  // The page that the user opens is never blocked.
  expect(blocks(first, { ...script, type: 'document' })).toBe(false)
  expect(loads).toHaveLength(1)
})

test('blocking that is switched off and on again uses the loaded filters at once', async () => {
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

test('lists that the user deselects while they load block nothing', async () => {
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

test('blocking goes on in a site that is open twice when one of its panes closes', async () => {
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

test('without a network sites open unfiltered, and the next site that opens starts another download', async () => {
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
