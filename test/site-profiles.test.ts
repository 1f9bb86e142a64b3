import { spawnSync } from 'node:child_process'
import { mkdtemp, writeFile } from 'node:fs/promises'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { AppWindow, View, WebPage, WebRequest } from '../platform/desktop/contract'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { TestShell } from './support/test-shell'

let screen: VirtualDesktop
let shell: TestShell
let stage: AppWindow
let server: Server
let userData: string
/** Two addresses of the same server, which browsers treat as two sites. */
let site = ''
let otherSite = ''
const asked: string[] = []

const PAGES: Record<string, () => string> = {
  '/framed': () => `<title>framed</title><iframe src="${otherSite}/frame"></iframe>`,
  '/frame': () =>
    `<script src="/advert.js"></script><script src="/old.js"></script><iframe src="${site}/inner">`,
  '/advert': () => `<script>
    open('/won')
    open('/won', '', 'width=300')
    document.write('<a target="_blank" href="/won"></a>')
    document.links[0].click()
    fetch('/tried')
  </script>`,
  '/with-advert': () => `<script>close()</script><iframe src="${otherSite}/advert"></iframe>`,
  '/with-closing': () =>
    `<iframe src="${otherSite}/closing" style="position: fixed; inset: 0; width: 100%; height: 100%"></iframe>`,
  '/closing': () => `<body onclick="top.close()">Buy now`,
  '/files': () => `<body onclick="location.href = '/report'">Report`,
  '/many-files': () => `<script>setInterval(() => (location.href = '/report'), 100)</script>`,
  '/provider': () => '<title>Provider</title>',
  '/account': () => `<body onclick="open('/provider', '', 'width=300')">Sign in`,
  '/with-account': () =>
    `<iframe src="${otherSite}/account" style="position: fixed; inset: 0; width: 100%; height: 100%"></iframe>`,
  '/search?q=marmalade.css': () => `<title>marmalade</title><script src="/same.js"></script>
    <link rel="icon" href="/favicon.gif">`,
  '/favicon.gif': () => 'GIF89a\x01\0\x01\0\0\0\0,\0\0\0\0\x01\0\x01\0\0\x02\x02D\x01\0;',
  '/guarded': () => `<script>fetch('/inline')</script><script src="/guarded.js"></script>`,
}

beforeAll(async () => {
  server = createServer(({ url = '', headers }, response) => {
    asked.push(headers.cookie ? `${url} with ${headers.cookie}` : url)
    response.setHeader('Content-Type', url.endsWith('.js') ? 'text/javascript' : 'text/html')
    if (url === '/same.js') response.setHeader('Cache-Control', 'max-age=1000')
    if (url === '/report') response.setHeader('Content-Disposition', 'attachment')
    if (url === '/sign-in') response.setHeader('Set-Cookie', 'user=ada; Max-Age=1000')
    response.end(PAGES[url]?.())
  }).listen(0, '127.0.0.1')
  await new Promise(resolve => server.once('listening', resolve))
  const { port } = server.address() as AddressInfo
  site = `http://127.0.0.1:${port}`
  otherSite = `http://localhost:${port}`
  userData = await mkdtemp(path.join(tmpdir(), 'site-profiles-'))
  vi.stubEnv('HOME', userData)
  screen = await VirtualDesktop.start()
  await start()
})
afterAll(async () => {
  await shell?.stop()
  await screen?.stop()
  server.close()
  vi.unstubAllEnvs()
})

async function start(): Promise<void> {
  shell = await TestShell.start({ display: screen.environment.DISPLAY, userData })
  stage = await shell.open({ frame: false, transparent: true, width: 420, height: 320 })
}

interface Visit {
  page: WebPage
  view: View
  /** Paths that the page has requested from the test's server, with the cookies that it sent. */
  requests: string[]
  close(): void
}

/** Loads a page of the test site into a part of the window. */
async function visit(address: string, name?: string): Promise<Visit> {
  const before = asked.length
  const profile = name ? shell.desktop.profiles.open(name) : undefined
  const view = stage.addView({ bounds: { x: 10, y: 10, width: 400, height: 300 }, page: { profile } })
  await view.page.loadUrl(site + address)
  const requests = asked.slice(before).filter(request => !request.startsWith('/favicon'))
  return { page: view.page, view, requests, close: () => view.close() }
}

