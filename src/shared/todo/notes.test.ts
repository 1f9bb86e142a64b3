/*
 * Checks how the notes of a to-do are split into subtasks, the assistant's mark and plain lines,
 * and how rewriting the plain part keeps the rest. One sample with mixed line ends serves parsing
 * and merging; a table then covers edits of single subtasks.
 */
import { expect, test } from 'vitest'
import {
  appendSubtaskLine,
  mergePlainNotes,
  parseTodoNotes,
  removeSubtaskLine,
  toggleSubtaskLine,
} from './notes'

/**
 * "-[ ]" lacks the blank after its bullet and "- [ ] " has no title, so both count as plain lines.
 */
const NOTES =
  '- [x] Book a room\r\n  * [ ]  Invite Ada [AI suggested] \n [ai 生成]\n-[ ] no task\n- [ ] \nBring cake'
const subtask = { done: false, badge: { kind: 'none' } }

test('the notes of a to-do are split into subtasks, marks of the assistant and the user’s own lines', () => {
  expect(parseTodoNotes(NOTES)).toEqual({
    badge: { kind: 'ai_generated' },
    subtasks: [
      { ...subtask, lineIndex: 0, title: 'Book a room', done: true },
      { ...subtask, lineIndex: 1, title: 'Invite Ada', badge: { kind: 'ai_suggested' } },
    ],
    plainNotes: '-[ ] no task\n- [ ] \nBring cake',
  })
  expect(parseTodoNotes('- [ ] Call <!-- AI-suggested -->\n<!--ai-generated-->')).toEqual({
    badge: { kind: 'ai_generated' },
    subtasks: [{ ...subtask, lineIndex: 0, title: 'Call', badge: { kind: 'ai_suggested' } }],
    plainNotes: '',
  })
})

test('rewriting the plain notes keeps the subtasks, and no line appears twice', () => {
  // Kept lines come back with their own blanks; only "\r\n" becomes "\n".
  const structure = '- [x] Book a room\n  * [ ]  Invite Ada [AI suggested] \n [ai 生成]'
  expect(mergePlainNotes(NOTES, parseTodoNotes(NOTES).plainNotes)).toBe(
    `${structure}\n-[ ] no task\n- [ ] \nBring cake`,
  )
  // An empty text adds no line, so no line break is left at the end.
  expect(mergePlainNotes(NOTES, '')).toBe(structure)
  expect(mergePlainNotes('old', 'new')).toBe('new')
  // Text that the user is typing keeps its blanks and empty lines.
  for (const typed of ['\n', 'a\n', '\na ']) {
    expect(parseTodoNotes(mergePlainNotes(NOTES, typed)).plainNotes).toBe(typed)
  }
})

// Ticking rewrites the blanks after the bracket as one but keeps the tag. Removing also drops line
// breaks left at either end. An index past the last line, such as 7, is treated like an empty line
// and gives `null`.
test.each([
  ['ticked', toggleSubtaskLine('* [ ] a\nb', 0), '* [x] a\nb'],
  ['opened again', toggleSubtaskLine('b\r\n - [X]   a [AI 建议]', 1), 'b\n - [ ] a [AI 建议]'],
  ['removed from the top', removeSubtaskLine('- [ ] a\nb', 0), 'b'],
  ['removed from the end', removeSubtaskLine('b\n- [ ] a', 1), 'b'],
  ['added', appendSubtaskLine('b\n\n', ' two\r\nlines '), 'b\n- [ ] two lines'],
  ['added to nothing', appendSubtaskLine(' \n', 'a'), '- [ ] a'],
  ['not added without a title', appendSubtaskLine('b', ' \n'), 'b'],
  ['not ticked where none stands', toggleSubtaskLine('a', 0), null],
  ['not removed where none stands', removeSubtaskLine('a', 7), null],
])('a subtask is %s', (_, notes, expected) => expect(notes).toBe(expected))
