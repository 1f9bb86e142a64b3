import type { X11Connection } from '../../x11/connection'
import { HelperWindow } from '../../x11/helper-window'
import type { FrameMargins } from './frame-margins'

const PATIENCE_MS = 1000
const ANY_TYPE = 0

/**
 * Reads the margins of the frame that the window manager has put around a window; `null` when it reports
 * none. `scale` is the number of device pixels per page pixel.
 */
export async function readMargins(
  connection: X11Connection,
  window: number,
  frameExtents: number,
  scale: number,
): Promise<FrameMargins | null> {
  const { data } = await connection.ask<{ data: Buffer }>(reply =>
    connection.client.GetProperty(0, window, frameExtents, ANY_TYPE, 0, 4, reply),
  )
  if (data.length !== 16) return null
  const side = (index: number) => data.readUInt32LE(index * 4) / scale
  return { left: side(0), right: side(1), top: side(2), bottom: side(3) }
}

/** Asks the window manager which frame a normal window will get; `null` when it doesn't say. */
export async function foreseeMargins(connection: X11Connection, scale: number): Promise<FrameMargins | null> {
  const [request, frameExtents] = await Promise.all([
    connection.atom('_NET_REQUEST_FRAME_EXTENTS'),
    connection.atom('_NET_FRAME_EXTENTS'),
  ])
  const window = new HelperWindow(connection)
  const answered = window.next(event => event.atom === frameExtents, PATIENCE_MS)
  connection.client.SendClientMessage(connection.root, window.id, request, 32, [])
  await answered
  const margins = await readMargins(connection, window.id, frameExtents, scale)
  window.close()
  return margins
}
