import { type Editor, Extension } from '@tiptap/core'
import { Plugin, TextSelection } from '@tiptap/pm/state'

const ITEMS = ['listItem', 'taskItem']

/**
 * In lists and code the Tab key indents, in a table it goes to the next cell, and with other selected text it
 * moves the focus into the menu above. Otherwise it adds a blank: if it moved the focus out of the text, the
 * next words would be lost. Shift+Tab does the opposite in lists, code and tables. Elsewhere it moves the
 * focus to the controls above the text.
 */
export const tabKey = Extension.create({
  name: 'tabKey',

  addKeyboardShortcuts() {
    const { editor } = this
    return {
      Tab() {
        const items = ITEMS.filter(item => editor.isActive(item))
        return items.length > 0 && !items.some(item => editor.can().sinkListItem(item))
      },
    }
  },

  addProseMirrorPlugins() {
    const { editor } = this
    return [
      new Plugin({
        view({ dom }) {
          // Listens on the parent element, so that all other handlers of the key come first.
          const surroundings = dom.parentElement!
          const stay = (event: KeyboardEvent) => stayInText(editor, event)
          surroundings.addEventListener('keydown', stay)
          return { destroy: () => surroundings.removeEventListener('keydown', stay) }
        },
      }),
    ]
  },
})

function stayInText(editor: Editor, event: KeyboardEvent): void {
  const { view, state, isEditable } = editor
  const isForText = event.target === view.dom && state.selection instanceof TextSelection
  if (event.key !== 'Tab' || event.shiftKey || event.defaultPrevented || !isForText || !isEditable) return
  event.preventDefault()
  // Adds a blank instead of a tab character, to separate the words before and after the key.
  if (state.selection.empty) editor.commands.insertContent(' ')
}
