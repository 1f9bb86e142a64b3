import { useMemo } from 'react'
import { useI18n } from '../base/i18n'
import { qrToSvgPath } from './qr-code'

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
