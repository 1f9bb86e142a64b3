import type { EditCommand, MenuItem } from '../contract'

/** What a page says when somebody wants a menu where text is. */
export interface EditMenuWish {
  /** On the display. */
  point: { x: number; y: number }
  /** In a field, rather than in a text that is only shown. */
  isEditable: boolean
  hasSelection: boolean
  /** That of the page. */
  language: string
}

const COMMANDS: { command: EditCommand; label: string; chineseLabel: string }[] = [
  { command: 'cut', label: 'Cut', chineseLabel: '剪切' },
  { command: 'copy', label: 'Copy', chineseLabel: '复制' },
  { command: 'paste', label: 'Paste', chineseLabel: '粘贴' },
  { command: 'selectAll', label: 'Select all', chineseLabel: '全选' },
]

/** What any desktop offers for the text in a field; of a text that is only shown, a part can be copied. */
export function editMenu(
  { isEditable, hasSelection, language }: EditMenuWish,
  edit: (command: EditCommand) => void,
): MenuItem[] {
  return COMMANDS.filter(({ command }) => isEditable || command === 'copy').map(
    ({ command, label, chineseLabel }) => ({
      label: language.startsWith('zh') ? chineseLabel : label,
      enabled: hasSelection || command === 'paste' || command === 'selectAll',
      click: () => edit(command),
    }),
  )
}
