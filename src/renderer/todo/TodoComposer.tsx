/*
 * Renders the one-line form for a sentence and the hints around it. The text and phase belong to
 * the page: typing goes out through onInput, comes back as composer, and composerStatus turns it
 * into the one status that decides between shortcut hint, submit button and spinner. The input's
 * ref also comes from the page, which focuses the field when asked to open the composer.
 */
import { ArrowUp, Sparkles } from 'lucide-react'
import { type FormEvent, type RefObject, useEffect } from 'react'
import { MAX_INFERENCE_TEXT_CHARACTERS } from '#shared/todo/limits'
import { useI18n } from '../base/i18n'
import { IconButton } from '../widgets/IconButton'
import { IS_MAC } from '../widgets/platform'
import { Spinner } from '../widgets/Spinner'
import { useWindowEvent } from '../widgets/useWindowEvent'
import { composerStatus, type TodoComposerState } from './page-state'
import './TodoComposer.css'

interface TodoComposerProps {
  field: RefObject<HTMLInputElement | null>
  composer: TodoComposerState
  onInput: (text: string) => void
  onSubmit: () => void
}

/** The field for a sentence, from which to-dos are made. */
export function TodoComposer({ field, composer, onInput, onSubmit }: TodoComposerProps) {
  const { t } = useI18n()
  const status = composerStatus(composer, MAX_INFERENCE_TEXT_CHARACTERS)
  const isSubmitting = status === 'submitting'
  // Focuses the field for the next sentence, unless the user is already typing in another field.
  useEffect(() => {
    // The field is disabled while a sentence is submitted and so can't keep the focus. This also
    // runs when the composer first appears.
    const isWritingElsewhere = document.activeElement?.matches('input, textarea')
    if (!isSubmitting && !isWritingElsewhere) field.current!.focus()
  }, [isSubmitting, field])
  useWindowEvent('keydown', event => {
    // The listener is on the whole window, so a hidden composer must leave the key alone.
    if (!isComposerKey(event) || !field.current!.checkVisibility()) return
    event.preventDefault()
    field.current!.focus()
    // Selects the old text, so that typing replaces it.
    field.current!.select()
  })
  const submit = (event: FormEvent) => {
    event.preventDefault()
    onSubmit()
  }

  return (
    <div className="todo-composer">
      <form className="todo-composer__form" onSubmit={submit}>
        <Sparkles aria-hidden />
        <input
          ref={field}
          value={composer.phase === 'unrestored' ? '' : composer.text}
          disabled={isSubmitting}
          placeholder={t('接下来要做什么？')}
          aria-label={t('接下来要做什么？')}
          aria-keyshortcuts={IS_MAC ? 'Meta+K' : 'Control+K'}
          onChange={event => onInput(event.target.value)}
        />
        {status === 'shortcut' && <kbd>{IS_MAC ? '⌘K' : 'Ctrl K'}</kbd>}
        {(status === 'ready' || status === 'too_long') && (
          <IconButton type="submit" label={t('创建待办')} disabled={status === 'too_long'}>
            <ArrowUp />
          </IconButton>
        )}
        {isSubmitting && <Spinner />}
      </form>
      {isSubmitting && (
        <p className="todo-composer__status" role="status">
          {t('正在整理待办…')}
        </p>
      )}
    </div>
  )
}

function isComposerKey({ key, code, metaKey, ctrlKey, altKey, shiftKey }: KeyboardEvent): boolean {
  // Exactly one of the two modifiers may be held: Ctrl+Command+K matches on no platform.
  const hasModifier = IS_MAC ? metaKey && !ctrlKey : ctrlKey && !metaKey
  // Ctrl+K or Command+K focuses the field. On keyboards without Latin letters, the key's position counts.
  const isK = /^[a-z]$/i.test(key) ? key.toLowerCase() === 'k' : code === 'KeyK'
  return hasModifier && !altKey && !shiftKey && isK
}
