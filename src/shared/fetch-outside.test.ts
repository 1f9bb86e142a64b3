import { once } from 'node:events'
import { createServer } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { afterEach, expect, test, vi } from 'vitest'
import { fetchOutside } from './fetch-outside'

afterEach(() => vi.unstubAllEnvs())

test('a service is reached by the system’s proxy, and one on this computer without', async () => {
  const service = createServer((_request, response) => response.end('Hello'))
  const ways: unknown[] = []
  const proxy = createServer().on('connect', (request, socket) => {
    ways.push(request.url)
    const line = connect((service.address() as AddressInfo).port, '127.0.0.1')
    socket.write('HTTP/1.1 200 OK\r\n\r\n')
    socket.pipe(line).pipe(socket)
  })
  for (const server of [service, proxy]) await once(server.listen(0, '127.0.0.1'), 'listening')
  const placeOf = (server: typeof proxy) => `127.0.0.1:${(server.address() as AddressInfo).port}`
  vi.stubEnv('http_proxy', placeOf(proxy))
  try {
    for (const address of ['http://model.example/v1', `http://${placeOf(service)}`]) {
      expect(await (await fetchOutside(address)).text()).toBe('Hello')
    }
    expect(ways).toEqual(['model.example:80'])
  } finally {
    service.close()
    proxy.close()
  }
})
