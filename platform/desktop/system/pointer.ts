import type { X11Connection } from '../../x11/connection'

export interface Point {
  x: number
  y: number
}

interface InputExtension {
  AllMasterDevices: number
  XISelectEvents(window: number, selection: { deviceId: number; mask: string[] }): void
}

/** How old the known place may be while the pointer moves. */
const PAUSE = 100

/**
 * Answers where the pointer is without asking the server first. While it rests nothing happens; while it moves
 * it is looked up ten times a second, however often the mouse reports.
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
    // The connection may end at any moment; then the last place stays.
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
      // Listening comes first, so that a move after the look is told.
      listen(['RawMotion'])
      void update()
    }, PAUSE).unref()
  })
  listen(['RawMotion'])
  return () => place
}