test('a sign-in to a site counts only in its profile, and lasts after a restart', async () => {
  await visit('/sign-in', 'one')
  await shell.stop()
  await start()
  expect((await visit('/')).requests).toEqual(['/'])
  expect((await visit('/', 'two')).requests).toEqual(['/'])
  const { page, requests, close } = await visit('/', 'one')
  expect(requests).toEqual(['/ with user=ada'])

  const profile = shell.desktop.profiles.open('one')
  await profile.clear()
  await page.loadUrl(`${site}/cleared`)
  expect(asked).toContain('/cleared')
  await page.loadUrl(`${site}/sign-in`)
  close()
  await profile.clear()
  const next = await visit('/', 'one')
  expect(next.requests).toEqual(['/'])
  // The history of the page doesn't lead back to an empty page.
  await expect.poll(() => next.page.run('history.length')).toBe(1)
})

test('after the browser has exited, a profile has no question any more, but still the scripts of the site', async () => {
  const question = '/search?q=marmalade.css'
  expect((await visit(question, 'one')).requests).toEqual([question, '/same.js'])
  await expect.poll(() => asked).toContain('/favicon.gif')
  await shell.stop()
  const readable = spawnSync('grep', ['-rla', 'marmalade', userData])
  // The browser encrypts its lists of open pages, but with a key that everybody knows.
  const encrypted = spawnSync('find', [userData, '-name', 'Sessions*'])
  expect(`${readable.stdout}${encrypted.stdout}`).toBe('')
  await start()
  expect((await visit(question, 'one')).requests).toEqual([question])
})

test('after links to other sites, the user can always go back', async () => {
  const { page } = await visit('/', 'one')
  const ways: boolean[] = []
  page.onNavigated(() => ways.push(page.canGoBack()))
  for (const next of [otherSite, site, otherSite, site]) await page.loadUrl(`${next}/next`)
  expect(ways).toEqual([true, true, true, true])
})

test('a form that asks for a new window loads its result in the same page', async () => {
  const { page } = await visit('/')
  await page.run(`
    document.body.innerHTML = '<form action="/found" method="post" target="_blank"><button>Search</button></form>'
    document.querySelector('button').click()`)
  await expect.poll(() => page.url()).toBe(`${site}/found`)
})

/** Clicks into the site until the click has had its effect, since a frame may take a while to load. */
async function clickUntil(view: View, isDone: () => boolean): Promise<void> {
  stage.show()
  const { x, y } = await waitUntil('the site is shown', () => view.screenBounds())
  await waitUntil('the site has taken the click', async () => {
    await screen.click(x + 200, y + 150)
    return waitUntil('the click has its effect', isDone, { timeout: 4_000 })
  })
}

test('a site can neither open nor close a window by itself', async () => {
  const { page } = await visit('/', 'one')
  const wishes: string[] = []
  page.onWindowWanted(url => wishes.push(url))
  page.onPopUp(() => wishes.push('a pop-up'))
  await page.loadUrl(`${site}/with-advert`)
  await expect.poll(() => asked).toContain('/tried')
  await page.drawn()
  expect([wishes, page.isDestroyed()]).toEqual([[], false])
  // A script that the application runs in a page doesn't count as a click, which lets a page open windows.
  expect(await page.run('navigator.userActivation.hasBeenActive')).toBe(false)
})

test('the application learns that a clicked advert has closed its page', async () => {
  const { view } = await visit('/with-closing', 'one')
  let isClosed = false
  view.page.onClosed(() => (isClosed = true))
  await clickUntil(view, () => isClosed)
})

test('a sign-in window, even from a frame of another site, stays above its page and closes with it', async () => {
  const { view } = await visit('/with-account', 'one')
  const popUps: AppWindow[] = []
  view.page.onPopUp(window => popUps.push(window))
  await clickUntil(view, () => popUps.length > 0)
  const popUp = popUps[0]!
  await waitUntil('the sign-in window has the focus', async () =>
    (await screen.focusedWindow()).title.endsWith(' – Provider'),
  )
  expect(popUp.page.url()).toBe(`${otherSite}/provider`)
  view.close()
  expect(popUp.isDestroyed()).toBe(true)
})

