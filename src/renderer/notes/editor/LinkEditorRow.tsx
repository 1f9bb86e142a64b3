import type { Editor } from '@tiptap/core'
import { Check, Unlink, X } from 'lucide-react'
import { type FormEvent, useEffect, useRef, useState } from 'react'
import { isSafeExternalLink } from '#shared/notes/note-html'
import { useI18n } from '../../base/i18n'
import { IconButton } from '../../widgets/IconButton'
import { useToast } from '../../widgets/toasts'
import { selectedRange } from './selected-range'

/** Asks for the address of a link on the selected text. */
export function LinkEditorRow({ editor, onClose }: { editor: Editor; onClose: () => void }) {
  const { t } = useI18n()
  const toast = useToast()
  const field = useRef<HTMLInputElement>(null)
  const [address, setAddress] = useState((editor.getAttributes('link').href as string | undefined) ?? '')

  // The address field takes the focus, and with it the visible selection: highlight the linked text instead.
  useEffect(() => {
    CSS.highlights.set('note-link', new Highlight(selectedRange(editor)))
    return () => void CSS.highlights.delete('note-link')
  }, [editor])

  // Focuses the address field once the menu is in place. Before that, the page would scroll to the field.
  useEffect(() => {
    const frame = requestAnimationFrame(() => {
      field.current?.focus()
      field.current?.select()
    })
    return () => cancelAnimationFrame(frame)
  }, [])

  const close = () => {
    editor.commands.focus()
    onClose()
  }
  const remove = () => {
    editor.chain().extendMarkRange('link').unsetLink().run()
    close()
  }
  const apply = (event: FormEvent) => {
    event.preventDefault()
    const href = address.trim()
    if (!href) return remove()
    if (!isSafeExternalLink(href)) {
      toast.show(t('链接协议不被允许'), {
        subtitle: t('仅支持 http / https / mailto / tel'),
        iconVariant: 'warn',
      })
      return
    }
    editor.chain().extendMarkRange('link').setLink({ href }).run()
    close()
  }

  return (
    <form
      className="note-bubble__bar note-bubble__link"
      onSubmit={apply}
      onKeyDown={event => {
        if (event.key !== 'Escape') return
        event.preventDefault()
        event.stopPropagation()
        close()
      }}
    >
      <input
        ref={field}
        className="note-bubble__address"
        placeholder="https://"
        aria-label={t('链接地址')}
        spellCheck={false}
        value={address}
        onChange={event => setAddress(event.target.value)}
      />
      <IconButton type="submit" label={t('确认链接')} side="top">
        <Check />
      </IconButton>
      <IconButton label={t('移除链接')} side="top" onClick={remove}>
        <Unlink />
      </IconButton>
      <IconButton label={t('取消')} side="top" onClick={close}>
        <X />
      </IconButton>
    </form>
  )
}
