import { createContext, useContext } from 'react'

/** Where menus are drawn: on the page, or on the dialog that covers it. Nothing there clips or moves them. */
export const FloatingLayer = createContext<HTMLElement | null>(null)

export function useFloatingLayer(): HTMLElement {
  return useContext(FloatingLayer) ?? document.body
}
