// A page that stays at its end, as a chat does, would bring the next rows of a list into sight by itself, and so all of
// them: there they come when they are asked for.
import { createContext } from 'react'

/** Also for a window that lies over such a page. */
export const isNeverPinnedToEnd = () => false

/** Tells whether the page around does so just now. */
export const IsPagePinnedToEndContext = createContext(isNeverPinnedToEnd)
