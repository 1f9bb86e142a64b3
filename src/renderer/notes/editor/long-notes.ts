import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

const LONG_NOTE = 20_000
const MARK = 'data-long'

/**
 * Marks a note in which typing would become slow; the style sheet does the rest. It is drawn whole before, so that the
 * browser knows how high the parts are which it will leave out.
 */
export const longNotes = Extension.create({
  name: 'longNotes',

  addProseMirrorPlugins() {
    return [
      new Plugin({
        view(view) {
          let isDrawn = false
          const mark = () => {
            view.dom.toggleAttribute(MARK, isDrawn && view.state.doc.content.size > LONG_NOTE)
          }
          let frame = requestAnimationFrame(() => {
            frame = requestAnimationFrame(() => {
              isDrawn = true
              mark()
            })
          })
          return { update: mark, destroy: () => cancelAnimationFrame(frame) }
        },
      }),
    ]
  },
})

/** Until the next change: for those who have to know where something is that can't be seen. */
export function drawWholeNote(text: HTMLElement): void {
  text.removeAttribute(MARK)
}
