import { NOTE_COLOR_STYLES, NOTE_COLOR_TAGS, type NoteColorTag } from '#shared/notes/colors'
import './ColorDot.css'

/** Translation keys of the colours' names. */
export const NOTE_COLOR_NAMES: Record<NoteColorTag, string> = {
  blue: '蓝色',
  red: '红色',
  green: '绿色',
  yellow: '黄色',
  purple: '紫色',
}

const ALL_COLORS = `conic-gradient(${NOTE_COLOR_TAGS.map(
  (tag, place) => `${NOTE_COLOR_STYLES[tag].dot} ${20 * place}% ${20 * (place + 1)}%`,
)})`

/** A dot in the colour of a note's tag. "all" shows every colour, for a filter that shows all notes. */
export function ColorDot({ color }: { color: NoteColorTag | 'all' }) {
  const background = color === 'all' ? ALL_COLORS : NOTE_COLOR_STYLES[color].dot
  return <span className="color-dot" data-color={color} style={{ background }} aria-hidden />
}
