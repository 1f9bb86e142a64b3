// Rows for the user's devices: those that are signed in, and phones and watches that serve as microphones.
import { Laptop, type LucideIcon, Monitor, Smartphone, Watch } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import type { Translate } from '#shared/i18n/translate'
import { ControlHint } from './control-hint'
import './devices.css'
import './form.css'

interface Platform {
  name: string
  Icon: LucideIcon
}

const PLATFORMS: Record<string, Platform> = {
  darwin: { name: 'Mac', Icon: Laptop },
  win32: { name: 'Windows 电脑', Icon: Monitor },
  linux: { name: 'Linux 电脑', Icon: Monitor },
  ios: { name: 'iPhone', Icon: Smartphone },
  watchos: { name: 'Apple Watch', Icon: Watch },
}
const UNKNOWN: Platform = { name: '未知设备', Icon: Monitor }

const platformNamed = (name: string | null | undefined) => PLATFORMS[name ?? ''] ?? UNKNOWN

interface DeviceRowProps {
  /** Selects the icon. `null`: unknown device. `undefined`: no icon, since all devices are of one kind. */
  platform?: string | null
  name: ReactNode
  details: string
  /** Buttons for the device. */
  children?: ReactNode
}

export function DeviceRow({ platform, name, details, children }: DeviceRowProps) {
  const textId = useId()
  const { Icon } = platformNamed(platform)
  return (
    <div className="setting-row">
      {platform !== undefined && <Icon className="device-icon" size={18} aria-hidden />}
      <div id={textId} className="setting-row__info">
        <span className="setting-row__label">{name}</span>
        <span className="setting-row__hint">{details}</span>
      </div>
      <ControlHint value={textId}>{children}</ControlHint>
    </div>
  )
}

export function platformDisplayName(platform: string | null, t: Translate): string {
  return t(platformNamed(platform).name)
}

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS
const DAY_MS = 24 * HOUR_MS

/** How long ago a device was last active, to fit into a sentence. After a week it is the date instead. */
export function lastSeenText(lastSeenAt: string, t: Translate, dateLocale: string): string {
  const age = Date.now() - Date.parse(lastSeenAt)
  if (Number.isNaN(age)) return ''
  // Times in the future count as "just now", too: another computer's clock may be ahead of this one's.
  if (age < MINUTE_MS) return t('刚刚')
  if (age < HOUR_MS) return t('{{n}} 分钟前', { n: Math.floor(age / MINUTE_MS) })
  if (age < DAY_MS) return t('{{n}} 小时前', { n: Math.floor(age / HOUR_MS) })
  if (age < 7 * DAY_MS) return t('{{n}} 天前', { n: Math.floor(age / DAY_MS) })
  return new Date(lastSeenAt).toLocaleDateString(dateLocale, { dateStyle: 'medium' })
}
