// Lets screens open and close the side drawer.
import { useIsFocused } from 'expo-router'
import { createContext, useContext, useEffect } from 'react'
import { makeMutable } from '@/platform/motion'

export interface DrawerActions {
  open: () => void
  close: () => void
  /**
   * Runs the navigation first and closes the drawer one frame later, so that the new screen is ready when the frame
   * slides back.
   */
  closeThen: (navigate: () => void) => void
  /** Lets a swipe open the drawer until the returned function is called. */
  allowSwipe: () => () => void
}

export const DrawerActionsContext = createContext<DrawerActions | null>(null)
export const IsDrawerOpenContext = createContext(false)
/** False if the drawer is pinned next to the screens, because it can't be opened or closed then. */
export const CanOpenDrawerContext = createContext(false)

/**
 * Top edge of the tab bar, or of an open panel above it, in window coordinates. A swipe that starts below this edge
 * doesn't move the drawer. 0 without a tab bar.
 */
export const tabBarZone = makeMutable(0)

export function useOptionalDrawerActions(): DrawerActions | null {
  return useContext(DrawerActionsContext)
}

export function useDrawerActions(): DrawerActions {
  const actions = useOptionalDrawerActions()
  if (!actions) throw new Error('useDrawerActions must be used inside DrawerHost')
  return actions
}

export function useDrawerOpen(): boolean {
  return useContext(IsDrawerOpenContext)
}

/** Lets a swipe open the drawer while the calling screen is on top of the stack. */
export function useDrawerSwipe(enabled = true): void {
  const { allowSwipe } = useDrawerActions()
  const focused = useIsFocused()
  useEffect(() => {
    if (focused && enabled) return allowSwipe()
  }, [focused, enabled, allowSwipe])
}
