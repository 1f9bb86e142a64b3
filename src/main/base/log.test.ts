import { mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { flushPackagedLog, logError, logWarning, passOnFailures } from './log'
import { logFileIn, RuntimeLogWriter } from './log-writer'
import { installSafeConsole } from './safe-console'
import { installFakeDesktop } from './testing/fake-desktop'

let folder: string

beforeEach(async () => {
  folder = await mkdtemp(path.join(os.tmpdir(), 'nuvra-log-'))
})
afterEach(() => rm(folder, { recursive: true, force: true }))

test('lines are written to runtime.log in order, and a full log file is first moved aside', async () => {
  const file = path.join(folder, 'runtime.log')
  await writeFile(file, Buffer.alloc(5 * 1024 * 1024, 'x'))
  const writer = new RuntimeLogWriter(folder)

  writer.append('first')
  writer.append('second')
  await writer.flush()

  const lines = (await readFile(file, 'utf8')).trim().split('\n')
  expect(lines.map(line => line.split(' ')[1])).toEqual(['first', 'second'])
  expect((await stat(`${file}.1`)).size).toBe(5 * 1024 * 1024)
})

test('the log has error codes and source positions, but no texts, searches or file names of the user', async () => {
  const { app } = installFakeDesktop()
  app.folders = folder
  const fetchFailed = new TypeError('“my diary” could not be sent', {
    cause: Object.assign(new Error('my diary'), { code: 'ECONNREFUSED' }),
  })
  logError('[nuv] note', fetchFailed)
  const details = { word: 'diary' }
  logWarning('[nuv] reply', 'my diary', { code: 'gone', status: 410, message: 'my diary', details })
  logWarning('[nuv] last words', Object.assign(new Error(), { stack: 'No room for src/diary.md' }))
  logWarning(
    `[nuv] ${os.homedir()}/my-diary.md, https://example.com/find?q=my+diary, ${os.homedir()}/.config`,
  )
  passOnFailures('[nuv-runtime] one\n[nuv-runtime] two')
  for (let second = 0; second < 100; second++) logError('[nuv] each second')
  await flushPackagedLog()

  const log = await readFile(logFileIn(app.folder('logs')), 'utf8')
  const lines = log.split('\n').map(line => line.slice(line.indexOf('!')))
  expect(lines).toEqual([
    expect.stringMatching(/^! \[nuv] note TypeError\/ECONNREFUSED \(src\/main\/base\/log\.test\.ts:\d+/),
    '! [nuv] reply code=gone status=410',
    '! [nuv] last words Error',
    '! [nuv] ~/… https://example.com/find ~/.config',
    '! [nuv-runtime] one',
    '! [nuv-runtime] two',
    '! [nuv] each second',
    ...[2, 4, 8, 16, 32, 64].map(count => `! [nuv] each second (${count} times)`),
    '',
  ])
})

test('logging doesn’t fail when the log folder can’t be created', async () => {
  await writeFile(path.join(folder, 'taken'), '')
  const writer = new RuntimeLogWriter(path.join(folder, 'taken'))
  writer.append('lost')
  await expect(writer.flush()).resolves.toBeUndefined()
})

test('a console method that throws is reported and its caller goes on, and a silenced console prints nothing', () => {
  const broken = (..._values: unknown[]) => {
    throw new Error('write EPIPE')
  }
  const fake = { debug: broken, log: broken, info: broken, warn: broken, error: broken }
  const writeFailure = vi.fn()
  installSafeConsole({ silence: false, console: fake, streams: [], writeFailure })
  installSafeConsole({ silence: false, console: fake, streams: [], writeFailure })
  fake.warn('a', 1)
  expect(writeFailure.mock.calls).toEqual([['warn', ['a', 1], expect.any(Error)]])

  const written = vi.fn()
  const silenced = { debug: written, log: written, info: written, warn: written, error: written }
  installSafeConsole({ silence: true, console: silenced, streams: [], writeFailure })
  silenced.error('hidden')
  expect(written).not.toHaveBeenCalled()
})
