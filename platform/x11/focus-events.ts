import type { XEvent } from 'x11'

const FROM_OR_TO_CHILD = 2
const OF_POINTER = 5

/** A grabbed keyboard or pointer, as for a menu, leaves the focus where it is. */
export function changesFocus({ mode, detail }: XEvent): boolean {
  return mode !== 1 && mode !== 2 && detail !== OF_POINTER && detail !== FROM_OR_TO_CHILD
}
