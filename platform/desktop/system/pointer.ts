import type { X11Connection } from '../../x11/connection'

export interface Point {
  x: number
  y: number
}

interface InputExtension {
  AllMasterDevices: number
  XISelectEvents(window: number, selection: { deviceId: number; mask: string[] }): void
}

/** After a mouse movement, further ones are ignored for this number of milliseconds. */
const PAUSE = 100

/**
 * Resolves to a function that returns the position of the pointer immediately, without asking the X server.
 * While the pointer moves, its position is read at most twenty times a second, however often the mouse
 * reports. While it rests, nothing happens.
 */
export async function followPointer(connection: X11Connection): Promise<() => Point> {
  const { client, root } = connection
  const input = await connection.extension<InputExtension>('xinput')
  const listen = (events: string[]) =>
    input.XISelectEvents(root, { deviceId: input.AllMasterDevices, mask: events })
  let place = await look()
  let isPaused = false

  async function look(): Promise<Point> {
    const { rootX, rootY } = await connection.ask<{ rootX: number; rootY: number }>(reply =>
      client.QueryPointer(root, reply),
    )
    return { x: rootX, y: rootY }
  }

  async function update(): Promise<void> {
    // If the connection to the X server is closed meanwhile, the last position of the pointer stays.
    place = await look().catch(() => place)
  }

  connection.onEvent(({ name }) => {
    if (name !== 'XIRawMotion' || isPaused) return
    isPaused = true
    listen([])
    void update()
    setTimeout(() => {
      if (!connection.isOpen) return
      isPaused = false
      // Listen before reading the position, so that a later movement is reported.
      listen(['RawMotion'])
      void update()
    }, PAUSE).unref()
  })
  listen(['RawMotion'])
  return () => place
}
