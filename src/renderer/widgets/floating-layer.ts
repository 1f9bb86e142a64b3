import { createContext, useContext } from 'react'

/** The element for menus, where nothing clips or moves them: in the open dialog, or `null` for the body. */
export const FloatingLayer = createContext<HTMLElement | null>(null)

export function useFloatingLayer(): HTMLElement {
  return useContext(FloatingLayer) ?? document.body
}
