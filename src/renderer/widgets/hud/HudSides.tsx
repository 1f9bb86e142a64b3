// Elements left and right of the pill's centre, which stays in place, since all have the same width.
import { RotateCw, Smartphone, Watch } from 'lucide-react'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import './HudSides.css'

export function HudSpacer() {
  return <span className="hud-side" aria-hidden />
}

/** A button that ends the dictation like the second press of the hotkey: its text is kept. */
export function HudStopButton() {
  const api = useDesktopApi()
  const { t } = useI18n()
  const name = t('完成听写')
  const stop = () =>
    api.stopSession().catch(error => console.warn('[nuv-renderer] stop session from HUD failed:', error))
  return (
    <button type="button" className="hud-side hud-side--button" aria-label={name} title={name} onClick={stop}>
      <StopIcon />
    </button>
  )
}

/** A picture of the stop button, for previews of the HUD. */
export function HudStopPreview() {
  return (
    <span className="hud-side hud-side--button">
      <StopIcon />
    </span>
  )
}

/** The stop icon without a button, for times when the user can't stop the dictation in the HUD. */
export function HudStopIcon() {
  return (
    <span className="hud-side" aria-hidden>
      <StopIcon />
    </span>
  )
}

const StopIcon = () => (
  <svg viewBox="0 0 14 14" width={14} aria-hidden>
    <rect x={2} y={2} width={10} height={10} rx={2} fill="currentColor" />
  </svg>
)

export function HudRetryButton() {
  const api = useDesktopApi()
  const { t } = useI18n()
  async function retry() {
    const result = await api.retryRealtimePolish().catch(error => ({ ok: false as const, reason: error }))
    if (result?.ok === false) console.info('[nuv-renderer] retry realtime polish →', result.reason)
  }
  return (
    <button
      type="button"
      className="hud-side hud-side--button"
      aria-label={t('重试整理')}
      onClick={() => void retry()}
    >
      <RotateCw size={15} strokeWidth={2.2} aria-hidden />
    </button>
  )
}

export function HudMicrophoneMark({ kind }: { kind: 'phone' | 'watch' }) {
  const { t } = useI18n()
  const [name, Icon] = kind === 'watch' ? [t('手表麦克风'), Watch] : [t('手机麦克风'), Smartphone]
  return (
    <span className="hud-side" role="img" aria-label={name} title={name}>
      <Icon size={15} strokeWidth={2} aria-hidden />
    </span>
  )
}
