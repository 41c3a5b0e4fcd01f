// The browser's twin: the lit row comes into sight, and screen readers hear of it from the field, which keeps the focus.
import { useEffect, useId } from 'react'
import type { ViewProps } from 'react-native'

export function useLitRow(lit: boolean): ViewProps {
  const id = useId()
  // Each time that it is drawn: others may have come before it.
  useEffect(() => {
    if (!lit) return
    const row = document.getElementById(id)
    row?.scrollIntoView({ block: 'nearest' })
    const field = fieldNear(row)
    field?.setAttribute('aria-activedescendant', id)
    return () => field?.removeAttribute('aria-activedescendant')
  })
  return { id }
}

/** It may get the focus only now, and pages beneath have fields, too. */
const fieldNear = (place: Element | null): Element | null =>
  place && (place.querySelector('textarea') ?? fieldNear(place.parentElement))
