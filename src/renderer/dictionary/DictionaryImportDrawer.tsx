/*
 * Collects many terms as text and previews what importing them would do. The text, the drag state
 * and the progress of reading a file live in the view store, so typing sends an event and the new
 * text comes back through `drawer`. The import itself is left to `actions`, started by the button,
 * by a key combination or by dropping a file. The preview parses the same text and changes
 * nothing.
 */
import { type DragEvent, type KeyboardEvent, useEffect, useMemo, useRef } from 'react'
import { mergeDictionaryImport, parseDictionaryImportText } from '#shared/dictionary/import'
import type { Translate } from '#shared/i18n/translate'
import type { UserDictionary } from '#shared/settings/schema'
import { useI18n } from '../base/i18n'
import { Button } from '../widgets/Button'
import { useBorrowedFocus } from '../widgets/useBorrowedFocus'
import type { DictionaryActions } from './dictionary-actions'
import type { DictionaryViewStore, ImportDrawer } from './dictionary-view-state'
import '../widgets/form.css'
import './DictionaryImportDrawer.css'

interface DictionaryImportDrawerProps {
  drawer: ImportDrawer
  /**
   * Used only for the preview, to tell new terms from those the dictionary already has.
   */
  entries: UserDictionary
  store: DictionaryViewStore
  actions: Pick<DictionaryActions, 'importText' | 'importDroppedFile' | 'chooseFile'>
}

/** Imports many terms at once: typed, pasted or from a file. */
export function DictionaryImportDrawer({ drawer, entries, store, actions }: DictionaryImportDrawerProps) {
  const { t } = useI18n()
  const { text, drag, fileImport, focusSeq } = drawer
  const field = useRef<HTMLTextAreaElement>(null)
  useBorrowedFocus(field)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new number requests the focus
  useEffect(() => field.current!.focus(), [focusSeq])
  // Parsing and merging go through the whole text and dictionary, so the result is kept across
  // renders that change neither, such as those during a drag. `t` is a dependency because the
  // result is translated text.
  const preview = useMemo(() => previewOf(text, entries, t), [text, entries, t])
  const isBlank = text.trim() === ''
  const isReading = fileImport === 'reading'
  const close = () => void store.send({ type: 'importDrawer.close' })

  const handleKey = (event: KeyboardEvent) => {
    // While an input method is composing, Enter and Escape belong to it and must neither import
    // nor close.
    if (event.nativeEvent.isComposing) return
    const isImport = event.key === 'Enter' && (event.ctrlKey || event.metaKey) && !isBlank
    // A plain Enter leaves here and adds a new line as usual. So does Ctrl+Enter or Cmd+Enter
    // while the text is blank.
    if (!isImport && event.key !== 'Escape') return
    event.preventDefault()
    if (isImport) actions.importText(text)
    else close()
  }

  // Until the drop, the browser reveals only the types of the dragged data and not the files, so
  // the type is what can be checked. Dragged text is left to the text area.
  const holdsFile = (event: DragEvent) => event.dataTransfer.types.includes('Files')
  const handleDragOver = (event: DragEvent) => {
    if (!holdsFile(event)) return
    // Cancelling this event is what allows a drop here; without it the browser would not send the
    // drop event for the file.
    event.preventDefault()
    store.send({ type: 'importDrawer.drag', drag: 'over' })
  }
  const handleDragLeave = ({ currentTarget, relatedTarget }: DragEvent) => {
    // This event also fires when the pointer moves onto a child element, which would make the
    // highlight flicker. `relatedTarget` is the element being entered; it can be `null` when the
    // pointer leaves the window, and that counts as leaving.
    if (currentTarget.contains(relatedTarget as Node | null)) return
    store.send({ type: 'importDrawer.drag', drag: 'idle' })
  }
  const handleDrop = (event: DragEvent) => {
    if (!holdsFile(event)) return
    // Keeps the browser from opening the dropped file itself.
    event.preventDefault()
    // A drop is not followed by a dragleave event, so the highlight has to be removed here.
    store.send({ type: 'importDrawer.drag', drag: 'idle' })
    // Takes the first file and ignores the others; the list may also be empty.
    const [file] = event.dataTransfer.files
    if (file) void actions.importDroppedFile(file)
  }

  return (
    <section
      className="dictionary-import"
      aria-label={t('导入词典')}
      data-over={drag === 'over'}
      onDragOver={handleDragOver}
      onDragLeave={handleDragLeave}
      onDrop={handleDrop}
    >
      <p className="dictionary-import__hint">
        {t(
          drag === 'over'
            ? '松开即可导入词条文件'
            : '每行一个词条，支持粘贴文本、拖拽或选择 .txt / .csv 文件。',
        )}
      </p>
      <textarea
        ref={field}
        className="setting-textarea"
        rows={4}
        value={text}
        placeholder={[t('例如：'), 'Nuvra', 'DeepSeek', 'PostgreSQL'].join('\n')}
        aria-label={t('导入词典')}
        onChange={event => store.send({ type: 'importDrawer.input', text: event.target.value })}
        onKeyDown={handleKey}
      />
      <div className="dictionary-import__end">
        <p role="status">{preview}</p>
        <Button size="sm" disabled={isReading} onClick={actions.chooseFile}>
          {t(isReading ? '导入中...' : '选择文件')}
        </Button>
        <Button size="sm" variant="ghost" onClick={close}>
          {t('取消')}
        </Button>
        <Button size="sm" variant="primary" disabled={isBlank} onClick={() => actions.importText(text)}>
          {t('导入')}
        </Button>
      </div>
    </section>
  )
}

/** Says how many terms an import would add, and how many it would skip as duplicate or invalid. */
function previewOf(text: string, entries: UserDictionary, t: Translate): string {
  if (!text.trim()) return ''
  const { words, invalidCount, duplicateCount } = parseDictionaryImportText(text)
  const { added, skippedDuplicates, skippedInvalid } = mergeDictionaryImport(entries, words)
  // Adds up what the parser rejected within the text and what the merge rejected against the
  // dictionary. With counts of 1, 2, 3 and 0 and `added` at 4, the preview names 4 new terms and 6
  // skipped.
  const skipped = invalidCount + duplicateCount + skippedDuplicates + skippedInvalid
  const found = added > 0 ? t('可导入 {{count}} 个新词条', { count: added }) : t('没有可导入的新词条')
  return skipped > 0 ? `${found} · ${t('跳过 {{count}} 个重复或无效', { count: skipped })}` : found
}
