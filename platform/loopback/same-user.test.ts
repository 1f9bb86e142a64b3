import { once } from 'node:events'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { afterEach, expect, test } from 'vitest'
import { connectToSameUser } from './connect'
import { isOfSameUser } from './same-user'

const us = process.getuid!()
const somebodyElse = us + 1
const undo: (() => void)[] = []
afterEach(() => {
  for (const end of undo.splice(0)) end()
})

async function listen(host: string) {
  const server = createServer({ pauseOnConnect: true }).listen(0, host)
  await once(server, 'listening')
  undo.push(() => server.close())
  return { server, port: (server.address() as AddressInfo).port }
}

test.each([
  ['127.0.0.1', '127.0.0.1'],
  ['127.0.0.1', '::ffff:127.0.0.1'],
  ['::', '127.0.0.1'],
])(
  'a server on %s and a client that connects to %s both detect whose program is at the other end',
  async (host, address) => {
    const { server, port } = await listen(host)
    const caller = connect(port, address)
    const [[called]] = (await Promise.all([once(server, 'connection'), once(caller, 'connect')])) as [
      [Socket],
      unknown,
    ]
    for (const socket of [caller, called]) {
      undo.push(() => socket.destroy())
      expect(await isOfSameUser(socket, 1_000)).toBe(true)
      expect(await isOfSameUser(socket, 1_000, somebodyElse)).toBe(false)
    }
  },
)

test('a client that has already disconnected does not count as a program of this user', async () => {
  const { server, port } = await listen('127.0.0.1')
  const caller = connect(port, '127.0.0.1', () => caller.end('something'))
  const [called] = (await once(server, 'connection')) as [Socket]
  undo.push(() => called.destroy())
  await once(caller, 'finish')
  caller.destroy()
  await once(caller, 'close')
  expect(await isOfSameUser(called, 50, us)).toBe(false)
})

test('connecting to a port reaches a program of this user, and fails at once when no program listens', async () => {
  const { server, port } = await listen('127.0.0.1')
  server.once('connection', called => called.resume())
  const caller = await connectToSameUser(port)
  expect(caller.remotePort).toBe(port)
  caller.end()
  server.close()
  await once(server, 'close')
  await expect(connectToSameUser(port)).rejects.toMatchObject({ code: 'ECONNREFUSED' })
})
