import { createContext, useContext } from 'react'

const ShownContext = createContext(true)
const CreationContext = createContext(0)

/** The frame tells each view how it stands. */
export const ViewShownProvider = ShownContext.Provider
export const ViewCreationProvider = CreationContext.Provider

/** False while another view is shown. A view that is not to rest meanwhile closes its menus by this. */
export function useIsViewShown(): boolean {
  return useContext(ShownContext)
}

/** Grows each time the user asks, somewhere else, for a new item of this view; 0 before the first time. */
export function useCreationRequests(): number {
  return useContext(CreationContext)
}
