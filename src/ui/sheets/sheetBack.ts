// The system's Back leads from a page within a sheet to the one before, as the sheet's own button does there.
import { createContext, type RefObject, useContext, useLayoutEffect } from 'react'

/** Null where Back closes the sheet. */
type SheetBack = RefObject<(() => void) | null>

export const SheetBackContext = createContext<SheetBack | null>(null)

/** While `back` is given, it is what the system's Back does to the sheet around. */
export function useSheetBack(back: (() => void) | null): void {
  const sheet = useContext(SheetBackContext)
  useLayoutEffect(() => {
    if (!sheet || !back) return
    sheet.current = back
    return () => {
      sheet.current = null
    }
  }, [sheet, back])
}
