/*
 * Sends real requests to a local server, with a proxy named in the environment, and checks which
 * of them the proxy saw.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, test, vi } from 'vitest'
import { startTunnelProxy } from '../../platform/backend/testing/tunnel-proxy'
import { fetchOutside } from './fetch-outside'

afterEach(() => vi.unstubAllEnvs())

test('a remote service is reached through the system’s proxy, and one on this computer directly', async () => {
  const service = createServer((_request, response) => response.end('Hello'))
  await once(service.listen(0, '127.0.0.1'), 'listening')
  const { port } = service.address() as AddressInfo
  const proxy = await startTunnelProxy(port)
  vi.stubEnv('http_proxy', `127.0.0.1:${proxy.port}`)
  try {
    for (const address of ['http://model.example/v1', `http://127.0.0.1:${port}`]) {
      expect(await (await fetchOutside(address)).text()).toBe('Hello')
    }
    // The local address must be absent here, although its request succeeded too.
    expect(proxy.requested).toEqual(['model.example:80'])
  } finally {
    service.close()
    proxy.close()
  }
})
