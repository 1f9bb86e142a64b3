import type { FocusEvent } from 'react'

/**
 * For elements that aren't controls but take the focus, so that the keyboard scrolls them or a screen reader
 * reads them. Such an element shows a focus ring only if the keyboard focused it. After a click, the next key
 * (perhaps the hotkey of a dictation) would otherwise make Chromium draw a ring around the whole element.
 */
export const KEYBOARD_FOCUS_RING = {
  onFocus({ target, currentTarget }: FocusEvent<HTMLElement>) {
    if (target === currentTarget) target.toggleAttribute('data-frameless', !target.matches(':focus-visible'))
  },
}
