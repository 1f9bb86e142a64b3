import { once } from 'node:events'
import { connect, type Socket } from 'node:net'
import { isOfSameUser } from './same-user'

const PATIENCE_MS = 10_000

/** Reaches a program of this user. When somebody else's has taken its port, nothing is said to it. */
export async function connectToSameUser(port: number): Promise<Socket> {
  const socket = connect({ host: '127.0.0.1', port, noDelay: true })
  try {
    await once(socket, 'connect', { signal: AbortSignal.timeout(PATIENCE_MS) })
    socket.on('error', () => {})
    if (await isOfSameUser(socket, PATIENCE_MS)) return socket
    throw Object.assign(new Error(`No program of this user answers on port ${port}`), {
      code: 'ECONNREFUSED',
    })
  } catch (error) {
    socket.on('error', () => {}).destroy()
    throw error
  }
}
