/*
 * Takes one term at a time and passes it to `onAdd`, keeping only the typed text as its own state.
 * Pasted text with several lines skips the field and goes to `onPasteLines`.
 */
import { X } from 'lucide-react'
import { type ClipboardEvent, type FormEvent, type KeyboardEvent, useRef, useState } from 'react'
import { MAX_DICTIONARY_TERM_CHARS } from '#shared/dictionary/terms'
import { useI18n } from '../base/i18n'
import { Button } from '../widgets/Button'
import { IconButton } from '../widgets/IconButton'
import '../widgets/form.css'
import './DictionaryComposer.css'

/** From this length on, the field shows how many characters are used. */
const COUNTED_LENGTH = 24

interface DictionaryComposerProps {
  /** Adds a term. Returns whether the dictionary has it now. */
  onAdd: (text: string) => boolean
  onPasteLines: (text: string) => void
}

/** The field in which the user adds one term after another. */
export function DictionaryComposer({ onAdd, onPasteLines }: DictionaryComposerProps) {
  const { t } = useI18n()
  const [text, setText] = useState('')
  const field = useRef<HTMLInputElement>(null)
  // Measured without spaces at the ends, so text of spaces alone cannot be submitted, yet it still
  // shows the clear button.
  const { length } = text.trim()

  const clear = () => {
    setText('')
    field.current!.focus()
  }
  const submit = (event: FormEvent) => {
    // Keeps the browser from submitting the form and reloading the page.
    event.preventDefault()
    // A refused term stays in the field, so that the user can correct it.
    if (onAdd(text)) clear()
  }
  const handleKey = (event: KeyboardEvent) => {
    // During composition Escape belongs to the input method. With an empty field the key is left
    // alone, so that an outer handler can use it.
    if (event.key !== 'Escape' || !text || event.nativeEvent.isComposing) return
    event.preventDefault()
    setText('')
  }
  const handlePaste = (event: ClipboardEvent) => {
    const pasted = event.clipboardData.getData('text/plain')
    // A single-line paste takes the browser's normal way. A line break anywhere, even just at the
    // end, sends the whole text to `onPasteLines`, because a one-line input would drop the breaks
    // and run the terms together.
    if (!/[\r\n]/.test(pasted)) return
    event.preventDefault()
    onPasteLines(pasted)
  }

  return (
    <form className="dictionary-composer" onSubmit={submit}>
      <div className="dictionary-composer__field">
        <input
          ref={field}
          className="setting-input setting-input--full"
          value={text}
          maxLength={MAX_DICTIONARY_TERM_CHARS}
          placeholder={t('添加热词或专有名词，按回车确认')}
          aria-label={t('添加热词或专有名词，按回车确认')}
          onChange={event => setText(event.target.value)}
          onKeyDown={handleKey}
          onPaste={handlePaste}
        />
        {text && (
          <span className="dictionary-composer__end">
            {length >= COUNTED_LENGTH && `${length}/${MAX_DICTIONARY_TERM_CHARS}`}
            <IconButton label={t('清空输入')} onClick={clear}>
              <X />
            </IconButton>
          </span>
        )}
      </div>
      <Button type="submit" variant="primary" disabled={length === 0}>
        {t('添加')}
      </Button>
    </form>
  )
}
