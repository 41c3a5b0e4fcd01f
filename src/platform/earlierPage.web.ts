// A page that was loaded anew has forgotten what lay behind it. The browser still knows.
import { pagesBehind } from './browserBack'

/** False where nothing of this app was open before, or the page was opened by its address. */
export function returnToEarlierPage(): boolean {
  if (pagesBehind() <= 0) return false
  window.history.go(-1)
  return true
}

export const pathOfPage = (): string => window.location.pathname
