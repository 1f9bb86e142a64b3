/*
 * Shows the open-source notices in a dialog as one selectable text: the translated statement
 * first, then a line for each package entry.
 */
import { X } from 'lucide-react'
import { useI18n } from '../../base/i18n'
import { Dialog } from '../../widgets/Dialog'
import { IconButton } from '../../widgets/IconButton'
import { OPEN_SOURCE_NOTICES } from './open-source-notices'
import './OpenSourceNoticeDialog.css'

export function OpenSourceNoticeDialog({ onClose }: { onClose: () => void }) {
  const { t } = useI18n()
  const { statementParagraphs, sections } = OPEN_SOURCE_NOTICES
  // Flattens the sections in their order. Their grouping isn't shown, and a package listed in two
  // sections appears twice.
  const packages = sections.flatMap(section => section.packages)
  // The empty entry becomes a blank line between the two parts when joined. The `pre` element
  // below preserves these line breaks.
  const text = [
    ...statementParagraphs.map(paragraph => t(paragraph)),
    '',
    ...packages.map(({ name, version, license }) => `${name} ${version} — ${license}`),
  ].join('\n')
  return (
    <Dialog
      isWide
      title={t('开源软件声明')}
      onClose={onClose}
      tools={
        <IconButton label={t('关闭开源软件声明')} onClick={onClose}>
          <X />
        </IconButton>
      }
    >
      <p className="open-source__thanks">{t('感谢所有开源项目与贡献者。')}</p>
      <pre className="open-source__list selectable">{text}</pre>
    </Dialog>
  )
}
