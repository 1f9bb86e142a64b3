import { createContext } from 'react'

/** The id of the text that explains a control. Screen readers read that text together with the control. */
export const ControlHint = createContext<string | undefined>(undefined)
