import type { XProperty } from 'x11'
import type { X11Connection } from './connection'

const ANY_TYPE = 0

/** A window of the window manager; the root window when there is no window manager. */
export async function windowManagerOf(connection: X11Connection): Promise<number> {
  const { client, root } = connection
  const property = await connection.atom('_NET_SUPPORTING_WM_CHECK')
  const { data } = await connection.ask<XProperty>(reply =>
    client.GetProperty(0, root, property, ANY_TYPE, 0, 1, reply),
  )
  return data.length >= 4 ? data.readUInt32LE(0) : root
}
