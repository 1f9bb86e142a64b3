/*
 * Wraps the desktop's permission questions in an introduction and, while lacksDesktopPermission
 * holds for the snapshot, a hint that permission can also be given later in the settings.
 */
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { DesktopQuestions } from '../../hotkeys/DesktopQuestions'
import { lacksDesktopPermission } from '../../hotkeys/lacks-desktop-permission'

export function DesktopStep() {
  const { t } = useI18n()
  const lacksPermission = useSnapshot(lacksDesktopPermission)
  return (
    <>
      <p className="setup__intro">{t('允许之后：')}</p>
      <DesktopQuestions />
      {lacksPermission && <p className="setup__hint">{t('以后也可以在设置的「通用」里允许。')}</p>}
    </>
  )
}
