// Tracks whether one of the composer's sheets covers the screen.
import { useSyncExternalStore } from 'react'
import { createListeners } from '@/ui/listeners'

export interface ComposerOverlay {
  readonly plusOpen: boolean
  /** The chat's model sheet or permission sheet is open. */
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
export const setModelSheetOpen = (open: boolean): void => setSheetOpen('modelSheetOpen', open)

export const readComposerOverlay = (): ComposerOverlay => overlay

export function useComposerOverlay(): ComposerOverlay {
  return useSyncExternalStore(listeners.subscribe, readComposerOverlay, readComposerOverlay)
}
