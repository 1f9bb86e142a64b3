import { once } from 'node:events'
import { connect, type Socket } from 'node:net'
import { ownerOfOtherEnd } from './same-user'

const PATIENCE_MS = 10_000

/** User ids below this number belong to the system and its services, not to people. */
const FIRST_PERSON = 1000

/**
 * Connects to a program of this user on a port of this computer. Rejects, before anything is sent, when a
 * program of another user has taken the port.
 */
export const connectToSameUser = (port: number) => connectTo(port, owner => owner === process.getuid!())

/**
 * Connects to a program of this user or to a service of the system. Rejects when another person's program has
 * taken the port.
 */
export const connectToOwnService = (port: number) =>
  connectTo(port, owner => owner === process.getuid!() || owner < FIRST_PERSON)

async function connectTo(port: number, isTrusted: (owner: number) => boolean): Promise<Socket> {
  const socket = connect({ host: '127.0.0.1', port, noDelay: true })
  try {
    await once(socket, 'connect', { signal: AbortSignal.timeout(PATIENCE_MS) })
    socket.on('error', () => {})
    const owner = await ownerOfOtherEnd(socket, PATIENCE_MS)
    if (owner !== null && isTrusted(owner)) return socket
    throw Object.assign(new Error(`No program of this user answers on port ${port}`), {
      code: 'ECONNREFUSED',
    })
  } catch (error) {
    socket.on('error', () => {}).destroy()
    throw error
  }
}
