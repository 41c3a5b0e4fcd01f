// Scrolls to the highlighted row, and lets the text field announce it to screen readers. The field keeps the focus.
import { useEffect, useId } from 'react'
import type { ViewProps } from 'react-native'

export function useHighlightedRowProps(isHighlighted: boolean): ViewProps {
  const id = useId()
  // Runs after every render, because new rows may have moved this one.
  useEffect(() => {
    if (!isHighlighted) return
    const row = document.getElementById(id)
    row?.scrollIntoView({ block: 'nearest' })
    const field = findNearestField(row)
    field?.setAttribute('aria-activedescendant', id)
    return () => field?.removeAttribute('aria-activedescendant')
  })
  return { id }
}

/**
 * Finds the text field that is closest to the row in the document. It may not have the focus yet, and pages below this
 * one may have text fields, too.
 */
const findNearestField = (element: Element | null): Element | null =>
  element && (element.querySelector('textarea') ?? findNearestField(element.parentElement))
