// The browser's twin: the lit row comes into sight, and screen readers hear of it from the field, which keeps the focus.
import { useEffect, useId } from 'react'
import type { ViewProps } from 'react-native'

export function useHighlightedRowProps(isHighlighted: boolean): ViewProps {
  const id = useId()
  // Each time that it is drawn: others may have come before it.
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

/** It may get the focus only now, and pages beneath have fields, too. */
const findNearestField = (element: Element | null): Element | null =>
  element && (element.querySelector('textarea') ?? findNearestField(element.parentElement))
