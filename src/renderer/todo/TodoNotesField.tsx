import { useState } from 'react'
import { mergePlainNotes, parseTodoNotes } from '#shared/todo/notes'
import { useI18n } from '../base/i18n'

interface TodoNotesFieldProps {
  /** All notes, including the lines of the subtasks, which the field doesn't show. */
  notes: string
  onEdit: (notes: string) => void
}

export function TodoNotesField({ notes, onEdit }: TodoNotesFieldProps) {
  const { t } = useI18n()
  // A line that becomes a subtask stays in the field until the field loses the focus. Otherwise it would
  // disappear at its first letter, while the user is still typing it.
  const [writing, setWriting] = useState<{ before: string; text: string } | null>(null)
  const current = writing && mergePlainNotes(writing.before, writing.text) === notes ? writing : null
  const write = (text: string) => {
    const before = current?.before ?? notes
    setWriting({ before, text })
    onEdit(mergePlainNotes(before, text))
  }
  return (
    <label>
      {t('备注')}
      <textarea
        className="setting-textarea"
        rows={4}
        value={current?.text ?? parseTodoNotes(notes).plainNotes}
        onChange={event => write(event.target.value)}
        onBlur={() => setWriting(null)}
      />
    </label>
  )
}
