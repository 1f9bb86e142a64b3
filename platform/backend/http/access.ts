import { once } from 'node:events'
import type { Server as HttpServer, IncomingMessage } from 'node:http'
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net'
import { isOfSameUser } from '../../loopback/same-user'

/**
 * How long to look for the owner of a connection. A client is in the system's list as soon as it connects, so
 * only one that has already left isn't found.
 */
const PATIENCE_MS = 1_000

/**
 * Accepts the connections for an HTTP server and hands over only those of this user's programs. Other users
 * of the computer can reach the port, too: their connections are closed before anything is read from them.
 */
export class SameUserServer {
  private readonly server: Server
  private readonly sockets = new Set<Socket>()

  constructor(inside: HttpServer) {
    this.server = createServer({ allowHalfOpen: true, noDelay: true, pauseOnConnect: true }, async socket => {
      this.sockets.add(socket)
      socket.on('error', () => {}).on('close', () => this.sockets.delete(socket))
      if (!(await isOfSameUser(socket, PATIENCE_MS)) || !this.server.listening) {
        socket.destroy()
        return
      }
      inside.emit('connection', socket)
      socket.resume()
    })
  }

  /** Listens on a port of this computer and returns the port. For 0, the system chooses a free one. */
  async open(port: number): Promise<number> {
    await once(this.server.listen(port, '127.0.0.1'), 'listening')
    return (this.server.address() as AddressInfo).port
  }

  /** Stops listening and breaks all connections. Resolves when they are closed. */
  close(): Promise<void> {
    return new Promise(resolve => {
      this.server.close(() => resolve())
      for (const socket of this.sockets) socket.destroy()
    })
  }
}

const OWN_NAMES = ['127.0.0.1', 'localhost']

/**
 * Whether a request comes from a web page of another site, which the user's browser may send. The browser
 * names the site in `origin`, except for links, pictures and the like, whose responses the site can't read. A
 * site can also let its own domain point to 127.0.0.1: then the `host` header has that domain.
 */
export function isFromOutsidePage({ headers: { host = '', origin } }: IncomingMessage): boolean {
  const isOwnName = OWN_NAMES.includes(host.replace(/:\d+$/, ''))
  return !isOwnName || (origin !== undefined && origin !== `http://${host}`)
}
