import type { Translate } from '#shared/i18n/translate'
import type { NoteColorTag } from '#shared/notes/colors'
import { ColorDot, NOTE_COLOR_NAMES } from '../widgets/ColorDot'
import type { ContextMenuItem } from '../widgets/useContextMenu'

/** Menu items for choosing a colour, with the current one checked. */
export function colorItems<Color extends NoteColorTag | 'all'>(
  colors: readonly Color[],
  current: Color,
  onChoose: (color: Color) => void,
  t: Translate,
): ContextMenuItem[] {
  return colors.map(color => ({
    label: colorName(color, t),
    icon: <ColorDot color={color} />,
    checked: color === current,
    onClick: () => onChoose(color),
  }))
}

export const colorName = (color: NoteColorTag | 'all', t: Translate) =>
  t(color === 'all' ? '全部颜色' : NOTE_COLOR_NAMES[color])
