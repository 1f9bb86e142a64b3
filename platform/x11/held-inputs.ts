import type { X11Connection } from './connection'

/**
 * The X server's replies when another program has grabbed the keyboard or mouse, or also frozen its events.
 */
const HELD = [1, 4]
const ASYNCHRONOUS = 1

// The X server reports a grab only to a program that tries to grab the same device. These functions release
// their own grab immediately, so that no key is lost.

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
