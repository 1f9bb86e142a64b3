import { once } from 'node:events'
import type { Server as HttpServer, IncomingMessage } from 'node:http'
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net'
import { isOfSameUser } from '../../loopback/same-user'

/** The caller is in the list from the beginning; only one that has left already is missing. */
const PATIENCE_MS = 1_000

/**
 * Takes the connections of an HTTP server and hands over those of this user's programs. Whoever else uses the computer
 * can reach the port as well, and is hung up on before they are heard.
 */
export class FrontDoor {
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

  /** Gives the port at which it is found. */
  async open(port: number): Promise<number> {
    await once(this.server.listen(port, '127.0.0.1'), 'listening')
    return (this.server.address() as AddressInfo).port
  }

  /** Settles when nobody is connected any more. */
  close(): Promise<void> {
    return new Promise(resolve => {
      this.server.close(() => resolve())
      for (const socket of this.sockets) socket.destroy()
    })
  }
}

const OWN_NAMES = ['127.0.0.1', 'localhost']

/**
 * The user's browser may call on behalf of any site. It tells on whose, unless the site has given its own name this
 * address: then the name gives it away.
 */
export function isFromOutsidePage({ headers: { host = '', origin } }: IncomingMessage): boolean {
  const isOwnName = OWN_NAMES.includes(host.replace(/:\d+$/, ''))
  return !isOwnName || (origin !== undefined && origin !== `http://${host}`)
}
