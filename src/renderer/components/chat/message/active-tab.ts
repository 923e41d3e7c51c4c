import { createContext } from 'react'

/** The agent whose message is drawn: its folders decide which files can be shown. */
export const ActiveTabContext = createContext('')
