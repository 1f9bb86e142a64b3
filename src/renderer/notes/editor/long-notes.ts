import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

const LONG_NOTE = 20_000
const LONG_SELECTION = 2_000
const MARK = 'data-long'
const FAR_KEYS = ['Home', 'End', 'ArrowUp', 'ArrowDown']

/**
 * Marks a note that is so long that typing would become slow: the style sheet then lays out only the visible
 * part. The whole note is laid out once before, so that the browser knows the height of the other parts.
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
            // Lays out the whole note during a long selection. For each part of the selection, the browser
            // goes through everything that it has not laid out: with "select all" that takes minutes.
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
            // The browser moves the cursor only through text that it has laid out: lay out the rest.
            if ((ctrlKey || metaKey) && FAR_KEYS.includes(key)) layOutWholeNote(view.dom)
          },
        },
      }),
    ]
  },
})

/** Has the browser lay out all of a long note until its text or the selection changes. */
export function layOutWholeNote(text: HTMLElement): void {
  text.removeAttribute(MARK)
}
