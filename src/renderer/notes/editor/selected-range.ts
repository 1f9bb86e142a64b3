import type { Editor } from '@tiptap/core'

/** The selection in terms of the page. */
export function selectedRange({ view, state }: Editor): Range {
  const { from, to } = state.selection
  const [start, end] = [view.domAtPos(from, 1), view.domAtPos(to, -1)]
  const range = document.createRange()
  range.setStart(start.node, start.offset)
  range.setEnd(end.node, end.offset)
  return range
}
