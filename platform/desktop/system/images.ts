import { createRequire } from 'node:module'
import type { Images } from '../contract'

const require = createRequire(import.meta.url)

const PNG_ADDRESS = /^data:image\/png;base64,/i

/** Reads pictures that pages have drawn. They are always PNGs. */
export const images: Images = {
  fromDataUrl(dataUrl) {
    if (!PNG_ADDRESS.test(dataUrl)) return null
    const bytes = Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64')
    try {
      // The decoder is rarely needed, so it is loaded here and not at every start.
      const { PNG }: typeof import('pngjs') = require('pngjs')
      // Only decoding the whole picture proves that other programs can show it.
      const { width, height } = PNG.sync.read(bytes)
      return { size: { width, height }, toPng: () => Uint8Array.from(bytes) }
    } catch {
      return null
    }
  },
  // Finds no icons: on Linux, those of applications belong to a theme, and files have none of their own.
  iconOfFile: async () => null,
}
