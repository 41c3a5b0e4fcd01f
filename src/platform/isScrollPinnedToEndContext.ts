// Some pages, such as chats, stay scrolled to their end. A long list at the end of such a page only adds rows when the
// user asks for more. Otherwise, each new row would scroll the page and cause the next ones to be added.
import { createContext } from 'react'

/** The default value of the context. Also used in a modal window above a page that stays at its end. */
export const neverPinnedToEnd = () => false

/** Returns whether the surrounding page currently stays at its end. */
export const IsScrollPinnedToEndContext = createContext(neverPinnedToEnd)
