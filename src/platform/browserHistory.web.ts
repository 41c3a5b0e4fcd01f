// A page that was loaded anew has forgotten what lay behind it. The browser still knows.
import { previousPageCount } from './browserBack'

/** False where nothing of this app was open before, or the page was opened by its address. */
export function goBackInBrowser(): boolean {
  if (previousPageCount() <= 0) return false
  window.history.go(-1)
  return true
}

export const browserPath = (): string => window.location.pathname
