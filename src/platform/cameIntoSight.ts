// Tells when something brought the app into sight that nobody asked for in it: a link on a site or in another app, or the
// end of a page that others made and that stood in front. A finger may still be busy with what was there.
import { onAppStateChange } from './appState'
import { links } from './links'

let isCovered = false
const listeners = new Set<() => void>()

/** A page that others made stands in front of the app. */
export function cover(): void {
  isCovered = true
}

/** It is gone. Phones that don't tell of its end bring the app back to the front. */
export function uncover(): void {
  if (!isCovered) return
  isCovered = false
  for (const tell of [...listeners]) tell()
}

/** `since` is when a finger was last busy, where that is known: now, unless given. */
export function onCameIntoSight(listener: (since?: number) => void): () => void {
  const tell = () => listener()
  let isOver = false
  const told = (url: string | null) => url !== null && !isOver && tell()
  links.initial().then(told, () => {})
  listeners.add(tell)
  const stops = [links.onOpen(told), onAppStateChange(state => state === 'active' && uncover())]
  return () => {
    isOver = true
    listeners.delete(tell)
    for (const stop of stops) stop()
  }
}
