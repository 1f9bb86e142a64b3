/*
 * Drives `SpeechModels` through whole downloads from a `ModelHost` into a temporary data folder.
 * Tests replace `host.answer` to decide how the server behaves, call `fetch` or `stop`, then poll
 * `stateOf` until the expected state appears. The host is shared by the whole file, while the data
 * folder and the list of started instances are renewed for each test. Several instances in one
 * test share that folder, which is how a restart of the back end is imitated.
 */
import { chmodSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import type { RequestListener } from 'node:http'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { waitUntil } from '../../../virtual-desktop/wait-until'
import { ModelHost } from '../../testing/model-host'
import { startTunnelProxy } from '../../testing/tunnel-proxy'
import { fetchArchive } from './fetch-archive'
import { SpeechModels } from './speech-models'

let host: ModelHost
let dataFolder: string
let started: SpeechModels[]

beforeAll(async () => {
  host = await ModelHost.start()
})
beforeEach(() => {
  // Tests replace the answer, so without this reset one test's failure would carry over into the
  // next.
  host.answer = host.handOut
  dataFolder = mkdtempSync(path.join(tmpdir(), 'speech-models-'))
  started = []
})
afterEach(async () => {
  // Close before deleting, since a running download could still write to the folder. Some tests
  // have closed their instances already, so `close` must bear a second call.
  await Promise.all(started.map(models => models.close()))
  rmSync(dataFolder, { recursive: true })
})
afterAll(() => host.close())

/**
 * Starts an instance as a back end would, including `resume`, so a second call in the same test
 * picks up whatever the first one left in the data folder.
 */
function startModels(published = host.published, address = host.address): SpeechModels {
  const models = new SpeechModels({ dataFolder, locale: 'zh-CN', published: [published], address })
  models.resume()
  started.push(models)
  return models
}
const reaches = (models: SpeechModels, state: string) =>
  waitUntil(`it is ${state}`, () => models.stateOf('zh').state === state)
/**
 * Compares for equality, so the server must pause at exactly this count; polling could miss a
 * number that is only passed through. States such as `missing` have no `receivedBytes`, hence the
 * `in` check.
 */
const hasReceived = (models: SpeechModels, bytes: number) =>
  waitUntil(`${bytes} bytes are there`, () => {
    const model = models.stateOf('zh')
    return 'receivedBytes' in model && model.receivedBytes === bytes
  })

test('a downloaded model has its files and its licence, but no links, and leaves no temporary files', async () => {
  const models = startModels()
  expect(models.stateOf('zh')).toEqual({ state: 'missing', totalBytes: host.archive.length })
  expect(models.stateOf('th')).toEqual({ state: 'unknown-language' })
  models.fetch('zh')
  await reaches(models, 'ready')
  expect(models.states).toMatchObject({
    systemLanguage: 'zh',
    languages: { en: { state: 'ready', hasLicence: false }, zh: { state: 'ready', hasLicence: true } },
  })
  const files = ['LICENSE', 'decoder_model_merged.ort', 'encoder_model.ort', 'tokens.txt']
  expect(readdirSync(models.folderOf('zh')!).sort()).toEqual(files.sort())
  // The state is `ready` as soon as the model's folder is in place, which can be before the
  // download has cleaned up. Closing waits for the rest.
  await models.close()
  expect(readdirSync(path.join(dataFolder, 'fetched'))).toEqual([])
})

test('a download continues where it was after a broken connection, a stop, and a restart of the back end', async () => {
  const ranges: (string | undefined)[] = []
  const models = startModels()
  host.answer = (request, response) => {
    ranges.push(request.headers.range)
    // Make the first retry of the download fail, too: after a sleep, the network needs a moment.
    if (ranges.length === 2) return response.destroy()
    if (ranges.length > 2) return host.handOut(request, response)
    // The first request announces the full length but breaks off after 100 bytes, so both later
    // requests have to ask for the rest from byte 100.
    response.writeHead(200, { 'content-length': host.archive.length })
    response.write(host.archive.subarray(0, 100), () => response.destroy())
  }
  models.fetch('zh')
  await reaches(models, 'ready')
  expect(ranges).toEqual([undefined, 'bytes=100-', 'bytes=100-'])
  // `ready` is read from the disk and may come before the download ends. Deleting the folder any
  // earlier could collide with it; without deleting it, the next `fetch` would do nothing.
  await waitUntil('it is over', () => !models.isFetching)
  rmSync(path.join(dataFolder, 'zh'), { recursive: true })

  host.answer = host.handOutUpTo(200)
  models.fetch('zh')
  await hasReceived(models, 200)
  models.stop('zh')
  await models.close()
  const stopped = { state: 'stopped', receivedBytes: 200, totalBytes: host.archive.length }
  expect(models.stateOf('zh')).toEqual(stopped)

  // Stopping right after starting must keep the 200 bytes and remain in force for the next
  // instance, whose `resume` leaves stopped downloads alone.
  models.fetch('zh')
  models.stop('zh')
  await models.close()
  const next = startModels()
  expect([next.stateOf('zh'), next.isFetching]).toEqual([stopped, false])
  // Bytes 200 to 300 inclusive are 101 bytes, which makes 301 in total. The response is never
  // ended, so the download is still running when `close` interrupts it.
  host.answer = (_, response) =>
    response.writeHead(206, { 'content-range': 'bytes 200-300/*' }).write(host.archive.subarray(200, 301))
  next.fetch('zh')
  await hasReceived(next, 301)
  await next.close()

  // Nobody calls `fetch` here: closing isn't stopping, so `resume` alone has to complete the
  // download.
  host.answer = host.handOut
  await reaches(startModels(), 'ready')
})

test('a download that was requested again while it was failing is tried once more', async () => {
  const models = startModels()
  // Holds the first request open and hands the test a function that breaks it, so the second
  // `fetch` surely arrives while the first attempt is still under way.
  const asked = new Promise<() => void>(resolve => {
    host.answer = (_, response) => resolve(() => response.destroy())
  })
  models.fetch('zh')
  const fail = await asked
  host.answer = host.handOut
  models.fetch('zh')
  fail()
  await reaches(models, 'ready')
})

/**
 * The host comes first and the port later, because the proxy's port is known only once the test
 * runs.
 */
const gnomeSettings = (host: string) => (port: number) =>
  `#!/bin/sh
echo "org.gnome.system.proxy mode 'manual'"
echo "org.gnome.system.proxy.http host '${host}'"
echo "org.gnome.system.proxy.http port ${port}"
echo "org.gnome.system.proxy.https host ''"`
const kdeSettings = (host: string) => (port: number) =>
  `[Proxy Settings]\nProxyType=1\nhttpProxy=${host} ${port}\n`

test.each([
  ['GNOME', 'gsettings', gnomeSettings('127.0.0.1')],
  ['GNOME', 'gsettings', gnomeSettings('http://127.0.0.1/')],
  ['KDE', 'kioslaverc', kdeSettings('http://127.0.0.1')],
  ['KDE', 'kioslaverc', kdeSettings('127.0.0.1')],
])('a model is downloaded through the proxy in the network settings of %s', async (...row) => {
  const [desktop, file, content] = row
  const proxy = await startTunnelProxy(Number(new URL(host.address).port))
  writeFileSync(path.join(dataFolder, file), content(proxy.port))
  chmodSync(path.join(dataFolder, file), 0o700)
  for (const name of ['http_proxy', 'https_proxy', 'HTTP_PROXY', 'HTTPS_PROXY']) vi.stubEnv(name, '')
  vi.stubEnv('XDG_CURRENT_DESKTOP', desktop)
  vi.stubEnv('XDG_CONFIG_HOME', dataFolder)
  // The data folder comes first, so the script is found before a real `gsettings`.
  vi.stubEnv('PATH', `${dataFolder}:${process.env.PATH}`)
  // Names under `.example` are reserved and don't resolve, so the download can succeed only
  // through the proxy.
  const models = startModels(host.published, 'http://models.example/')
  models.fetch('zh')
  await reaches(models, 'ready')
  expect(proxy.requested).toContain('models.example:80')
  proxy.close()
  vi.unstubAllEnvs()
})

test('a download that is aborted before it starts sends no request', async () => {
  host.answer = () => expect.unreachable()
  const { address: url, published: expected } = host
  const file = path.join(dataFolder, 'archive')
  const fetched = fetchArchive({ url, file, expected, signal: AbortSignal.abort(), onProgress() {} })
  await expect(fetched).rejects.toThrow()
})

test('a download starts again from the beginning when the server can’t continue it', async () => {
  const models = startModels()
  host.answer = host.handOutUpTo(200)
  models.fetch('zh')
  await hasReceived(models, 200)
  models.stop('zh')
  // Ignores the requested range and sends the whole archive with status 200. Appending that to the
  // 200 bytes already there would give a damaged file.
  host.answer = (_, response) => response.end(host.archive)
  models.fetch('zh')
  await reaches(models, 'ready')
})

// The table is built before `beforeAll` has run, so `host` may be used only inside the listeners.
// Zero received bytes mean that nothing of the bad answer is kept. The answer that is one byte too
// long never ends, so the excess must be noticed while receiving.
test.each<[string, RequestListener, object]>([
  ['refused', (_, response) => response.writeHead(404).end('Not found'), { receivedBytes: 0 }],
  ['refused', (_, response) => response.end('Welcome to our hotel'), { receivedBytes: 0 }],
  ['damaged', (_, response) => response.end(Buffer.alloc(host.archive.length)), { receivedBytes: 0 }],
  ['damaged', (_, response) => response.write(Buffer.alloc(host.archive.length + 1)), {}],
  ['no-network', (_, response) => response.destroy(), { receivedBytes: 0 }],
])('a failed download is reported as %s and can be started again', async (reason, failure, details) => {
  const models = startModels()
  host.answer = failure
  models.fetch('zh')
  await reaches(models, 'failed')
  expect(models.stateOf('zh')).toMatchObject({ reason, ...details })
  expect(models.folderOf('zh')).toBeNull()
  models.stop('zh')
  expect(models.stateOf('zh').state).toBe('stopped')
  host.answer = host.handOut
  models.fetch('zh')
  await reaches(models, 'ready')
})

test('a download that doesn’t fit on the disk fails before it starts and reports how much room it needs', async () => {
  const huge = { ...host.published, bytes: 1e18 }
  const models = startModels(huge)
  models.fetch('zh')
  await reaches(models, 'failed')
  // The room needed is 2.5 times the archive's size: 1e18 bytes give 2.5e18.
  expect(models.stateOf('zh')).toMatchObject({ reason: 'disk-full', neededBytes: 2.5e18 })
})
