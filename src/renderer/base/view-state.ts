import { createContext, useContext } from 'react'

const ShownContext = createContext(true)
const CreationContext = createContext(0)
const RequestedTabContext = createContext<{ settingsTab?: string }>({})

/** React contexts: the main window tells each view whether it is shown, and what the user requests of it. */
export const ViewShownProvider = ShownContext.Provider
export const ViewCreationProvider = CreationContext.Provider
export const RequestedTabProvider = RequestedTabContext.Provider

/** False while another view or settings tab is shown: a view that keeps working then closes its menus. */
export function useIsViewShown(): boolean {
  return useContext(ShownContext)
}

/** Counts how often the user has requested a new item of this view, a note or a phrase, in the sidebar. */
export function useCreationRequests(): number {
  return useContext(CreationContext)
}

/** The settings tab requested from elsewhere, if any. Each request is a new object, even for the same tab. */
export function useRequestedTab(): { settingsTab?: string } {
  return useContext(RequestedTabContext)
}
