import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { createServer, type RequestListener, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test } from 'vitest'
import type { PublishedModel } from '#shared/speech-models/published'
import { waitUntil } from '../../../virtual-desktop/wait-until'
import { SpeechModels } from './speech-models'

const home = mkdtempSync(path.join(tmpdir(), 'speech-models-'))
const archive = packModel('tiny')
const published: PublishedModel = {
  name: 'tiny',
  languages: ['zh'],
  bytes: archive.length,
  sha256: createHash('sha256').update(archive).digest('hex'),
}

let answer: RequestListener
let server: Server
let dataFolder: string
let started: SpeechModels[]

beforeEach(async () => {
  dataFolder = mkdtempSync(path.join(home, 'data-'))
  started = []
  answer = handOut
  server = createServer((request, response) => answer(request, response))
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
})
afterEach(async () => {
  await Promise.all(started.map(models => models.close()))
  server.closeAllConnections()
  server.close()
})
afterAll(() => rmSync(home, { recursive: true }))

/** Files of which only the names count, a sound to try them with, and a link that leads out of the folder. */
function packModel(name: string): Buffer {
  const folder = path.join(home, name)
  mkdirSync(path.join(folder, 'test_wavs'), { recursive: true })
  for (const file of ['encoder_model.ort', 'decoder_model_merged.ort', 'tokens.txt', 'test_wavs/0.wav']) {
    writeFileSync(path.join(folder, file), Buffer.from(file.repeat(10_000)))
  }
  writeFileSync(path.join(folder, 'LICENSE'), 'Be kind.')
  symlinkSync('/etc/passwd', path.join(folder, 'link'))
  execFileSync('tar', ['cjf', `${folder}.tar.bz2`, '-C', home, name])
  return readFileSync(`${folder}.tar.bz2`)
}

const handOut: RequestListener = ({ headers: { range } }, response) => {
  const start = Number(/^bytes=(\d+)-$/.exec(range ?? '')?.[1] ?? 0)
  const headers = { 'content-length': archive.length - start }
  if (!start) response.writeHead(200, headers)
  else response.writeHead(206, { ...headers, 'content-range': `bytes ${start}-${archive.length - 1}/*` })
  response.end(archive.subarray(start))
}
/** Sends so much of the rest and then nothing more. */
const hang =
  (bytes: number): RequestListener =>
  (_, response) => {
    response.writeHead(200, { 'content-length': archive.length }).write(archive.subarray(0, bytes))
  }

function startModels(models: PublishedModel[] = [published]): SpeechModels {
  const { port } = server.address() as AddressInfo
  const address = `http://127.0.0.1:${port}/`
  const begun = new SpeechModels({ dataFolder, locale: 'zh-CN', published: models, address })
  begun.resume()
  started.push(begun)
  return begun
}
const reaches = (models: SpeechModels, state: string) =>
  waitUntil(`it is ${state}`, () => models.stateOf('zh').state === state)
const hasReceived = (models: SpeechModels, bytes: number) =>
  waitUntil(`${bytes} bytes are there`, () => {
    const model = models.stateOf('zh')
    return 'receivedBytes' in model && model.receivedBytes === bytes
  })

test('a model comes as a whole: its files and its licence, no links, nothing left behind', async () => {
  const models = startModels()
  expect(models.stateOf('zh')).toEqual({ state: 'missing', totalBytes: archive.length })
  expect(models.stateOf('th')).toEqual({ state: 'unknown-language' })
  models.fetch('zh')
  await reaches(models, 'ready')
  expect(models.states).toMatchObject({
    systemLanguage: 'zh',
    languages: { en: { state: 'ready', hasLicence: false }, zh: { state: 'ready', hasLicence: true } },
  })
  const files = ['LICENSE', 'decoder_model_merged.ort', 'encoder_model.ort', 'tokens.txt']
  expect(readdirSync(models.folderOf('zh')!).sort()).toEqual(files.sort())
  await models.close()
  expect(readdirSync(path.join(dataFolder, 'fetched'))).toEqual([])
})

test('what has come is not fetched again: after a broken line, a stop, and an end of the program', async () => {
  const ranges: (string | undefined)[] = []
  const models = startModels()
  answer = (request, response) => {
    ranges.push(request.headers.range)
    if (ranges.length > 1) return handOut(request, response)
    response.writeHead(200, { 'content-length': archive.length })
    response.write(archive.subarray(0, 100), () => response.destroy())
  }
  models.fetch('zh')
  await reaches(models, 'ready')
  expect(ranges).toEqual([undefined, 'bytes=100-'])
  await waitUntil('it is over', () => !models.isFetching)
  rmSync(path.join(dataFolder, 'zh'), { recursive: true })

  answer = hang(200)
  models.fetch('zh')
  await hasReceived(models, 200)
  models.stop('zh')
  await models.close()
  const stopped = { state: 'stopped', receivedBytes: 200, totalBytes: archive.length }
  expect(models.stateOf('zh')).toEqual(stopped)

  const next = startModels()
  expect([next.stateOf('zh'), next.isFetching]).toEqual([stopped, false])
  answer = (_, response) =>
    response.writeHead(206, { 'content-range': 'bytes 200-300/*' }).write(archive.subarray(200, 301))
  next.fetch('zh')
  await hasReceived(next, 301)
  await next.close()

  answer = handOut
  await reaches(startModels(), 'ready')
})

test('a server that can’t go on in the middle begins anew', async () => {
  const models = startModels()
  answer = hang(200)
  models.fetch('zh')
  await hasReceived(models, 200)
  models.stop('zh')
  answer = (_, response) => response.end(archive)
  models.fetch('zh')
  await reaches(models, 'ready')
})

test.each<[string, RequestListener, object]>([
  ['refused', (_, response) => response.writeHead(404).end('Not found'), { receivedBytes: 0 }],
  ['refused', (_, response) => response.end('Welcome to our hotel'), { receivedBytes: 0 }],
  ['damaged', (_, response) => response.end(Buffer.alloc(archive.length)), { receivedBytes: 0 }],
  ['damaged', (_, response) => response.write(Buffer.alloc(archive.length + 1)), {}],
  ['no-network', (_, response) => response.destroy(), { receivedBytes: 0 }],
])('a model that can’t be had is %s, and can be tried again', async (reason, failure, details) => {
  const models = startModels()
  answer = failure
  models.fetch('zh')
  await reaches(models, 'failed')
  expect(models.stateOf('zh')).toMatchObject({ reason, ...details })
  expect(models.folderOf('zh')).toBeNull()
  answer = handOut
  models.fetch('zh')
  await reaches(models, 'ready')
})

test('a disk without room says how much it takes, before anything is fetched', async () => {
  const huge = { ...published, bytes: 1e18 }
  const models = startModels([huge])
  models.fetch('zh')
  await reaches(models, 'failed')
  expect(models.stateOf('zh')).toMatchObject({ reason: 'disk-full', neededBytes: 2.5e18 })
})
