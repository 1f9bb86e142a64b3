/*
 * Drives the overlay in a page by named calls: `showState` hands it a state, `read` returns the
 * texts on screen, and `takeReloaded` returns the requests made by the button. The single test
 * shares one page, opened beforehand and closed at the end.
 */
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DealerOverlayState } from '#shared/dealer/overlay'
import { SourcePage } from '../../../../test/support/source-page'

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../../test/pages/dealer-overlay.tsx'))
})
// `page` is still unset if opening it failed, hence the `?.`.
afterAll(() => page?.close())

const NOTHING: DealerOverlayState = { tooltip: null, dragChrome: null, notice: null, paneNotices: [] }
const read = () => page.call('read')

function failed(sourceId: 'google' | 'baidu', y: number): DealerOverlayState['paneNotices'][number] {
  const action = { id: 'reload', label: '重试' }
  return { sourceId, message: '页面加载失败', tone: 'error', action, x: 0, y, width: 240, height: 72 }
}

test('the button of a failed site reloads that site, and a new state replaces everything that is shown', async () => {
  await page.call('showState', {
    ...NOTHING,
    tooltip: { content: 'Reload', shortcut: ['Ctrl', 'R'], x: 0, y: 0 },
    notice: { content: 'Copied', x: 0, y: 40 },
    paneNotices: [failed('google', 100), failed('baidu', 200)],
  })
  // Polls, since rendering may finish after the call. Texts are joined without spaces: "Reload",
  // "Ctrl" and "R" give "ReloadCtrlR".
  await expect.poll(read).toEqual(['ReloadCtrlR', 'Copied', '页面加载失败重试', '页面加载失败重试'])
  await page.click('.pane-notice:last-child button')
  expect(await page.call('takeReloaded')).toEqual([{ sourceId: 'baidu', action: 'reload' }])
  await page.call('showState', NOTHING)
  await expect.poll(read).toEqual([])
})
