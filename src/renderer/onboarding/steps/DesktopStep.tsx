import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { DesktopQuestions } from '../../hotkeys/DesktopQuestions'

export function DesktopStep() {
  const { t } = useI18n()
  const isAllowed = useSnapshot(({ permissions }) => permissions.accessibility === 'granted')
  return (
    <>
      <p className="setup__intro">{t('允许之后：')}</p>
      <DesktopQuestions />
      {!isAllowed && <p className="setup__hint">{t('以后也可以在设置的「通用」里允许。')}</p>}
    </>
  )
}
