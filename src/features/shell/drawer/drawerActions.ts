// What screens may do with the side drawer.
import { useIsFocused } from 'expo-router'
import { createContext, useContext, useEffect } from 'react'
import { makeMutable } from '@/platform/motion'

export interface DrawerActions {
  open: () => void
  close: () => void
  /** Runs a navigation first and closes a frame later, so that the new screen is there when the frame returns. */
  closeThen: (navigate: () => void) => void
  /** Lets a swipe open the drawer until the returned function is called. */
  allowSwipe: () => () => void
}

export const DrawerActionsContext = createContext<DrawerActions | null>(null)
export const IsDrawerOpenContext = createContext(false)
/** False where the drawer stands beside the screens, with nothing to open. */
export const CanOpenDrawerContext = createContext(false)

/** The top edge of the tab bar, or of the panel above it: no swipe starts below. 0 without a bar. */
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

/** Allows the opening swipe while the calling screen is the one on top. */
export function useDrawerSwipe(enabled = true): void {
  const { allowSwipe } = useDrawerActions()
  const focused = useIsFocused()
  useEffect(() => {
    if (focused && enabled) return allowSwipe()
  }, [focused, enabled, allowSwipe])
}
