import { changeOfText } from '#shared/text/text-change'

/**
 * Changes the text of a field as if the user had typed the change. Setting the text directly would make the
 * browser forget what can be undone.
 */
export function bringInText(field: HTMLTextAreaElement, text: string): void {
  const { value, selectionEnd: cursor } = field
  if (value === text) return
  const { start, removed, inserted } = changeOfText(value, text)
  const focused = document.activeElement as HTMLElement
  field.focus({ preventScroll: true })
  field.setSelectionRange(start, start + removed)
  // Behind a dialog the field can't get the focus, and the command would change another element.
  if (document.activeElement !== field) field.setRangeText(inserted, start, start + removed)
  else document.execCommand(inserted ? 'insertText' : 'delete', false, inserted)

  // Leaves the cursor where the user is writing, also when lines were added above, and leaves nothing
  // selected that the next key would replace.
  const isBehind = cursor >= start + removed && !(cursor === start && inserted.startsWith('\n'))
  const place = isBehind ? cursor + inserted.length - removed : Math.min(cursor, start + inserted.length)
  field.setSelectionRange(place, place)
  if (focused === field) return
  field.blur()
  focused.focus({ preventScroll: true })
}
