import type { NoteColorTag } from '#shared/notes/colors'
import './colors.css'

/** To be translated. */
export const NOTE_COLOR_NAMES: Record<NoteColorTag, string> = {
  blue: '蓝色',
  red: '红色',
  green: '绿色',
  yellow: '黄色',
  purple: '紫色',
}

/** A note's tag, or "all" for any of them. */
export function ColorDot({ color }: { color: NoteColorTag | 'all' }) {
  return <span className="color-dot" data-color={color} aria-hidden />
}
