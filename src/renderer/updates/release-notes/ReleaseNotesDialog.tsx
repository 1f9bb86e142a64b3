/*
 * Connects the release notes' state with the dialog that shows it. `useReleaseNotes` holds the
 * selected version, the list and the notes by version; the dialog draws them and passes back
 * selections, retries and covers that failed to load. A note is an object once it is loaded and a
 * word before that or after a failure, so its type decides between the article and the status
 * text. The list and the note load independently, and the list appears only if it offers more than
 * one version.
 */
import { ExternalLink, X } from 'lucide-react'
import { useRef } from 'react'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { Dialog } from '../../widgets/Dialog'
import { IconButton } from '../../widgets/IconButton'
import { ReleaseArticle } from './ReleaseArticle'
import { ReleaseVersions } from './ReleaseVersions'
import { useReleaseNotes } from './useReleaseNotes'
import './ReleaseNotesDialog.css'

interface ReleaseNotesDialogProps {
  initialVersion: string
  onClose: () => void
}

/** Shows the release notes of a version, and a list to select other versions. */
export function ReleaseNotesDialog({ initialVersion, onClose }: ReleaseNotesDialogProps) {
  const api = useDesktopApi()
  const { t } = useI18n()
  const { version, index, notes, load, select, hideCover } = useReleaseNotes(initialVersion)
  const closeButton = useRef<HTMLButtonElement>(null)
  // Uses the version selected now, which may no longer be `initialVersion`.
  const openChangelog = () => void api.openChangelog(version)
  // A version has no entry until its first `note.load`, which is sent after the first render, so a
  // missing entry counts as loading.
  const note = notes[version] ?? 'loading'

  return (
    <Dialog
      isWide
      title={t('更新说明')}
      onClose={onClose}
      initialFocus={closeButton}
      tools={
        <>
          <IconButton label={t('在浏览器中打开')} onClick={openChangelog}>
            <ExternalLink />
          </IconButton>
          <IconButton label={t('关闭')} onClick={onClose}>
            <X />
          </IconButton>
        </>
      }
      actions={
        <>
          <Button variant="ghost" onClick={openChangelog}>
            {t('查看完整更新日志')}
          </Button>
          <Button ref={closeButton} variant="primary" onClick={onClose}>
            {t('知道了')}
          </Button>
        </>
      }
    >
      <div className="release-notes">
        {index && index.length > 1 && <ReleaseVersions index={index} selected={version} onSelect={select} />}
        {typeof note === 'object' ? (
          <ReleaseArticle key={version} note={note} onCoverMissing={() => hideCover(note)} />
        ) : (
          <div className="release-notes__status" role="status">
            <p>{t(note === 'loading' ? '加载中...' : '无法加载更新说明')}</p>
            {note === 'failed' && <Button onClick={load}>{t('重试')}</Button>}
          </div>
        )}
      </div>
    </Dialog>
  )
}
