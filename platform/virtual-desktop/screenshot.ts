import { PNG } from 'pngjs'
import { X11Connection } from '../x11/connection'

const WHOLE_PIXELS = 2
const ALL_PLANES = 0xffffffff

export interface Area {
  x: number
  y: number
  width: number
  height: number
}

/** Returns the whole screen of a display as a PNG. */
export async function takeScreenshot(display: string | undefined): Promise<Buffer> {
  const connection = await X11Connection.open(display)
  const { pixel_width: width, pixel_height: height } = connection.display.screen[0]!
  const picture = await readScreen(connection, { x: 0, y: 0, width, height })
  connection.close()
  return PNG.sync.write(picture)
}

/** Returns the colour of one point on the screen, such as "#FF8000". */
export async function readColor(display: string | undefined, x: number, y: number): Promise<string> {
  const connection = await X11Connection.open(display)
  const { data } = await readScreen(connection, { x, y, width: 1, height: 1 })
  connection.close()
  return `#${data.subarray(0, 3).toString('hex').toUpperCase()}`
}

export async function readScreen(connection: X11Connection, { x, y, width, height }: Area): Promise<PNG> {
  const { data } = await connection.ask<{ data: Buffer }>(reply =>
    connection.client.GetImage(WHOLE_PIXELS, connection.root, x, y, width, height, ALL_PLANES, reply),
  )
  const picture = new PNG({ width, height })
  // The X server sends the colours in the order blue, green, red, and no opacity.
  for (let offset = 0; offset < picture.data.length; offset += 4) {
    picture.data[offset] = data[offset + 2]!
    picture.data[offset + 1] = data[offset + 1]!
    picture.data[offset + 2] = data[offset]!
    picture.data[offset + 3] = 255
  }
  return picture
}
