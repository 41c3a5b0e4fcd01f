// After a reload, the router has forgotten the previous pages. The browser's history still has them.
import { previousPageCount } from './browserBack'

/** Returns false if there is no previous page of this app. */
export function goBackInBrowser(): boolean {
  if (previousPageCount() <= 0) return false
  window.history.go(-1)
  return true
}

export const currentUrlPath = (): string => window.location.pathname
