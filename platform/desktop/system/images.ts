import { createRequire } from 'node:module'
import type { Images } from '../contract'

const require = createRequire(import.meta.url)

const PNG_ADDRESS = /^data:image\/png;base64,/i

/** Knows the one kind of picture that pages make of their drawings. */
export const images: Images = {
  fromDataUrl(dataUrl) {
    if (!PNG_ADDRESS.test(dataUrl)) return null
    const bytes = Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64')
    try {
      // Few starts of the application ever need the decoder, so it is loaded here.
      const { PNG }: typeof import('pngjs') = require('pngjs')
      // Decoding it whole is the only proof that others can show it.
      const { width, height } = PNG.sync.read(bytes)
      return { size: { width, height }, toPng: () => Uint8Array.from(bytes) }
    } catch {
      return null
    }
  },
  // Here applications have icons by their names in a theme, and a file has none of its own.
  iconOfFile: async () => null,
}
