import type { Editor } from '@tiptap/core'
import { Selection } from '@tiptap/pm/state'

/**
 * Puts the cursor at the end of the first line of text, never on a picture, which the next key would replace.
 * In a new note it selects the default title, so that the first words replace it.
 */
export function beginWriting(editor: Editor, untitledName: string): void {
  const { doc } = editor.state
  const firstLine = Selection.findFrom(doc.resolve(0), 1, true)?.$from
  if (!firstLine) return
  const { parent } = firstLine
  const isNew = doc.textContent === parent.textContent && parent.textContent.startsWith(untitledName)
  const [start, end] = [firstLine.start(), firstLine.end()]
  editor.commands.setTextSelection({ from: isNew ? start : end, to: end })
  editor.view.focus()
}