test('each download that the user starts is reported with its path, and a site that starts many by itself is stopped', async () => {
  // Chromium handles downloads differently in the profile that was opened last. So a second profile is opened
  // after the one in which this test downloads files.
  const { view } = await visit('/files', 'one')
  const later = await visit('/', 'two')
  later.close()
  const files: string[] = []
  view.page.onDownloaded(file => files.push(path.relative(userData, file)))
  for (const count of [1, 2]) await clickUntil(view, () => files.length >= count)
  expect(files.slice(0, 2)).toEqual(['Downloads/report.html', 'Downloads/report (1).html'])

  await view.page.loadUrl(`${site}/many-files`)
  await waitUntil(
    'the site has tried ten more downloads',
    () => asked.filter(url => url === '/report').length > files.length + 10,
  )
  const count = files.length
  expect(count).toBeLessThan(6)
  await view.page.loadUrl(`${site}/files`)
  await clickUntil(view, () => files.length > count)
})

test('a site gets no permissions, and the user isn’t asked for any', async () => {
  const { page } = await visit('/', 'one')
  const states = await page.run(`Promise.all(
    ['camera', 'microphone', 'notifications', 'geolocation', 'clipboard-read'].map(
      async name => (await navigator.permissions.query({ name })).state,
    ),
  )`)
  expect(states).toEqual(Array(5).fill('denied'))
  expect(await page.run(`navigator.mediaDevices.getDisplayMedia().catch(({ name }) => name)`)).toBe(
    'NotAllowedError',
  )
})

test('requests are filtered in all frames, including those of other sites', async () => {
  const profile = shell.desktop.profiles.open('filtered')
  const { page } = await visit('/', 'filtered')
  const wanted: WebRequest[] = []
  profile.filterRequests({
    decide(request) {
      wanted.push(request)
      if (request.url.endsWith('/advert.js')) return { outcome: 'blocked' }
      return request.url.endsWith('/old.js') ? { outcome: 'redirected', url: `${otherSite}/new.js` } : null
    },
    contentSecurityPolicy: ({ url }) => (url.endsWith('/guarded') ? `script-src 'self'` : null),
  })
  asked.length = 0
  await page.loadUrl(`${site}/framed`)
  expect(asked).toEqual(expect.arrayContaining(['/framed', '/frame', '/new.js', '/inner']))
  expect(wanted).toEqual(
    expect.arrayContaining([
      { url: `${site}/framed`, type: 'document', documentUrl: `${site}/` },
      { url: `${otherSite}/frame`, type: 'frame', documentUrl: `${site}/framed` },
      { url: `${otherSite}/advert.js`, type: 'script', documentUrl: `${otherSite}/frame` },
      { url: `${site}/inner`, type: 'frame', documentUrl: `${otherSite}/frame` },
    ]),
  )
  await page.loadUrl(`${site}/guarded`)
  expect(asked).toContain('/guarded.js')
  expect(asked).not.toContain('/inline')

  expect(asked).not.toContain('/advert.js')
  profile.filterRequests(null)
  await page.loadUrl(`${site}/framed`)
  expect(asked).toContain('/advert.js')
})

test('a frame script runs in all frames, also in those already loaded, and can ask the application', async () => {
  await writeFile(
    path.join(shell.folder, 'bridge/marker.js'),
    `askShell({ title: document.title, isEarly: !document.body }).then(answer => { document.title = answer })`,
  )
  const questions: unknown[] = []
  const { page } = await visit('/framed', 'scripted')
  const remove = shell.desktop.profiles.open('scripted').addFrameScript({
    bridge: 'marker',
    answer(message, frame) {
      questions.push([message, frame])
      return 'answered'
    },
  })
  const open = { title: 'framed', isEarly: false }
  const begun = { title: '', isEarly: true }
  await expect.poll(() => questions).toHaveLength(3)
  expect(questions).toContainEqual([open, { url: `${site}/framed`, isMainFrame: true }])
  await page.loadUrl(`${site}/framed`)
  await expect.poll(() => questions).toHaveLength(6)
  expect(questions.slice(3)).toEqual(
    expect.arrayContaining([
      [begun, { url: `${site}/framed`, isMainFrame: true }],
      [begun, { url: `${otherSite}/frame`, isMainFrame: false }],
      [begun, { url: `${site}/inner`, isMainFrame: false }],
    ]),
  )
  remove()
  await page.loadUrl(`${site}/framed`)
  expect(questions).toHaveLength(6)
})
