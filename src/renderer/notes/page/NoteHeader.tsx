import { ArrowLeft, Check } from 'lucide-react'
import type { ReactNode } from 'react'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import type { NoteSaveStatus } from '../saving/save-queue'
import './NoteHeader.css'

interface NoteHeaderProps {
  status: NoteSaveStatus | 'read-only'
  onLeave: () => void
  /** What can be done with the note. */
  children: ReactNode
}

const STATUS_TEXTS = { saving: '保存中…', dirty: '未保存', saved: '已保存', 'read-only': '只读预览' }

export function NoteHeader({ status, onLeave, children }: NoteHeaderProps) {
  const { t } = useI18n()
  return (
    <header className="note-header">
      <Button size="sm" variant="ghost" aria-label={t('返回笔记')} onClick={onLeave}>
        <ArrowLeft aria-hidden />
        {status === 'read-only' ? t('回收站') : t('返回笔记')}
      </Button>
      <span className="note-header__status">
        {status === 'saved' && <Check aria-hidden />}
        {t(STATUS_TEXTS[status])}
      </span>
      {children}
    </header>
  )
}
