import { Extension } from '@tiptap/core'

const ITEMS = ['listItem', 'taskItem']

/** In a list the Tab key indents. Where an item can go no deeper, it doesn't leave the text either. */
export const keysInLists = Extension.create({
  name: 'keysInLists',

  addKeyboardShortcuts() {
    const { editor } = this
    return {
      Tab() {
        const items = ITEMS.filter(item => editor.isActive(item))
        return items.length > 0 && !items.some(item => editor.can().sinkListItem(item))
      },
    }
  },
})
