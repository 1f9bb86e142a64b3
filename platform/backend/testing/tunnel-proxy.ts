import { once } from 'node:events'
import { createServer } from 'node:http'
import { type AddressInfo, connect } from 'node:net'

/** Starts a proxy that connects every request to this port of this computer, whatever host it names. */
export async function startTunnelProxy(port: number) {
  const requested: (string | undefined)[] = []
  const proxy = createServer().on('connect', (request, socket) => {
    requested.push(request.url)
    const line = connect(port, '127.0.0.1')
    socket.write('HTTP/1.1 200 OK\r\n\r\n')
    socket.pipe(line).pipe(socket)
    for (const end of [socket, line]) end.on('error', () => {})
  })
  await once(proxy.listen(0, '127.0.0.1'), 'listening')
  return { port: (proxy.address() as AddressInfo).port, requested, close: () => proxy.close() }
}
