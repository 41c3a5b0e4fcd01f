// Use this module to navigate after a request. It does nothing if the user has moved on before the response arrived.
import { createContext, use, useLayoutEffect } from 'react'
import { hasDialogOpenedByApp, waitUntilDialogQueueChanges } from '../dialogs/dialogQueue'

/** A new object for every page that the user opens, even if it's the same page again. */
let currentVisit = {}

export function markPageChanged(): void {
  currentVisit = {}
}

/** Everything that the user has opened above the pages: sheets, questions, menus and the drawer. */
let userLayers: readonly object[] = []

/** True inside a dialog that the app opened by itself. Such a dialog doesn't count as leaving the page. */
export const IsInAppOpenedDialogContext = createContext(false)

export function useRegisterOpenOverlay(isOpen: boolean): void {
  const isOpenedByUser = !use(IsInAppOpenedDialogContext) && isOpen
  useLayoutEffect(() => {
    if (!isOpenedByUser) return
    const layer = {}
    userLayers = [...userLayers, layer]
    return () => {
      userLayers = userLayers.filter(other => other !== layer)
    }
  }, [isOpenedByUser])
}

/**
 * Call this when the user presses a button, before waiting for anything. The returned function returns true if the page
 * is still displayed and the user has opened nothing above it since.
 */
export function trackStillHere(): () => boolean {
  const visitAtPress = currentVisit
  const layersAtPress = userLayers
  return () => currentVisit === visitAtPress && userLayers.every(layer => layersAtPress.includes(layer))
}

/**
 * Calls `navigate` if the user is still on the page. If the app has opened dialogs above the page, this waits until the
 * user has closed them. `navigate` can open or leave a page, or close a sheet.
 */
export type NavigateIfStillOnPage = (navigate: () => unknown) => Promise<void>

/**
 * Call this when the user presses a button, before waiting for anything. The returned function runs a navigation only
 * if the user is still on the page.
 */
export function guardNavigation(): NavigateIfStillOnPage {
  const isHere = trackStillHere()
  return async navigate => {
    while (isHere() && hasDialogOpenedByApp()) await waitUntilDialogQueueChanges()
    if (isHere()) await navigate()
  }
}
