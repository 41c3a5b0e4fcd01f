// On a subpage of a sheet, the system's back action returns to the previous page, as the sheet's own back button does.
import { createContext, type RefObject, useContext, useLayoutEffect } from 'react'

/** Holds the handler for the back action, or null if the action closes the sheet. */
type SheetBackHandlerRef = RefObject<(() => void) | null>

export const SheetBackHandlerContext = createContext<SheetBackHandlerRef | null>(null)

/** While `onBack` is set, the system's back action calls it instead of closing the sheet. */
export function useSheetBackHandler(onBack: (() => void) | null): void {
  const backHandler = useContext(SheetBackHandlerContext)
  useLayoutEffect(() => {
    if (!backHandler || !onBack) return
    backHandler.current = onBack
    return () => {
      backHandler.current = null
    }
  }, [backHandler, onBack])
}
