import type { EditCommand, MenuItem } from '../contract'

/**
 * A page's request for a menu with editing commands, after a right click in a text field or while text is
 * selected.
 */
export interface EditMenuWish {
  /** Where the menu opens, in screen coordinates. */
  point: { x: number; y: number }
  /** True in a text field, false in text that can only be read. */
  isEditable: boolean
  hasSelection: boolean
  /** The language of the page. */
  language: string
}

const COMMANDS: { command: EditCommand; label: string; chineseLabel: string }[] = [
  { command: 'cut', label: 'Cut', chineseLabel: '剪切' },
  { command: 'copy', label: 'Copy', chineseLabel: '复制' },
  { command: 'paste', label: 'Paste', chineseLabel: '粘贴' },
  { command: 'selectAll', label: 'Select all', chineseLabel: '全选' },
]

/** Builds the context menu of a text field. For text that can only be read, it only offers copying. */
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
