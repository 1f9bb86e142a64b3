import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type WebSocket, WebSocketServer } from 'ws'
import type { RuntimeEvent } from '#shared/runtime/events'
import { unpackChannelAudio } from '../../speech/protocol'
import { waitUntil } from '../../virtual-desktop/wait-until'
import { SpeechChannel } from './speech-channel'
import type { StreamEnd } from './speech-pipe'

let server: WebSocketServer
let sockets: WebSocket[]
let tokens: (string | undefined)[]
let received: unknown[]
let events: RuntimeEvent[]
let channel: SpeechChannel

beforeEach(async () => {
  sockets = []
  tokens = []
  received = []
  events = []
  server = new WebSocketServer({ host: '127.0.0.1', port: 0 })
  server.on('connection', (socket, request) => {
    sockets.push(socket)
    tokens.push(request.headers.authorization)
    socket.on('message', (data: Buffer, isBinary) => {
      received.push(isBinary ? unpackChannelAudio(data) : JSON.parse(String(data)))
    })
  })
  await once(server, 'listening')
  channel = new SpeechChannel(event => events.push(event))
  openChannel('first')
  await told('channel-ready')
})

afterEach(() => {
  channel.close()
  for (const socket of sockets) socket.terminate()
  server.close()
})

function openChannel(sessionToken: string): void {
  channel.open({
    wsUrl: `ws://127.0.0.1:${(server.address() as AddressInfo).port}`,
    sessionToken,
    pingIntervalSec: 25,
    reconnectJitterMs: 0,
  })
}

function told(name: RuntimeEvent['event']): Promise<RuntimeEvent> {
  return waitUntil(name, () => events.find(({ event }) => event === name))
}

test('dictations share one socket and end independently of each other', async () => {
  const heard: unknown[] = []
  const pipes = [channel.openPipe()!, channel.openPipe()!]
  pipes.forEach((pipe, index) => {
    pipe.listen({ frame: frame => heard.push([index, frame]), ended: end => heard.push([index, end]) })
    pipe.send({ type: 'cancel' })
    pipe.sendSound(Buffer.from([index]))
  })
  await waitUntil('all is received', () => received.length === 4)
  expect(received).toMatchObject([
    { type: 'cancel', stream: 1 },
    { stream: 1, pcm: Buffer.from([0]) },
    { type: 'cancel', stream: 2 },
    { stream: 2, pcm: Buffer.from([1]) },
  ])
  const [socket] = sockets
  socket!.send(JSON.stringify({ type: 'closed', stream: 1, code: 1000, reason: '' }))
  socket!.send(JSON.stringify({ type: 'asr-done', stream: 2 }))
  await waitUntil('both are answered', () => heard.length === 2)
  expect(heard).toEqual([
    [0, { code: 1000, reason: '' }],
    [1, { type: 'asr-done' }],
  ])
})

test('a running dictation goes on to its end when the channel is closed and opened again meanwhile', async () => {
  const [socket] = sockets
  const closed = once(socket!, 'close')
  const pipe = channel.openPipe()!
  const ended = new Promise<StreamEnd>(resolve => pipe.listen({ frame() {}, ended: resolve }))
  channel.close()
  expect(channel.openPipe()).toBeNull()
  openChannel('second')
  await waitUntil('the next connection is there', () => channel.isAvailable)
  pipe.send({ type: 'cancel' })
  await waitUntil('the old one still carries', () => received.length === 1)
  expect(socket!.readyState).toBe(socket!.OPEN)

  socket!.send(JSON.stringify({ type: 'closed', stream: 1, code: 1000, reason: 'done' }))
  expect(await ended).toEqual({ code: 1000, reason: 'done' })
  await closed
  expect(channel.isAvailable).toBe(true)
})

test('the loss of the socket ends its dictations, and the channel connects again with the newest token', async () => {
  const ended = new Promise<StreamEnd>(resolve => {
    channel.openPipe()!.listen({ frame() {}, ended: resolve })
  })
  channel.renewToken('second')
  await waitUntil('the token is received', () => received.length === 1)
  sockets[0]!.terminate()
  expect(await ended).toEqual({ code: 1006, reason: 'connection_lost' })
  expect(await told('channel-unavailable')).toMatchObject({ code: 'connection_lost', attempt: 1 })
  expect(channel.isAvailable).toBe(false)
  events.length = 0
  channel.reconnect()
  await told('channel-ready')
  expect(tokens).toEqual(['Bearer first', 'Bearer second'])
})

test('a refused token is reported and not tried again', async () => {
  sockets[0]!.close(4401, 'session_token_expired')
  expect(await told('channel-rejected')).toMatchObject({ code: 4401, reason: 'session_token_expired' })
  channel.reconnect()
  expect(channel.isAvailable).toBe(false)
})
