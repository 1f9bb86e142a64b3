import { create } from 'qrcode'
import { useMemo } from 'react'
import { useI18n } from '../base/i18n'

/** Width of the empty margin that scanners need around a QR code, in modules. */
const QUIET_ZONE = 4

export function PairingQrCode({ url }: { url: string }) {
  const { t } = useI18n()
  const { size, path } = useMemo(() => qrToSvgPath(url), [url])
  return (
    <svg
      className="phone-mic-qr"
      viewBox={`0 0 ${size} ${size}`}
      role="img"
      aria-label={t('配对二维码')}
      shapeRendering="crispEdges"
    >
      <rect className="phone-mic-qr__surface" width={size} height={size} />
      <path className="phone-mic-qr__modules" d={path} />
    </svg>
  )
}

/** The dark modules of a text's QR code as an SVG path, in a square whose sides are `size` units long. */
function qrToSvgPath(text: string): { size: number; path: string } {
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
