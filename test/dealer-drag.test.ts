import { afterAll, beforeAll, expect, test } from 'vitest'
import { RunningApplication } from '../platform/virtual-desktop/application'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { DealerSites } from './support/dealer-sites'

let sites: DealerSites
let desktop: VirtualDesktop
let application: RunningApplication
let page: Awaited<ReturnType<RunningApplication['page']>>

beforeAll(async () => {
  sites = await DealerSites.start()
  desktop = await VirtualDesktop.start()
  application = await RunningApplication.start(desktop, {
    isDevelopment: true,
    environment: { NUV_DEALER_STAND_INS: JSON.stringify(sites.standIns) },
  })
  page = await application.page()
  await page.evaluate(async () => {
    const { settings } = await nuv.getSnapshot()
    const dealerSources = (['google', 'baidu', 'zhihu'] as const).map((id, order) => ({
      id,
      enabled: true,
      order,
    }))
    const wanted = { dealerOpenMode: 'nuv-window', dealerAdblockEnabled: false, dealerSources } as const
    await nuv.saveSettings({ ...settings, ...wanted }, settings)
  })
  await page.evaluate(() => nuv.testDealerSearch('green tea'))
  const areThere = async () => {
    const { panes } = await dealer()
    return panes.length === 3 && panes.every(({ status, screenBounds }) => status === 'ready' && screenBounds)
  }
  await waitUntil('all sites are there', areThere, { timeout: 90_000 })
})
afterAll(async () => {
  await application?.quit()
  await desktop?.stop()
  sites?.close()
})

const dealer = async () => (await page.evaluate(() => nuv.getSnapshot())).dealer

const order = async () => (await dealer()).panes.map(({ sourceId }) => sourceId)

/** Returns a point by which a site can be dragged: in the header above it, between the buttons. */
async function handleOf(index: number) {
  const { screenBounds } = (await dealer()).panes[index]!
  const { x, y, width } = screenBounds!
  return { x: Math.round(x + width / 2), y: y - 18 }
}

/** Drags a site by its header to the place of another site. */
async function pull(from: number, to: number): Promise<void> {
  const [start, end] = [await handleOf(from), await handleOf(to)]
  const pulled = (await order())[from]
  await desktop.movePointer(start.x, start.y)
  await desktop.run('xdotool', 'mousedown', '1')
  for (let step = 1; step <= 10; step++) {
    await desktop.movePointer(Math.round(start.x + ((end.x - start.x) * step) / 10), end.y)
  }
  await waitUntil('the others have made room', async () => (await order())[to] === pulled)
}

const letGo = () => desktop.run('xdotool', 'mouseup', '1')

const allSettled = () =>
  waitUntil('all sites are back', async () => {
    const { liftedSourceId, panes } = await dealer()
    return !liftedSourceId && panes.every(({ screenBounds }) => screenBounds)
  })

/** Clicks on plain text of the site, which only gives the site the keyboard focus. */
async function clickInto(index: number): Promise<void> {
  const { x, y } = (await dealer()).panes[index]!.screenBounds!
  await desktop.click(x + 30, y + 20)
}

test('a site that is dragged to the end stays there, and all sites are live again', async () => {
  await clickInto(0)
  await pull(0, 2)
  await letGo()
  await allSettled()
  expect(await order()).toEqual(['baidu', 'zhihu', 'google'])
  // Clicks repeatedly, since the first click may come while the sites are just being restored.
  await waitUntil('the site has the focus', async () => {
    await clickInto(1)
    return (await dealer()).activeSourceId === 'zhihu'
  })
})

test('closing a site right after a drop leaves the others live', async () => {
  await pull(0, 2)
  await letGo()
  await page.evaluate(() => nuv.dealerPaneAction({ sourceId: 'google', action: 'close' }))
  await waitUntil('two sites are left', async () => (await order()).length === 2)
  await allSettled()
})

test('a drag is undone when the user switches to another application', async () => {
  const editor = await desktop.openEditor()
  const before = await order()
  await pull(1, 0)
  await editor.focus()
  await allSettled()
  await letGo()
  expect(await order()).toEqual(before)
})
