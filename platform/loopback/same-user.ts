import { readFile } from 'node:fs/promises'
import type { Socket } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'

/** Whether the program at the other end of a connection within this computer belongs to this user. */
export async function isOfSameUser(
  socket: Socket,
  patienceMs: number,
  user = process.getuid!(),
): Promise<boolean> {
  return (await ownerOfOtherEnd(socket, patienceMs)) === user
}

/**
 * The id of the user whose program is at the other end of a connection within this computer. All users of the
 * computer can connect to its ports and listen on free ones, so the port alone proves nothing. A connection
 * has no owner until the other program accepts it, so this retries for `patienceMs`. `null` when there is no
 * owner by then.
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

/**
 * Matches an IPv4 address with its port in Linux's lists of connections. The list for IPv6 has a prefix
 * before it.
 */
const END = '(?:0{16}FFFF0000)?([0-9A-F]{8}:[0-9A-F]{4})'
/**
 * Matches a connection with the id of its user. One that no program holds, not yet or no longer, has the
 * inode number 0 and isn't matched.
 */
const HELD_END = new RegExp(` ${END} ${END} \\w+ \\S+ \\S+ \\S+ +(\\d+) +\\d+ [1-9]`, 'g')

type Owners = Map<string, number>
let reading: Promise<unknown> = Promise.resolve()
let nextReading: Promise<Owners> | null = null

/**
 * Maps each end of a connection to the id of the user who owns it. Linux takes milliseconds to list the
 * connections, so all calls during one reading share the next: a flood of connections can't keep this process
 * busy.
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
  // Ignore a missing list of connections: on a computer without IPv6, there is no `tcp6`.
  const lists = await Promise.all(
    ['tcp', 'tcp6'].map(name => readFile(`/proc/net/${name}`, 'latin1').catch(() => '')),
  )
  const ends = lists.flatMap(list => [...list.matchAll(HELD_END)])
  return new Map(ends.map(([, there, here, owner]) => [`${there} ${here}`, Number(owner)]))
}
