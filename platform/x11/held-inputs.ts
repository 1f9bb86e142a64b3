import type { X11Connection } from './connection'

/** By another program, which may also hold back what comes from them. */
const HELD = [1, 4]
const ASYNCHRONOUS = 1

// The server tells only whoever wants to hold them, too. They are given back in the same moment, so that no key is lost.

export async function isKeyboardHeld(connection: X11Connection): Promise<boolean> {
  const { client, root } = connection
  const answer = connection.ask<number>(reply =>
    client.GrabKeyboard(root, 0, 0, ASYNCHRONOUS, ASYNCHRONOUS, reply),
  )
  client.UngrabKeyboard(0)
  return HELD.includes(await answer)
}

export async function isPointerHeld(connection: X11Connection): Promise<boolean> {
  const { client, root } = connection
  const answer = connection.ask<number>(reply =>
    client.GrabPointer(root, 0, 0, ASYNCHRONOUS, ASYNCHRONOUS, 0, 0, 0, reply),
  )
  client.UngrabPointer(0)
  return HELD.includes(await answer)
}
