/*
 * Builds a phrase's menu as plain data; the caller supplies what each entry does. Deleting asks no
 * question first: `remove` deletes at once and offers to undo it in a toast.
 */
import { Pencil, Pin, PinOff, Trash2 } from 'lucide-react'
import type { Translate } from '#shared/i18n/translate'
import type { Phrase } from '#shared/phrases/records'
import type { ContextMenuEntry } from '../widgets/useContextMenu'
import type { PhrasesActions } from './usePhrasesActions'

interface MenuActions extends Pick<PhrasesActions, 'togglePin' | 'remove'> {
  /**
   * Comes from the caller, as `PhrasesActions` has nothing that opens the editor.
   */
  edit: (phrase: Phrase) => void
}

/** Returns the entries of a phrase's context menu. */
export function buildPhraseMenu(phrase: Phrase, actions: MenuActions, t: Translate): ContextMenuEntry[] {
  return [
    {
      label: t(phrase.isPinned ? '取消置顶' : '置顶'),
      icon: phrase.isPinned ? <PinOff /> : <Pin />,
      onClick: () => actions.togglePin(phrase),
    },
    { label: t('编辑'), icon: <Pencil />, onClick: () => actions.edit(phrase) },
    { kind: 'separator' },
    { label: t('删除'), icon: <Trash2 />, danger: true, onClick: () => actions.remove(phrase) },
  ]
}
