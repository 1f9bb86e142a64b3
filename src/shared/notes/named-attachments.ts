import type { NoteAttachment } from './records'

/** Whether a note's text shows this file. Older texts name it as its user does. */
export function isNamedIn(text: string, { id, fileName }: Pick<NoteAttachment, 'id' | 'fileName'>): boolean {
  return text.includes(id) || text.includes(`/${encodeURIComponent(fileName)}`)
}
