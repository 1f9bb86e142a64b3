/*
 * Shows one term of the dictionary, either as text with its buttons or as an editor, and next to
 * it the switch that enables the term. The edited text lives in the store: each change goes out as
 * `rowEdit.update` and returns through the list as `editedText`, whose null or string value picks
 * between the two forms. Saving, removing and toggling go through the actions, which find the term
 * by its key.
 */
import { Pencil, Trash2 } from 'lucide-react'
import { type FormEvent, type KeyboardEvent, type MouseEvent, memo, useEffect, useRef } from 'react'
import { MAX_DICTIONARY_TERM_CHARS } from '#shared/dictionary/terms'
import type { UserDictionaryEntry } from '#shared/settings/schema'
import { useI18n } from '../base/i18n'
import { Button, PlainButton } from '../widgets/Button'
import { IconButton } from '../widgets/IconButton'
import { Switch } from '../widgets/Switch'
import { Tooltip } from '../widgets/Tooltip'
import type { DictionaryActions } from './dictionary-actions'
import type { DictionaryViewStore } from './dictionary-view-state'
import '../widgets/form.css'
import './DictionaryRow.css'

interface DictionaryRowProps {
  /**
   * Derived from the spelling by `dictionaryTermKey`, so a term saved with another spelling can
   * get another key.
   */
  termKey: string
  entry: UserDictionaryEntry
  /** Text in the editor of this row, `null` while the row isn't being edited. */
  editedText: string | null
  isRecent: boolean
  store: DictionaryViewStore
  actions: Pick<DictionaryActions, 'remove' | 'toggle' | 'saveEdit'>
}

/**
 * `memo` compares props by identity, so `entry`, `store` and `actions` must stay the same objects
 * between renders. Then typing in one editor renders that row again and skips the others, whose
 * `editedText` stays null.
 */
export const DictionaryRow = memo(function DictionaryRow(props: DictionaryRowProps) {
  const { termKey, entry, editedText, isRecent, store, actions } = props
  const { canonical, enabled } = entry
  const { t } = useI18n()
  const row = useRef<HTMLLIElement>(null)
  // Runs on mount too, which matters for a row that is rendered just because it is highlighted.
  // The `li` is there in both forms, so the ref is set by now, and 'nearest' doesn't scroll if the
  // row is already in view.
  useEffect(() => {
    if (isRecent) row.current!.scrollIntoView({ block: 'nearest' })
  }, [isRecent])
  const edit = () => void store.send({ type: 'rowEdit.start', key: termKey, value: canonical })

  return (
    <li ref={row} className="dictionary-row" data-enabled={enabled} data-recent={isRecent}>
      {editedText === null ? (
        <>
          <Tooltip content={t('双击编辑')}>
            <PlainButton
              className="dictionary-row__term"
              // A mouse needs a double click to edit a term, a key one press (its click has `detail` 0).
              onClick={event => event.detail !== 1 && edit()}
              // Keeps the tooltip from opening on focus: for keyboard users it would cover the next term.
              onFocus={event => event.preventDefault()}
            >
              {canonical}
            </PlainButton>
          </Tooltip>
          <span className="dictionary-row__actions">
            <IconButton label={t('编辑')} onClick={edit}>
              <Pencil />
            </IconButton>
            <IconButton label={t('删除')} onClick={() => actions.remove(termKey)}>
              <Trash2 />
            </IconButton>
          </span>
        </>
      ) : (
        <DictionaryRowEditor
          text={editedText}
          onChange={value => store.send({ type: 'rowEdit.update', value })}
          onSave={() => actions.saveEdit(termKey)}
          onCancel={() => store.send({ type: 'rowEdit.cancelIf', key: termKey })}
        />
      )}
      <Tooltip content={t('停用后，你的其他电脑上会删除该词条')}>
        <span className="dictionary-row__switch">
          <Switch checked={enabled} ariaLabel={t('启用')} onChange={next => actions.toggle(termKey, next)} />
        </span>
      </Tooltip>
    </li>
  )
})

interface DictionaryRowEditorProps {
  text: string
  onChange: (text: string) => void
  onSave: () => void
  onCancel: () => void
}

/**
 * The field is controlled by its parent and saves on blur, so leaving it keeps the edit; Escape
 * and the cancel button discard it. Enter followed by a blur can call `onSave` twice, so the
 * handler must tolerate an edit that has already ended.
 */
function DictionaryRowEditor({ text, onChange, onSave, onCancel }: DictionaryRowEditorProps) {
  const { t } = useI18n()
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    onSave()
  }
  const handleKey = (event: KeyboardEvent) => {
    // While an input method is composing, Escape belongs to it and must not throw away the whole
    // edit.
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
    event.preventDefault()
    onCancel()
  }
  // Pressing a button keeps the focus in the field: its blur event would save the edit before the click.
  const keepFocus = (event: MouseEvent) => event.preventDefault()
  return (
    <form className="dictionary-row__editor" onSubmit={submit}>
      <input
        className="setting-input"
        // biome-ignore lint/a11y/noAutofocus: the user has just chosen to edit this term
        autoFocus
        value={text}
        maxLength={MAX_DICTIONARY_TERM_CHARS}
        aria-label={t('编辑')}
        onChange={event => onChange(event.target.value)}
        onFocus={event => event.target.select()}
        onBlur={onSave}
        onKeyDown={handleKey}
      />
      <Button type="submit" size="sm" variant="primary" onMouseDown={keepFocus}>
        {t('保存')}
      </Button>
      <Button size="sm" variant="ghost" onMouseDown={keepFocus} onClick={onCancel}>
        {t('取消')}
      </Button>
    </form>
  )
}
