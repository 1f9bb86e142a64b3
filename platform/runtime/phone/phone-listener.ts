import { once } from 'node:events'
import { createServer, type Server } from 'node:https'
import { type AddressInfo, BlockList, type Socket } from 'node:net'
import { type WebSocket, WebSocketServer } from 'ws'
import type { Certificate } from './certificate'

/** A longer message closes the connection. A tenth of a second of sound takes 3,200 bytes. */
const LONGEST_MESSAGE = 64 * 1024
const MOST_CONNECTIONS = 32
/** One address may have this many connections, since the end of a device's old ones is noticed late. */
const MOST_FROM_ONE_ADDRESS = 8
/** A connection that sends nothing within this time is closed, unless it is a WebSocket already. */
const SILENCE_MS = 5_000
const UPGRADE_REQUIRED = 426

const nearby = new BlockList()
nearby.addSubnet('10.0.0.0', 8)
nearby.addSubnet('172.16.0.0', 12)
nearby.addSubnet('192.168.0.0', 16)
nearby.addSubnet('127.0.0.0', 8)

/** Whether this is a private IPv4 address, as local networks use them, or a loopback address. */
export function isNearby(address = ''): boolean {
  return nearby.check(address)
}

export interface PhoneListener {
  port: number
  close(): void
}

interface ListenerNews {
  connected(socket: WebSocket): void
  /** Called when the listener fails after it was started. */
  failed(error: Error): void
}

/**
 * Starts the listener for phones. It uses the preferred port, which paired devices remember, or a free one
 * when that is taken.
 */
export async function listenForPhones(
  certificate: Certificate,
  preferredPort: number,
  news: ListenerNews,
): Promise<PhoneListener> {
  const options = { ...certificate, minVersion: 'TLSv1.2', handshakeTimeout: SILENCE_MS } as const
  const server = createServer(options, (_request, response) => {
    response.writeHead(UPGRADE_REQUIRED).end()
  })
  server.maxConnections = MOST_CONNECTIONS
  server.timeout = SILENCE_MS
  const lines = new Set<Socket>()
  server.on('connection', (socket: Socket) => {
    const { remoteAddress } = socket
    const fromThere = [...lines].filter(line => line.remoteAddress === remoteAddress).length
    // Callers from outside the local network, and too many from one address, are refused before the TLS
    // handshake.
    if (!isNearby(remoteAddress) || fromThere === MOST_FROM_ONE_ADDRESS) {
      socket.destroy()
      return
    }
    lines.add(socket)
    socket.once('close', () => lines.delete(socket))
  })
  const port = await listen(server, preferredPort).catch(error => {
    if (preferredPort === 0) throw error
    return listen(server, 0)
  })
  const sockets = new WebSocketServer({ server, maxPayload: LONGEST_MESSAGE })
  sockets.on('connection', news.connected)
  sockets.on('error', news.failed)
  return {
    port,
    close() {
      for (const socket of sockets.clients) socket.close()
      server.close()
    },
  }
}

async function listen(server: Server, port: number): Promise<number> {
  server.listen(port, '0.0.0.0')
  await once(server, 'listening')
  return (server.address() as AddressInfo).port
}
