// The one way to go on after waiting. An answer may come late, and whoever has gone on by then isn't moved.
import { createContext, use, useLayoutEffect } from 'react'
import { hasDialogOpenedByApp, waitForDialogChange } from '../dialogs/dialogQueue'

/** Another one each time that the user comes to a page, also to the same one again. */
let currentVisit = {}

export function cancelGuardedNavigation(): void {
  currentVisit = {}
}

/** What the user opened over the pages: sheets, questions, menus, the drawer. */
let userLayers: readonly object[] = []

/** Around what came up by itself: below it, the user is where he was. */
export const OpenedByAppContext = createContext(false)

export function useRegisterOpenOverlay(isOpen: boolean): void {
  const isOpenedByUser = !use(OpenedByAppContext) && isOpen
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
 * Called with the press, before anything is waited for. What it gives tells whether the page of that press is still on
 * display, and the user has opened nothing over it since.
 */
export function trackStillHere(): () => boolean {
  const visitAtPress = currentVisit
  const layersAtPress = userLayers
  return () => currentVisit === visitAtPress && userLayers.every(layer => layersAtPress.includes(layer))
}

/** Leaves or opens a page, or closes a sheet: at once, or when what came up by itself has been read. */
export type NavigateIfStillOnPage = (navigate: () => unknown) => Promise<void>

/** Called with the press, too. What its result is handed runs only for whoever is still there. */
export function guardNavigation(): NavigateIfStillOnPage {
  const isHere = trackStillHere()
  return async move => {
    while (isHere() && hasDialogOpenedByApp()) await waitForDialogChange()
    if (isHere()) await move()
  }
}
