import { createContext } from 'react'

/** The id of the text beside a control that explains it. Who hears the page is told it with the control. */
export const ControlHint = createContext<string | undefined>(undefined)
