import { createContext, useContext } from 'react'

const ShownContext = createContext(true)
const CreationContext = createContext(0)
const RequestedTabContext = createContext<{ settingsTab?: string }>({})

/** The frame tells each view how it stands. */
export const ViewShownProvider = ShownContext.Provider
export const ViewCreationProvider = CreationContext.Provider
export const RequestedTabProvider = RequestedTabContext.Provider

/** False while another view is shown. A view that is not to rest meanwhile closes its menus by this. */
export function useIsViewShown(): boolean {
  return useContext(ShownContext)
}

/** Grows each time the user asks, somewhere else, for a new item of this view; 0 before the first time. */
export function useCreationRequests(): number {
  return useContext(CreationContext)
}

/** The settings tab that the user has asked for somewhere else, if any. Each request is a new object. */
export function useRequestedTab(): { settingsTab?: string } {
  return useContext(RequestedTabContext)
}
