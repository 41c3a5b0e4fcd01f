// Tracks whether one of the composer's sheets covers the screen.
import { useSyncExternalStore } from 'react'
import { createListeners } from '@/ui/listeners'

export interface ComposerOverlay {
  readonly plusOpen: boolean
  readonly modelSheetOpen: boolean
}

let overlay: ComposerOverlay = { plusOpen: false, modelSheetOpen: false }
const listeners = createListeners()

function setSheetOpen(field: keyof ComposerOverlay, open: boolean): void {
  if (overlay[field] === open) return
  overlay = { ...overlay, [field]: open }
  listeners.notify()
}

export const setPlusOpen = (isPlusSheetOpen: boolean): void => setSheetOpen('plusOpen', isPlusSheetOpen)
/** Call this when the chat's model sheet or permission sheet opens or closes. */
export const setModelSheetOpen = (open: boolean): void => setSheetOpen('modelSheetOpen', open)

export const readComposerOverlay = (): ComposerOverlay => overlay

export function useComposerOverlay(): ComposerOverlay {
  return useSyncExternalStore(listeners.subscribe, readComposerOverlay, readComposerOverlay)
}
