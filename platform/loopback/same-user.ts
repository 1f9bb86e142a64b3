import { readFile } from 'node:fs/promises'
import type { Socket } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'

/** Whether a program of this user holds the other end of a connection within this computer. */
export async function isOfSameUser(
  socket: Socket,
  patienceMs: number,
  user = process.getuid!(),
): Promise<boolean> {
  return (await ownerOfOtherEnd(socket, patienceMs)) === user
}

/**
 * Everybody who uses the computer can open its ports, and take one that is free. Who accepts connections may take a
 * while to do so: that is what the patience is for. Null when nobody holds the other end in time.
 */
export async function ownerOfOtherEnd(socket: Socket, patienceMs: number): Promise<number | null> {
  const there = endInList(socket.remoteAddress, socket.remotePort)
  const here = endInList(socket.localAddress, socket.localPort)
  const deadline = performance.now() + patienceMs
  for (let pause = 1; !socket.destroyed && performance.now() < deadline; pause *= 2) {
    const owner = (await listOwners()).get(`${there} ${here}`)
    if (owner !== undefined) return owner
    await wait(pause)
  }
  return null
}

function endInList(address = '', port = 0): string {
  const bytes = address.replace('::ffff:', '').split('.').map(Number).reverse()
  return `${hex(Buffer.from(bytes))}:${hex(Buffer.from([port >> 8, port]))}`
}

const hex = (bytes: Buffer) => bytes.toString('hex').toUpperCase()

/** Programs that speak IPv6 reach an address of the older kind by a longer form of it. */
const END = '(?:0{16}FFFF0000)?([0-9A-F]{8}:[0-9A-F]{4})'
/** An end that no program holds, not yet or not any more, has the number 0 in place of a file's. */
const HELD_END = new RegExp(` ${END} ${END} \\w+ \\S+ \\S+ \\S+ +(\\d+) +\\d+ [1-9]`, 'g')

type Owners = Map<string, number>
let reading: Promise<unknown> = Promise.resolve()
let nextReading: Promise<Owners> | null = null

/**
 * Who holds which end of which connection. The system takes milliseconds to list them: whoever asks meanwhile shares the
 * next list with all others, so that nobody is kept busy by a flood of connections.
 */
function listOwners(): Promise<Owners> {
  nextReading ??= reading.then(() => {
    nextReading = null
    const owners = readOwners()
    reading = owners
    return owners
  })
  return nextReading
}

async function readOwners(): Promise<Owners> {
  // Without IPv6 there is no list of it.
  const lists = await Promise.all(
    ['tcp', 'tcp6'].map(name => readFile(`/proc/net/${name}`, 'latin1').catch(() => '')),
  )
  const ends = lists.flatMap(list => [...list.matchAll(HELD_END)])
  return new Map(ends.map(([, there, here, owner]) => [`${there} ${here}`, Number(owner)]))
}
