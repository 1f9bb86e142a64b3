import { existsSync } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { runtimePidFilePath, writeRuntimePidFile } from './pid-file'
import { type Processes, parseElapsedTime } from './processes'
import { reclaimStaleRuntime } from './stale-runtime'

const STARTED = Date.parse('2026-05-04T10:00:00.000Z')
let folder: string

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  folder = await mkdtemp(path.join(tmpdir(), 'stale-runtime-'))
})
afterEach(async () => {
  vi.restoreAllMocks()
  await rm(folder, { recursive: true })
})

/** Fakes one process that ignores the request to terminate and has to be killed. */
function fakeProcesses({ command = 'nuv-runtime' as string | null, startTime = STARTED as number | null }) {
  const signals: string[] = []
  const processes: Processes = {
    isAlive: () => !signals.includes('kill'),
    commandOf: async () => command,
    startTimeOf: async () => startTime,
    terminate: () => void signals.push('terminate'),
    kill: async () => void signals.push('kill'),
    waitForEnd: async () => {},
  }
  return { signals, processes }
}

test.each([
  ['surely is it', {}, 'killed', ['terminate', 'kill']],
  ['started a little off the record', { startTime: STARTED + 9_000 }, 'killed', ['terminate', 'kill']],
  ['is the Windows program', { command: 'NUV-RUNTIME.exe' }, 'killed', ['terminate', 'kill']],
  ['is another program', { command: '/usr/bin/editor' }, 'not-nuv-runtime', []],
  ['has no name', { command: null }, 'not-nuv-runtime', []],
  ['started at another time', { startTime: STARTED + 11_000 }, 'unverified-start-time', []],
  ['started nobody knows when', { startTime: null }, 'unverified-start-time', []],
])('only the runtime program itself is killed: a process that %s', async (_, process, reason, signals) => {
  const file = runtimePidFilePath(folder)
  writeRuntimePidFile(file, {
    pid: 4711,
    startedAt: new Date(STARTED).toISOString(),
    binaryPath: 'nuv-runtime',
  })
  const fake = fakeProcesses(process)
  const result = await reclaimStaleRuntime(folder, fake.processes)
  expect(result).toEqual({ reclaimed: reason === 'killed', pid: 4711, reason })
  expect(fake.signals).toEqual(signals)
  expect(existsSync(file)).toBe(reason === 'unverified-start-time')
})

test.each([
  'no JSON',
  '{"pid":0,"startedAt":"","binaryPath":""}',
  '{"pid":"12","startedAt":"","binaryPath":""}',
])('an invalid pid file is deleted, and no process is killed: %s', async content => {
  await writeFile(runtimePidFilePath(folder), content)
  const { signals, processes } = fakeProcesses({})
  expect((await reclaimStaleRuntime(folder, processes)).reason).toBe('no-pidfile')
  expect(signals).toEqual([])
  expect(existsSync(runtimePidFilePath(folder))).toBe(false)
})

test.each([
  ['   05:07', 307_000],
  ['02:00:00', 7_200_000],
  ['1-00:00:01', 86_401_000],
  ['12', null],
  ['', null],
])('an elapsed time of "%s" is %s ms', (text, expected) => {
  expect(parseElapsedTime(text)).toBe(expected)
})
