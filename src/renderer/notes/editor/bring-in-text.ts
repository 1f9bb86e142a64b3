import { changeOfText } from '#shared/text/text-change'

/**
 * Gives a field a text that was changed elsewhere, as if somebody had typed the change: the browser forgets what can be undone
 * when a text is set.
 */
export function bringInText(field: HTMLTextAreaElement, text: string): void {
  const { value, selectionEnd: cursor } = field
  if (value === text) return
  const { start, removed, inserted } = changeOfText(value, text)
  const focused = document.activeElement as HTMLElement
  field.focus({ preventScroll: true })
  field.setSelectionRange(start, start + removed)
  // Behind a dialog it gets no focus, and the command would write elsewhere.
  if (document.activeElement !== field) field.setRangeText(inserted, start, start + removed)
  else document.execCommand(inserted ? 'insertText' : 'delete', false, inserted)

  // Whoever writes goes on where they are, also above new lines, with nothing selected that the next key would replace.
  const isBehind = cursor >= start + removed && !(cursor === start && inserted.startsWith('\n'))
  const place = isBehind ? cursor + inserted.length - removed : Math.min(cursor, start + inserted.length)
  field.setSelectionRange(place, place)
  if (focused === field) return
  field.blur()
  focused.focus({ preventScroll: true })
}
