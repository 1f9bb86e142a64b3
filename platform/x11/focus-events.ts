import type { XEvent } from 'x11'

const FROM_OR_TO_CHILD = 2
const OF_POINTER = 5

/**
 * Whether a focus event means that the window has got or lost the focus. X11 also sends such events when a
 * menu grabs the keyboard, which doesn't move the focus.
 */
export function changesFocus({ mode, detail }: XEvent): boolean {
  return mode !== 1 && mode !== 2 && detail !== OF_POINTER && detail !== FROM_OR_TO_CHILD
}
