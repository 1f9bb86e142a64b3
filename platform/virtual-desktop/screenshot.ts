import { PNG } from 'pngjs'
import { X11Connection } from '../x11/connection'

const WHOLE_PIXELS = 2
const ALL_PLANES = 0xffffffff

interface Area {
  x: number
  y: number
  width: number
  height: number
}

/** What a display shows, as a PNG. */
export async function takeScreenshot(display: string | undefined): Promise<Buffer> {
  return PNG.sync.write(await readScreen(display))
}

/** The colour of one point, such as "#FF8000". */
export async function readColor(display: string | undefined, x: number, y: number): Promise<string> {
  const { data } = await readScreen(display, { x, y, width: 1, height: 1 })
  return `#${data.subarray(0, 3).toString('hex').toUpperCase()}`
}

async function readScreen(display: string | undefined, area?: Area): Promise<PNG> {
  const connection = await X11Connection.open(display)
  const { pixel_width, pixel_height } = connection.display.screen[0]!
  const { x, y, width, height } = area ?? { x: 0, y: 0, width: pixel_width, height: pixel_height }
  const { data } = await connection.ask<{ data: Buffer }>(reply =>
    connection.client.GetImage(WHOLE_PIXELS, connection.root, x, y, width, height, ALL_PLANES, reply),
  )
  connection.close()
  const picture = new PNG({ width, height })
  // The server puts blue first, and nothing behind the colours.
  for (let offset = 0; offset < picture.data.length; offset += 4) {
    picture.data[offset] = data[offset + 2]!
    picture.data[offset + 1] = data[offset + 1]!
    picture.data[offset + 2] = data[offset]!
    picture.data[offset + 3] = 255
  }
  return picture
}
