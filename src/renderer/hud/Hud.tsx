import { hudStatus } from '#shared/hud-status'
import type { AppSnapshot } from '#shared/records/snapshot'
import { useI18n } from '../shell/i18n'
import './Hud.css'

/** What the running dictation does, in a pill above the application that will get the text. */
export function Hud({ snapshot }: { snapshot: AppSnapshot | null }) {
  const { t } = useI18n()
  if (!snapshot) return null
  const { visualState, mainText, statusText } = hudStatus(snapshot, t)
  return (
    <div className="hud" role={visualState === 'error' ? 'alert' : 'status'} data-state={visualState}>
      {mainText || statusText}
    </div>
  )
}
