import { Extension } from '@tiptap/core'
import { Plugin, TextSelection } from '@tiptap/pm/state'

const MIDDLE_BUTTON = 1

/**
 * The middle mouse button pastes the last selection at the pointer. The browser pastes before it tells the
 * editor that the cursor has moved, so this moves the cursor first.
 */
export const pasteAtPointer = Extension.create({
  name: 'pasteAtPointer',

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: {
          mousedown(view, { button, clientX, clientY }) {
            const place = button === MIDDLE_BUTTON && view.posAtCoords({ left: clientX, top: clientY })
            if (!place || !view.editable) return
            const { doc, tr } = view.state
            view.dispatch(tr.setSelection(TextSelection.near(doc.resolve(place.pos))))
          },
        },
      },
    }),
  ],
})
