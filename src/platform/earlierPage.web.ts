// A page that was loaded anew has forgotten what lay behind it. The browser still knows.

import { type Entries, lidsOnPage } from './browserBack'

/** False where nothing of this app was open before, or the page was opened by its address. */
export function returnToEarlierPage(): boolean {
  const [load] = performance.getEntriesByType('navigation')
  if ((load as PerformanceNavigationTiming | undefined)?.type !== 'reload') return false
  const { navigation } = window as { navigation?: Entries }
  const before = navigation?.entries()[(navigation.currentEntry?.index ?? 0) - 1 - lidsOnPage()]?.url
  // A used pairing link leads nowhere.
  if (!before || new URL(before).pathname === '/pair') return false
  window.history.go(-1)
  return true
}

export const pathOfPage = (): string => window.location.pathname
