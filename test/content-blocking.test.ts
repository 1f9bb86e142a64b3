import { copyFile } from 'node:fs/promises'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { AppWindow, WebPage } from '../platform/desktop/contract'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { loadFilterEngine } from '../src/dealer-helper/content-blocking/filter-engine'
import { PaneAdblockManager } from '../src/dealer-helper/content-blocking/pane-adblock'
import { installDesktop } from '../src/main/base/desktop'
import { TestShell } from './support/test-shell'

const LIST = `[Adblock Plus 2.0]
/advert.js
##.promotion
##.late-promotion`

let screen: VirtualDesktop
let shell: TestShell
let window: AppWindow
let server: Server
/** Two addresses of the same server, which browsers treat as two sites. */
let site = ''
let otherSite = ''
const asked: string[] = []

beforeAll(async () => {
  server = createServer(({ url = '' }, response) => {
    asked.push(url)
    response.setHeader('Content-Type', url.endsWith('.js') ? 'text/javascript' : 'text/html')
    if (url === '/lists') response.end(LIST)
    if (url === '/worker.js') response.end('onfetch = event => event.respondWith(fetch(event.request))')
    if (url === '/framed') response.end(`<iframe src="${otherSite}/page">`)
    if (url === '/page') {
      response.end(`<script src="/advert.js"></script><script src="/useful.js"></script>
        <p class="promotion">Buy</p><p class="answer">Answer</p>`)
    }
    response.end()
  }).listen(0, '127.0.0.1')
  await new Promise(resolve => server.once('listening', resolve))
  const { port } = server.address() as AddressInfo
  site = `http://127.0.0.1:${port}`
  otherSite = `http://localhost:${port}`
  screen = await VirtualDesktop.start()
  shell = await TestShell.start({ display: screen.environment.DISPLAY })
  installDesktop(shell.desktop)
  const script = 'bridge/element-hiding.js'
  await copyFile(path.join('dist', script), path.join(shell.folder, script))
  window = await shell.open({ frame: false, transparent: true, width: 420, height: 320 })
})
afterAll(async () => {
  await shell?.stop()
  await screen?.stop()
  server.close()
})

/** Class names of the paragraphs that are visible on a page. */
const seenIn = (page: WebPage) =>
  page.run(
    `[...document.querySelectorAll('p')].filter(part => part.checkVisibility()).map(part => part.className)`,
  )

test('the ad blocker works on sites with a service worker and in frames of other sites, and can be switched off', async () => {
  const cacheFolder = path.join(shell.folder, 'filters')
  const manager = new PaneAdblockManager(() =>
    loadFilterEngine(['https://lists.test/lists'], { cacheFolder, fetch: () => fetch(`${site}/lists`) }),
  )
  const profile = shell.desktop.profiles.open('site')
  const { page } = window.addView({ bounds: { x: 10, y: 10, width: 400, height: 300 }, page: { profile } })
  manager.attach(profile)
  await page.loadUrl(`${site}/page`)
  expect(await seenIn(page)).toEqual(['promotion', 'answer'])
  await page.run(`navigator.serviceWorker.register('/worker.js').then(() => navigator.serviceWorker.ready)`)

  manager.applyConfig({ enabled: true, lists: ['easylist'] })
  // Advertising that is already on the page is hidden, too.
  await expect.poll(() => seenIn(page)).toEqual(['answer'])
  await page.run(`document.body.insertAdjacentHTML('beforeend', '<p class="late-promotion">Buy now')`)
  await expect.poll(() => seenIn(page)).toEqual(['answer'])
  for (const address of ['/page', '/framed']) {
    asked.length = 0
    await page.loadUrl(site + address)
    await expect.poll(() => asked).toContain('/useful.js')
    expect(asked).not.toContain('/advert.js')
  }

  manager.applyConfig({ enabled: false, lists: ['easylist'] })
  await page.loadUrl(`${site}/page`)
  expect(asked).toContain('/advert.js')
  expect(await seenIn(page)).toEqual(['promotion', 'answer'])
})
