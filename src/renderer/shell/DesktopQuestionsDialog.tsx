import { useState } from 'react'
import { lacksDesktopStep, withSetupCompleted } from '#shared/settings/needs-setup'
import { useI18n } from '../base/i18n'
import { useSettings, useSettingsDraft } from '../base/settings-draft/settings'
import { useSnapshot } from '../base/snapshots'
import { DesktopQuestions } from '../hotkeys/DesktopQuestions'
import { Button } from '../widgets/Button'
import { Dialog } from '../widgets/Dialog'

/** For those who did the setup on another desktop, once: here none of their keys works before. */
export function DesktopQuestionsDialog() {
  const isAskedByDesktop = useSnapshot(({ permissions }) => permissions.isAskedByDesktop)
  return useSettings(lacksDesktopStep) && isAskedByDesktop && <LateStep />
}

function LateStep() {
  const { t } = useI18n()
  const draft = useSettingsDraft()
  const isAllowed = useSnapshot(({ permissions }) => permissions.accessibility === 'granted')
  const [wasAllowed] = useState(isAllowed)
  if (wasAllowed) return null
  const end = () => draft.edit(settings => withSetupCompleted(settings, true))
  return (
    <Dialog
      title={t('桌面会先问你')}
      onClose={end}
      actions={
        <Button variant={isAllowed ? 'primary' : 'ghost'} onClick={end}>
          {isAllowed ? t('完成') : t('以后再说')}
        </Button>
      }
    >
      <p>{t('允许之后：')}</p>
      <DesktopQuestions />
      {!isAllowed && <p>{t('以后也可以在设置的「通用」里允许。')}</p>}
    </Dialog>
  )
}
