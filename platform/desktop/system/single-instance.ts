import { createHash } from 'node:crypto'
import { connect, createServer, type Server } from 'node:net'
import type { Unsubscribe } from '../contract'
import { Listeners } from '../listeners'

/**
 * Only one process runs with a user-data folder. The lock is a socket in the system's abstract namespace: it
 * is bound or refused at once, goes with its process however that ends, and leaves no file.
 */
export class SingleInstance {
  readonly #knocked = new Listeners()
  #server: Server | null = null

  /** False when another process has the folder; that one is told. */
  request(userData: string): boolean {
    if (this.#server) return true
    const address = lockAddress(userData)
    const server = createServer(visitor => {
      visitor.destroy()
      this.#knocked.emit()
    })
    // A refusal is also told later, as an event; what counts is the state right after the attempt.
    server.on('error', () => {})
    server.listen(address)
    if (server.listening) {
      this.#server = server.unref()
      return true
    }
    // The connection stands as soon as it is asked for, even if this process ends right away.
    const knock = connect(address)
    knock.on('error', () => {})
    knock.unref()
    return false
  }

  onKnock(listener: () => void): Unsubscribe {
    return this.#knocked.add(listener)
  }

  release(): void {
    this.#server?.close()
    this.#server = null
  }
}

export function lockAddress(userData: string): string {
  return `\0single-instance-${createHash('sha256').update(userData).digest('hex')}`
}
