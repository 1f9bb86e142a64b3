import { expect, test } from 'vitest'
import { DEALER_SOURCE_IDS } from '../settings/vocabulary'
import { DEALER_SOURCE_REGISTRY, dealerBrowserUrl, dealerPaneUrl } from './sites'

test('special characters in a question do not change the rest of the address', () => {
  const query = '茶 & "C#"/a?b=c'
  for (const id of DEALER_SOURCE_IDS.filter(id => DEALER_SOURCE_REGISTRY[id].urlSubmitsQuery)) {
    for (const address of [dealerPaneUrl(id, query), dealerBrowserUrl(id, query)]) {
      if (!address) continue
      const { hash, pathname, searchParams } = new URL(address)
      const carried = [...searchParams.values(), decodeURIComponent(pathname.split('/').at(-1)!)]
      expect([hash, carried]).toEqual(['', expect.arrayContaining([query])])
    }
  }
})

test.each([
  ['google', 'https://www.google.com/webhp?q=tea', 'https://www.google.com/search?q=tea'],
  ['baidu', 'https://m.baidu.com/s?wd=tea', 'https://www.baidu.com/s?wd=tea'],
  ['douyin', 'https://www.douyin.com/search/tea', 'https://www.douyin.com/search/tea'],
  ['chatgpt', 'https://chatgpt.com/?hints=search&q=tea', null],
  ['kimi', 'https://www.kimi.com/', null],
] as const)('%s is asked at its own address, in a pane and in the browser', (id, pane, browser) =>
  expect([dealerPaneUrl(id, 'tea'), dealerBrowserUrl(id, 'tea')]).toEqual([pane, browser]),
)
