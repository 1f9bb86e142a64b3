/*
 * Edits the title of a conversation in place. Submitting trims the text, waits for `onSave` and
 * then calls `onClose`; cancelling calls `onClose` alone, so the parent is what removes the form.
 */
import { Check, X } from 'lucide-react'
import { type FormEvent, useEffect, useRef, useState } from 'react'
import { useI18n } from '../../base/i18n'
import { IconButton } from '../../widgets/IconButton'

interface ConversationTitleFormProps {
  title: string
  /** Saves the new title. The promise resolves even when saving has failed. */
  onSave: (title: string) => Promise<void>
  onClose: () => void
}

export function ConversationTitleForm({ title, onSave, onClose }: ConversationTitleFormProps) {
  const { t } = useI18n()
  // Takes `title` as it is on mounting. A title that changes later doesn't overwrite what the user
  // has typed.
  const [written, setWritten] = useState(title)
  const [isSaving, setSaving] = useState(false)
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => field.current!.select(), [])
  const save = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // A blank title isn't saved: the form just closes and the old title stays. ' Trip ' is saved
    // as 'Trip'.
    if (written.trim()) {
      setSaving(true)
      await onSave(written.trim())
    }
    onClose()
  }
  // Escape closes without saving, except while an input method is composing, where the key belongs
  // to the composition.
  return (
    <form className="agent-history__rename" onSubmit={event => void save(event)}>
      <input
        ref={field}
        value={written}
        maxLength={255}
        disabled={isSaving}
        placeholder={t('未命名对话')}
        aria-label={t('对话标题')}
        onChange={event => setWritten(event.target.value)}
        onKeyDown={event => event.key === 'Escape' && !event.nativeEvent.isComposing && onClose()}
      />
      <IconButton type="submit" label={t('保存标题')} disabled={isSaving}>
        <Check />
      </IconButton>
      <IconButton label={t('取消重命名')} disabled={isSaving} onClick={onClose}>
        <X />
      </IconButton>
    </form>
  )
}
