import { create } from 'qrcode'

/** Width of the empty margin that scanners need around a QR code, in modules. */
const QUIET_ZONE = 4

/** The dark modules of a text's QR code as an SVG path, in a square whose sides are `size` units long. */
export function qrToSvgPath(text: string): { size: number; path: string } {
  const { modules } = create([{ mode: 'byte', data: new TextEncoder().encode(text) }], {
    errorCorrectionLevel: 'M',
  })
  const squares: string[] = []
  for (let row = 0; row < modules.size; row++) {
    for (let column = 0; column < modules.size; column++) {
      if (modules.get(row, column)) squares.push(`M${column + QUIET_ZONE} ${row + QUIET_ZONE}h1v1h-1z`)
    }
  }
  return { size: modules.size + 2 * QUIET_ZONE, path: squares.join('') }
}
