import type { FocusEvent } from 'react'

/**
 * For places that take the focus without being a control, so that keys scroll them or have them read. Who clicks there
 * means nothing in particular, and the next key, which may be that of a dictation, would draw a frame around it all.
 */
export const KEYBOARD_FRAME = {
  onFocus({ target, currentTarget }: FocusEvent<HTMLElement>) {
    if (target === currentTarget) target.toggleAttribute('data-frameless', !target.matches(':focus-visible'))
  },
}
