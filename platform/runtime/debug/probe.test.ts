import { once } from 'node:events'
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { probeConnection } from './probe'

let server: Server
const callers: Socket[] = []
beforeEach(async () => {
  server = createServer(caller => callers.push(caller.resume())).listen(0, '127.0.0.1')
  await once(server, 'listening')
})
afterEach(() => {
  for (const caller of callers.splice(0)) caller.destroy()
  server.close()
})

test('a back end that accepts the connection but never responds is reported, and leaves no unhandled error', async () => {
  const wsUrl = `ws://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const reply = await probeConnection({ mode: 'ws-upgrade', wsUrl, timeoutMs: 100 })
  expect(reply).toMatchObject({ ok: false, error: { stage: 'ws', message: 'No answer within 100 ms' } })
  // Waits until the connection is closed: an unhandled error of the socket would end the process by then.
  await once(callers[0]!, 'close')
})
