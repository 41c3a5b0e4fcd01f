// The system's Back leads from a page within a sheet to the one before, as the sheet's own button does there.
import { createContext, type RefObject, useContext, useLayoutEffect } from 'react'

/** Null where Back closes the sheet. */
type SheetBackButtonHandler = RefObject<(() => void) | null>

export const SheetBackHandlerContext = createContext<SheetBackButtonHandler | null>(null)

/** While `onBack` is given, it is what the system's Back does to the sheet around. */
export function useSheetBackHandler(onBack: (() => void) | null): void {
  const sheet = useContext(SheetBackHandlerContext)
  useLayoutEffect(() => {
    if (!sheet || !onBack) return
    sheet.current = onBack
    return () => {
      sheet.current = null
    }
  }, [sheet, onBack])
}
