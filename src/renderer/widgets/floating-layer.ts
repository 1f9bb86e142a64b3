import { createContext, useContext } from 'react'

/**
 * The element into which menus are rendered, where nothing clips or moves them: inside the open dialog, or
 * `null` for the body of the page.
 */
export const FloatingLayer = createContext<HTMLElement | null>(null)

export function useFloatingLayer(): HTMLElement {
  return useContext(FloatingLayer) ?? document.body
}
