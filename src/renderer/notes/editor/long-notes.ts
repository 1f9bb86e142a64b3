import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

const LONG_NOTE = 20_000
const LONG_SELECTION = 2_000
const MARK = 'data-long'
const FAR_KEYS = ['Home', 'End', 'ArrowUp', 'ArrowDown']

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
            const { doc, selection } = view.state
            // The browser goes through all that it has left out again for each part of a selection: with "select all"
            // that takes minutes.
            const isLongSelection = selection.to - selection.from > LONG_SELECTION
            view.dom.toggleAttribute(MARK, isDrawn && !isLongSelection && doc.content.size > LONG_NOTE)
          }
          let frame = requestAnimationFrame(() => {
            frame = requestAnimationFrame(() => {
              isDrawn = true
              mark()
            })
          })
          return { update: mark, destroy: () => cancelAnimationFrame(frame) }
        },
        props: {
          handleKeyDown(view, { key, ctrlKey, metaKey }) {
            // The browser leads the cursor only through what it has laid out, and would stop before the end.
            if ((ctrlKey || metaKey) && FAR_KEYS.includes(key)) drawWholeNote(view.dom)
          },
        },
      }),
    ]
  },
})

/** Until the next change: for those who have to know where something is that can't be seen. */
export function drawWholeNote(text: HTMLElement): void {
  text.removeAttribute(MARK)
}
