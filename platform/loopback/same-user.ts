import { readFile } from 'node:fs/promises'
import type { Socket } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'

/**
 * Whether a program of this user holds the other end of a connection within this computer. Everybody who uses the
 * computer can open its ports, and take one that is free. Who accepts connections may take a while to do so: that is
 * what the patience is for.
 */
export async function isOfSameUser(
  socket: Socket,
  patienceMs: number,
  user = process.getuid!(),
): Promise<boolean> {
  const there = endInList(socket.remoteAddress, socket.remotePort)
  const here = endInList(socket.localAddress, socket.localPort)
  // An end that no program holds, not yet or not any more, has the number 0 in place of a file's.
  const held = new RegExp(` ${there} ${here} \\w+ \\S+ \\S+ \\S+ +(\\d+) +\\d+ [1-9]`)
  const deadline = performance.now() + patienceMs
  for (let pause = 1; !socket.destroyed && performance.now() < deadline; pause *= 2) {
    const [, owner] = held.exec(await listConnections()) ?? []
    if (owner) return Number(owner) === user
    await wait(pause)
  }
  return false
}

/** Programs that speak IPv6 reach an address of the older kind by a longer form of it. */
function endInList(address = '', port = 0): string {
  const bytes = address.replace('::ffff:', '').split('.').map(Number).reverse()
  return `(?:0{16}FFFF0000)?${hex(Buffer.from(bytes))}:${hex(Buffer.from([port >> 8, port]))}`
}

const hex = (bytes: Buffer) => bytes.toString('hex').toUpperCase()

let reading: Promise<string> = Promise.resolve('')
let nextReading: Promise<string> | null = null

/** Takes milliseconds: whoever asks while the system lists them shares the next list with all others. */
function listConnections(): Promise<string> {
  nextReading ??= reading.then(() => {
    nextReading = null
    reading = Promise.all(['tcp', 'tcp6'].map(readList)).then(lists => lists.join(''))
    return reading
  })
  return nextReading
}

/** Without IPv6 there is no list of it. */
const readList = (name: string) => readFile(`/proc/net/${name}`, 'latin1').catch(() => '')
