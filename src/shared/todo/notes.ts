// The notes of a to-do are lines of text. Some lines are subtasks, such as "- [ ] Call Ada", and one can mark
// the to-do as made by the assistant.

const TASK_LINE = /^(\s*[-*]\s+)\[([ xX])\]\s+(.*)$/
const SUGGESTED_TAG = /(?:\[AI\s*(?:建议|suggested)\]|<!--\s*ai-suggested\s*-->)\s*$/i
const GENERATED_LINE = /^\s*(?:\[AI\s*(?:生成|generated)\]|<!--\s*ai-generated\s*-->)\s*$/i

export interface TodoSubtask {
  /** Index of the subtask's line among all lines of the notes. */
  lineIndex: number
  title: string
  done: boolean
  badge: { kind: 'none' | 'ai_suggested' }
}

export interface TodoNotesView {
  badge: { kind: 'none' | 'ai_generated' }
  subtasks: TodoSubtask[]
  /** The notes without the subtasks and the mark of the assistant. */
  plainNotes: string
}

export function parseTodoNotes(notes: string | null | undefined): TodoNotesView {
  const lines = linesOf(notes ?? '')
  return {
    badge: { kind: lines.some(isGeneratedMarker) ? 'ai_generated' : 'none' },
    subtasks: lines.flatMap((line, lineIndex) => subtaskOf(line, lineIndex) ?? []),
    plainNotes: lines.filter(line => !isStructural(line)).join('\n'),
  }
}

/** Ticks the subtask in this line, or removes its tick. Returns `null` when the line is no subtask. */
export function toggleSubtaskLine(notes: string, lineIndex: number): string | null {
  const lines = linesOf(notes)
  const task = TASK_LINE.exec(lines[lineIndex] ?? '')
  if (!task) return null
  const [, bullet, mark, title] = task
  return lines.with(lineIndex, `${bullet}[${mark === ' ' ? 'x' : ' '}] ${title}`).join('\n')
}

export function appendSubtaskLine(notes: string, title: string): string {
  const oneLine = title.replace(/\r\n|[\r\n\u2028\u2029]/g, ' ').trim()
  if (!oneLine) return notes
  const line = `- [ ] ${oneLine}`
  return notes.trim() ? `${notes.trimEnd()}\n${line}` : line
}

/** Deletes the subtask in this line. Returns `null` when the line is no subtask. */
export function removeSubtaskLine(notes: string, lineIndex: number): string | null {
  const lines = linesOf(notes)
  if (!TASK_LINE.test(lines[lineIndex] ?? '')) return null
  return lines
    .toSpliced(lineIndex, 1)
    .join('\n')
    .replace(/^\n+|\n+$/g, '')
}

/** Replaces the plain notes. The subtasks and the mark of the assistant are kept and come first. */
export function mergePlainNotes(notes: string, plainText: string): string {
  const structure = linesOf(notes).filter(isStructural)
  return (plainText ? [...structure, plainText] : structure).join('\n')
}

/**
 * Merges an edit of the notes with their newest stored version. Returns `null` on a conflict: when both have
 * changed the subtasks in different ways, or the plain notes.
 */
export function joinNotes(original: string, edited: string, latest: string): string | null {
  if (latest === original) return edited
  const join = (part: (notes: string) => string) => {
    const [before, mine, theirs] = [part(original), part(edited), part(latest)]
    if (mine === before) return theirs
    return theirs === before || theirs === mine ? mine : null
  }
  const subtasks = join(notes => mergePlainNotes(notes, ''))
  const plainNotes = join(notes => parseTodoNotes(notes).plainNotes)
  return subtasks === null || plainNotes === null ? null : mergePlainNotes(subtasks, plainNotes)
}

const linesOf = (notes: string) => notes.split(/\r?\n/)
const isGeneratedMarker = (line: string) => GENERATED_LINE.test(line)
const isStructural = (line: string) => isGeneratedMarker(line) || subtaskOf(line, 0) !== null

function subtaskOf(line: string, lineIndex: number): TodoSubtask | null {
  const task = TASK_LINE.exec(line)
  if (!task) return null
  const [, , mark, text = ''] = task
  const title = text.replace(SUGGESTED_TAG, '').trim()
  if (!title) return null
  const isSuggested = SUGGESTED_TAG.test(text)
  return { lineIndex, title, done: mark !== ' ', badge: { kind: isSuggested ? 'ai_suggested' : 'none' } }
}
