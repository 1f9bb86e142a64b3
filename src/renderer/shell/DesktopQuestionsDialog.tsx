import { useState } from 'react'
import { lacksDesktopStep, withSetupCompleted } from '#shared/settings/needs-setup'
import { useI18n } from '../base/i18n'
import { useSettings, useSettingsDraft } from '../base/settings-draft/settings'
import { useSnapshot } from '../base/snapshots'
import { DesktopQuestions } from '../hotkeys/DesktopQuestions'
import { lacksDesktopPermission } from '../hotkeys/lacks-desktop-permission'
import { Button } from '../widgets/Button'
import { Dialog } from '../widgets/Dialog'

/**
 * Shown once to users who did the set-up on another desktop: this one still has to allow Nuvra to receive
 * hotkeys or to insert text.
 */
export function DesktopQuestionsDialog() {
  const { t } = useI18n()
  const draft = useSettingsDraft()
  const isDue = useSettings(lacksDesktopStep)
  const lacksPermission = useSnapshot(lacksDesktopPermission)
  // Once it is open, the dialog stays after the permission was given, to show that everything works.
  const [wasLacking, setWasLacking] = useState(false)
  if (isDue && lacksPermission && !wasLacking) setWasLacking(true)
  if (!isDue || !wasLacking) return null

  const end = () => draft.edit(settings => withSetupCompleted(settings, true))
  return (
    <Dialog
      title={t('桌面会先问你')}
      onClose={end}
      actions={
        <Button variant={lacksPermission ? 'ghost' : 'primary'} onClick={end}>
          {lacksPermission ? t('以后再说') : t('完成')}
        </Button>
      }
    >
      <p>{t('允许之后：')}</p>
      <DesktopQuestions />
      {lacksPermission && <p>{t('以后也可以在设置的「通用」里允许。')}</p>}
    </Dialog>
  )
}
