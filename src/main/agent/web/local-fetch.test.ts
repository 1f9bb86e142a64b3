import { once } from 'node:events'
import { createServer, type RequestListener, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { gzipSync } from 'node:zlib'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readHtmlPage } from './html-page'
import { createLocalWebFetch } from './local-fetch'
import { createPageTransport, type PageTransport, requestPage } from './page-transport'

let server: Server
let serverOrigin: string
const answer = vi.fn<RequestListener>()

beforeEach(async () => {
  answer.mockReset()
  server = createServer(answer).listen(0, '127.0.0.1')
  await once(server, 'listening')
  serverOrigin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterEach(() => {
  server.closeAllConnections()
  server.close()
})

/** Sends requests for any public site to the server of this test. */
const pageTransport: PageTransport = (address, request) =>
  requestPage(new URL(address.pathname, serverOrigin), request)

const webFetch = (options = {}) =>
  createLocalWebFetch({
    pageTransport,
    readHtmlPage: async (html, address) => readHtmlPage(html, address),
    ...options,
  })

test('a page becomes Markdown with absolute links, also if it is an error page, compressed, or in an old encoding', async () => {
  const html = Buffer.concat([
    Buffer.from('<html><head><meta charset="gbk"><title>'),
    Buffer.from([0xd6, 0xd0, 0xce, 0xc4]),
    Buffer.from(
      '</title></head><body><h1>Gone</h1><p>See the <a href="../new">new page</a>.</p></body></html>',
    ),
  ])
  answer.mockImplementationOnce((_request, response) => {
    response.writeHead(302, { Location: 'https://other.example/old/page' }).end()
  })
  answer.mockImplementationOnce((_request, response) => {
    response.writeHead(404, { 'Content-Type': 'text/html', 'Content-Encoding': 'gzip' }).end(gzipSync(html))
  })
  await expect(webFetch().fetchPage({ url: 'http://site.example' })).resolves.toEqual({
    status: 404,
    contentType: 'text/markdown',
    title: '中文',
    body: '# Gone\n\nSee the [new page](https://other.example/new).',
    url: 'http://site.example',
    finalUrl: 'https://other.example/old/page',
    source: 'local',
  })
})

test('headers for one site are not sent to the next one after a redirect', async () => {
  answer.mockImplementation(({ url }, response) => {
    const location = { '/1': '/2', '/2': 'http://b.example/3' }[url ?? '']
    response.writeHead(location ? 301 : 200, location ? { Location: location } : {}).end()
  })
  const headers = { Authorization: 'Bearer secret', Cookie: 'a=b', 'user-agent': 'mine', 'X-Mine': 'x' }
  await webFetch().fetchPage({ url: 'http://a.example/1', headers })
  const sent = answer.mock.calls.map(([request]) => request.headers)
  expect(sent.map(headers => [headers.authorization, headers.cookie, headers['x-mine']])).toEqual([
    ['Bearer secret', 'a=b', 'x'],
    ['Bearer secret', 'a=b', 'x'],
    [undefined, undefined, undefined],
  ])
  expect(sent[2]).toMatchObject({ 'user-agent': expect.stringContaining('Chrome/') })
})

test('five redirects are followed, but none to this computer', async () => {
  answer.mockImplementation(({ url }, response) => {
    const left = Number(url?.slice(1))
    response.writeHead(left ? 302 : 200, left ? { Location: `/${left - 1}` } : {}).end('there')
  })
  await expect(webFetch().fetchPage({ url: 'http://site.example/5' })).resolves.toMatchObject({
    body: 'there',
  })
  await expect(webFetch().fetchPage({ url: 'http://site.example/6' })).rejects.toMatchObject({
    code: 'http_error',
    message: 'Too many redirects',
  })

  answer.mockReset()
  answer.mockImplementation((_request, response) => {
    response.writeHead(302, { Location: `${serverOrigin}/secret` }).end()
  })
  await expect(webFetch().fetchPage({ url: 'http://site.example/' })).rejects.toMatchObject({
    code: 'blocked_address',
  })
  expect(answer).toHaveBeenCalledTimes(1)
})

test('a host name that resolves to this computer is refused before connecting', async () => {
  const connected = vi.fn()
  server.on('connection', connected)
  const lookUp = async () => [{ address: '127.0.0.1', family: 4 }]
  const { port } = new URL(serverOrigin)
  await expect(
    webFetch({ pageTransport: createPageTransport(lookUp) }).fetchPage({
      url: `http://rebound.example:${port}`,
    }),
  ).rejects.toMatchObject({
    code: 'blocked_address',
    message: 'Refusing to fetch a non-public network address: rebound.example',
  })
  expect(connected).not.toHaveBeenCalled()
})

test('at most 2 MiB of a page are read, and 20,000 characters returned', async () => {
  const limit = 2 * 1024 * 1024
  const fetchText = (text: string, type = 'text/plain') => {
    answer.mockImplementationOnce((_request, response) => {
      response.writeHead(200, { 'Content-Type': type }).end(text)
    })
    return webFetch().fetchPage({ url: 'http://site.example' })
  }
  await expect(fetchText('x'.padEnd(limit))).resolves.not.toHaveProperty('truncated')
  await expect(fetchText('x'.padEnd(limit + 1))).resolves.toMatchObject({ body: 'x', truncated: true })
  await expect(fetchText('x'.repeat(20_001))).resolves.toMatchObject({
    body: `${'x'.repeat(20_000)}\n\n…（正文过长，已截断）`,
    truncated: true,
  })
  const page = await fetchText(`<html><title>${'x'.repeat(limit / 2)}</title><p>Short</p>`, 'text/html')
  expect(JSON.stringify(page).length).toBeLessThan(1_000)
})

test('pictures and the like are refused', async () => {
  answer.mockImplementation((_request, response) => {
    response.writeHead(200, { 'Content-Type': 'image/png' }).write('x')
  })
  await expect(webFetch().fetchPage({ url: 'http://site.example' })).rejects.toMatchObject({
    code: 'unsupported_content',
    message: 'Unsupported content type: image/png',
  })
})

test('a server that switches to another protocol causes an error', async () => {
  answer.mockImplementation(({ socket }) => {
    socket.write('HTTP/1.1 101 Switching Protocols\r\nConnection: Upgrade\r\nUpgrade: other\r\n\r\n')
  })
  await expect(webFetch().fetchPage({ url: 'http://site.example' })).rejects.toMatchObject({
    code: 'network',
    message: 'No response',
  })
})

test('a timeout or an abort by the caller ends the fetch and its connection', async () => {
  const closed: Promise<unknown>[] = []
  answer.mockImplementation((_request, response) => {
    closed.push(once(response, 'close'))
    response.writeHead(200, { 'Content-Type': 'text/plain' }).write('The beginning')
    if (closed.length === 2) caller.abort(new Error('stopped'))
  })
  const caller = new AbortController()
  await expect(webFetch({ fetchTimeoutMs: 100 }).fetchPage({ url: 'http://site.example' })).rejects.toThrow(
    'timed out after 100ms',
  )
  await expect(webFetch().fetchPage({ url: 'http://site.example', signal: caller.signal })).rejects.toThrow(
    'stopped',
  )
  await Promise.all(closed)
  expect(closed).toHaveLength(2)
})
