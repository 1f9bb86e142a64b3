import { ArrowLeft, Check } from 'lucide-react'
import type { ReactNode } from 'react'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { useNoteSaveStatus } from '../saving/useNoteSave'
import './NoteHeader.css'

interface NoteHeaderProps {
  sessionId: string
  isInTrash: boolean
  onLeave: () => void
  /** Buttons for actions on the note. */
  children: ReactNode
}

export function NoteHeader({ sessionId, isInTrash, onLeave, children }: NoteHeaderProps) {
  const { t } = useI18n()
  return (
    <header className="note-header">
      <Button size="sm" variant="ghost" aria-label={t('返回笔记')} onClick={onLeave}>
        <ArrowLeft aria-hidden />
        {isInTrash ? t('回收站') : t('返回笔记')}
      </Button>
      <span className="note-header__status">
        {isInTrash ? t('只读预览') : <SaveStatus sessionId={sessionId} />}
      </span>
      {children}
    </header>
  )
}

const STATUS_TEXTS = { saving: '保存中…', dirty: '未保存', saved: '已保存' }

function SaveStatus({ sessionId }: { sessionId: string }) {
  const { t } = useI18n()
  const status = useNoteSaveStatus(sessionId, each => each)
  return (
    <>
      {status === 'saved' && <Check aria-hidden />}
      {t(STATUS_TEXTS[status])}
    </>
  )
}
