import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { afterEach, beforeEach, describe, expect, type Mock, test, vi } from 'vitest'
import { type DealerCommand, type DealerEvent, encodeDealerEnvelope } from '#shared/dealer/protocol'
import { installFakeDesktop } from '../../base/testing/fake-desktop'
import { DealerProcessManager } from './process-manager'
import { resolveDealerSocketPath } from './socket-path'

/**
 * Script of a fake helper. It reports commands back with its own process id. Some commands make it close its
 * windows, disconnect or exit.
 */
const HELPER = `
const socket = require('node:net').connect(process.env.NUV_DEALER_HELPER_SOCKET)
const send = (payload, id) => socket.write(JSON.stringify({ protocolVersion: 2, id, payload }) + '\\n')
const [frameBounds, headerBounds, contentBounds] = Array(3).fill({ x: 0, y: 0, width: 1, height: 1 })
const pane = { sourceId: 'google', title: 'Google', debugUrl: 'https://google.com', frameBounds, headerBounds, contentBounds }
const acts = {
  'close the windows': () => send({ kind: 'windows-closed' }),
  'hang up': () => setImmediate(() => socket.end()),
  die: () => process.exit(3),
}
send({ kind: 'ready', pid: process.pid, protocolVersion: 2 })
require('node:readline').createInterface(socket).on('line', line => {
  const { id, payload: { kind, query: message = kind } } = JSON.parse(line)
  const told = { selectionText: message, sourceTitle: String(process.pid), sourceUrl: '', sourceId: 'google' }
  acts[message]?.()
  if (kind === 'open-windows') send({ kind: 'state-changed', state: { panes: [pane] } })
  if (kind === 'ping') send({ kind: 'paste-into-pane-result', success: true }, id)
  else send({ kind: 'send-to-notes', payload: told })
})
`
let folder: string
let manager: DealerProcessManager
const events: DealerEvent[] = []
let onExit: Mock
let introduction: DealerCommand[]
const isThere = () => manager.sendCommandAwaitReply({ kind: 'ping' })
const search = (query: string): DealerCommand => ({ kind: 'open-windows', query, sources: [] })
const notes = () => events.flatMap(event => (event.kind === 'send-to-notes' ? event.payload : []))
const heard = () => notes().map(({ selectionText }) => selectionText)
const helpers = () => [...new Set(notes().map(({ sourceTitle }) => Number(sourceTitle)))]
const isAlive = (pid: number) => {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

function manage(script: string): DealerProcessManager {
  return new DealerProcessManager({
    launch: { path: process.execPath, args: ['-e', script] },
    socketPath: resolveDealerSocketPath(folder),
    introduction: () => introduction,
    onEvent: event => events.push(event),
    onExit,
  })
}

beforeEach(() => {
  installFakeDesktop()
  for (const method of ['info', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  folder = mkdtempSync(path.join(tmpdir(), 'dealer-'))
  events.length = 0
  onExit = vi.fn()
  introduction = []
  manager = manage(HELPER)
})
afterEach(() => {
  manager.forceKillSync()
  rmSync(folder, { recursive: true })
  vi.restoreAllMocks()
})

test('the first commands start a single helper and reach it in order, after the introduction', async () => {
  introduction = [{ kind: 'reflow' }]
  manager.prepare()
  await Promise.all(['a', 'b', 'c'].map(message => manager.sendCommand(search(message))))
  await vi.waitFor(() => expect(heard()).toEqual(['reflow', 'a', 'b', 'c']))
  expect(helpers()).toHaveLength(1)
  expect(await manager.sendCommandAwaitReply({ kind: 'ping' })).toMatchObject({ success: true })
})

test.each<[string, DealerCommand]>([
  ['is told to close all', { kind: 'close-all' }],
  ['has closed its windows', search('close the windows')],
  ['has hung up', search('hang up')],
])('a helper that %s gets no more commands, and the next search starts another one', async (_, last) => {
  await manager.sendCommand(search('first'))
  await manager.sendCommand(last)
  await vi.waitFor(() => expect(heard().length).toBeGreaterThan(1))
  await vi.waitFor(() => expect(isThere()).rejects.toThrow('no helper'))
  await manager.sendCommand({ kind: 'collapse' })
  await manager.sendCommand(search('second'))
  await vi.waitFor(() => expect(heard().at(-1)).toBe('second'))
  expect(heard()).not.toContain('collapse')
  await vi.waitFor(() => expect(helpers().map(isAlive)).toEqual([false, true]))
})

describe('a helper that was started ahead', () => {
  beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
  afterEach(() => void vi.useRealTimers())

  test('ends when no question follows, 30 seconds after the last preparation', async () => {
    manager.prepare()
    await isThere()
    vi.advanceTimersByTime(25_000)
    manager.prepare()
    vi.advanceTimersByTime(25_000)
    await isThere()
    vi.advanceTimersByTime(5_000)
    await vi.waitFor(() => expect(heard()).toEqual(['shutdown']))
    await expect(isThere()).rejects.toThrow('no helper')
  })

  test('keeps running once it has a question', async () => {
    manager.prepare()
    await manager.sendCommand(search('first'))
    manager.prepare()
    vi.advanceTimersByTime(60_000)
    await isThere()
  })
})

test('waiting for a reply fails when the helper exits or takes too long, and the exit is reported', async () => {
  await manager.sendCommand(search('first'))
  await expect(manager.sendCommandAwaitReply(search('silence'), 50)).rejects.toThrow('reply timeout')
  await expect(manager.sendCommandAwaitReply(search('die'))).rejects.toThrow('helper')
  await vi.waitFor(() => expect(onExit).toHaveBeenCalledExactlyOnceWith(3, null))
  await expect(manager.sendCommandAwaitReply({ kind: 'ping' })).rejects.toThrow('no helper')
})

test('other programs that connect get no commands, and do not keep the helper out', async () => {
  manager = manage(`setTimeout(() => {${HELPER}}, 300)`)
  const sent = manager.sendCommand(search('secret'))
  const place = resolveDealerSocketPath(folder)
  const strangers = await vi.waitFor(async () => {
    const sockets = [connect(place), connect(place)]
    await Promise.all(sockets.map(socket => once(socket, 'connect')))
    return sockets
  })
  const heardByStrangers = vi.fn()
  for (const socket of strangers) socket.on('data', heardByStrangers)
  strangers[0]!.write(encodeDealerEnvelope({ kind: 'ready', pid: process.pid, protocolVersion: 2 }))
  await Promise.all([sent, ...strangers.map(socket => once(socket, 'close'))])
  await vi.waitFor(() => expect(heard()).toEqual(['secret']))
  expect(heardByStrangers).not.toHaveBeenCalled()
})

test('a shutdown ends even a helper that ignores it, and no helper starts afterwards', async () => {
  await manager.shutdown()
  await manager.sendCommand(search('a'))
  await vi.waitFor(() => expect(heard()).toEqual(['a']))
  await manager.shutdown(50)
  await vi.waitFor(() => expect(helpers().map(isAlive)).toEqual([false]))
  await manager.sendCommand(search('b'))
  await expect(manager.sendCommandAwaitReply(search('b'))).rejects.toThrow('shutting down')
  expect(heard()).not.toContain('b')
})

test('a shutdown doesn’t kill a helper that has closed its windows, so that it can delete the last question', async () => {
  await manager.sendCommand(search('close the windows'))
  await vi.waitFor(() => expect(heard()).toContain('shutdown'))
  await manager.shutdown(50)
  manager.forceKillSync()
  const [helper] = helpers()
  await delay(50)
  expect(isAlive(helper!)).toBe(true)
  process.kill(helper!)
})

test('a search fails if the helper exits early or never connects', async () => {
  await expect(manager.sendCommand(search('die'))).rejects.toThrow('helper')
  manager = manage('process.exit(2)')
  await expect(manager.sendCommand(search('a'))).rejects.toThrow('helper exited (code=2 signal=null)')
  manager = manage('setInterval(() => {}, 1000)')
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const sent = expect(manager.sendCommand(search('a'))).rejects.toThrow('timed out after 10000ms')
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  await sent
})

test('a data folder with a long path has its socket in a separate folder with a short path', () => {
  const long = `/home/${'a'.repeat(100)}`
  const place = resolveDealerSocketPath(long, 'linux')
  expect(place).toMatch(/^\/tmp\/nuv-dealer-[\da-f]{12}\/\w/)
  expect(resolveDealerSocketPath(`${long}b`, 'linux')).not.toBe(place)
  expect(resolveDealerSocketPath('/data', 'linux')).toBe('/data/dealer-helper.sock')
})
