// What every page says under its header, whatever the page is about: that the computer is out of reach, for one.
import { createContext, type ReactElement } from 'react'

export interface PageNotice {
  element: ReactElement
  height: number
}

/** Null while there is nothing to say. */
export const PageNoticeContext = createContext<PageNotice | null>(null)
