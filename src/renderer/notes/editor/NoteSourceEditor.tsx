import type { KeyboardEvent } from 'react'
import { useI18n } from '../../base/i18n'
import './NoteSourceEditor.css'

interface NoteSourceEditorProps {
  value: string
  onChange: (text: string) => void
}

/** A note as the Markdown that it is written in. */
export function NoteSourceEditor({ value, onChange }: NoteSourceEditorProps) {
  const { t } = useI18n()
  const indent = (event: KeyboardEvent) => {
    if (event.key !== 'Tab' || event.metaKey || event.ctrlKey || event.altKey) return
    event.preventDefault()
    // As typed text, so that it can be undone.
    document.execCommand('insertText', false, '  ')
  }
  return (
    <textarea
      className="hv__note-source"
      spellCheck={false}
      aria-label={t('源码')}
      placeholder={t('开始编辑笔记…')}
      value={value}
      onChange={event => onChange(event.target.value)}
      onKeyDown={indent}
    />
  )
}
