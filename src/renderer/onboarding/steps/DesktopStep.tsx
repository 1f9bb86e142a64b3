import { useI18n } from '../../base/i18n'
import { DesktopQuestions } from '../../hotkeys/DesktopQuestions'

export function DesktopStep() {
  const { t } = useI18n()
  return (
    <>
      <p className="setup__intro">{t('允许之后：')}</p>
      <DesktopQuestions />
    </>
  )
}
