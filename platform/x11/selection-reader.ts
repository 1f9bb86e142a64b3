import type { XEvent, XProperty } from 'x11'
import type { X11Connection } from './connection'
import { HelperWindow } from './helper-window'

const ANY_TYPE = 0
const WHOLE = 0x1fffffff

/** A program that doesn't answer within this time has hung. Its clipboard content then counts as missing. */
const PATIENCE = 1000

/**
 * Requests the content of a selection, such as the clipboard; `null` when there is none in this format, or
 * its owner doesn't deliver it in time.
 */
export async function readSelection(
  connection: X11Connection,
  selection: string,
  format: string,
  patience = PATIENCE,
): Promise<Uint8Array | null> {
  const { client } = connection
  const property = await connection.atom(selection)
  const target = await connection.atom(format)
  const incremental = await connection.atom('INCR')
  // Each request has its own window, so that simultaneous requests don't get each other's answers.
  const window = new HelperWindow(connection)
  const take = () =>
    connection.ask<XProperty>(reply => client.GetProperty(1, window.id, property, ANY_TYPE, 0, WHOLE, reply))
  try {
    const answered = window.next(({ name }) => name === 'SelectionNotify', patience)
    client.ConvertSelection(window.id, property, target, property, 0)
    if (!(await answered)?.property) return null

    // Large contents come in pieces. Reading a piece deletes the property, which requests the next one.
    let next = window.next(isNewValue, patience)
    const first = await take()
    if (first.type !== incremental) return Uint8Array.from(first.data)
    const pieces: Buffer[] = []
    while (await next) {
      next = window.next(isNewValue, patience)
      const { data } = await take()
      if (!data.length) return Uint8Array.from(Buffer.concat(pieces))
      pieces.push(Buffer.from(data))
    }
    return null
  } finally {
    window.close()
  }
}

function isNewValue({ name, state }: XEvent): boolean {
  return name === 'PropertyNotify' && state === 0
}
