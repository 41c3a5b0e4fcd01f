// The notice that every page shows below its header while the computer is unavailable.
import { createContext, type ReactElement } from 'react'

export interface ConnectionNotice {
  element: ReactElement
  height: number
}

/** Null if there is no notice. */
export const ConnectionNoticeContext = createContext<ConnectionNotice | null>(null)
