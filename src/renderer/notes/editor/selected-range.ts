import type { Editor } from '@tiptap/core'
import { NodeSelection, TextSelection } from '@tiptap/pm/state'

/** The selection as a range of the page's DOM. */
export function selectedRange(editor: Editor): Range {
  const { from, to } = editor.state.selection
  return rangeBetween(editor, from, to)
}

/**
 * The selected parts of the first and the last block. To measure a long selection as a whole, the browser
 * would have to lay out all of it.
 */
export function selectedEnds(editor: Editor): Range[] {
  const { selection } = editor.state
  const { $from, $to } = TextSelection.between(selection.$from, selection.$to)
  if (selection instanceof NodeSelection || $from.sameParent($to)) return [selectedRange(editor)]
  return [rangeBetween(editor, $from.pos, $from.end()), rangeBetween(editor, $to.start(), $to.pos)]
}

function rangeBetween({ view }: Editor, from: number, to: number): Range {
  const [start, end] = [view.domAtPos(from, 1), view.domAtPos(to, -1)]
  const range = document.createRange()
  range.setStart(start.node, start.offset)
  range.setEnd(end.node, end.offset)
  return range
}
