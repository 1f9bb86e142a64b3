import { X } from 'lucide-react'
import { type CapsuleFilter, NOTE_COLOR_FILTERS } from '#shared/notes/colors'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { ColorDot, NOTE_COLOR_NAMES } from '../widgets/ColorDot'
import { IconButton } from '../widgets/IconButton'

export function CapsuleHeader({ filter }: { filter: CapsuleFilter }) {
  const api = useDesktopApi()
  const { t } = useI18n()
  return (
    <header className="capsule-header">
      {NOTE_COLOR_FILTERS.map(color => (
        <IconButton
          key={color}
          label={t(color === 'all' ? '全部' : NOTE_COLOR_NAMES[color])}
          isPressed={color === filter}
          onClick={() => void api.setCapsuleFilter(color)}
        >
          <ColorDot color={color} />
        </IconButton>
      ))}
      <IconButton className="capsule-header__close" label={t('关闭')} onClick={() => void api.hideCapsule()}>
        <X />
      </IconButton>
    </header>
  )
}
