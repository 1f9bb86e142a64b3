import type { EditorView } from '@tiptap/pm/view'
import { layOutWholeNote } from './long-notes'

const ROOM_ABOVE = 16

export function showHeading(view: EditorView, pos: number): void {
  const body = view.dom.closest('.hv__detail-body')
  layOutWholeNote(view.dom)
  const { top } = (view.nodeDOM(pos) as HTMLElement).getBoundingClientRect()
  body?.scrollBy({ top: top - body.getBoundingClientRect().top - ROOM_ABOVE, behavior: 'smooth' })
}
