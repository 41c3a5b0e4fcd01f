// Tells when something brought the app into sight that nobody asked for in it: a link on a site or in another app, or the
// end of a page that others made and that stood in front. A finger may still be busy with what was there.
import { onAppStateChange } from './appState'
import { onUncovered, uncover } from './cover'
import { links } from './links'

export function onCameIntoSight(listener: () => void): () => void {
  let isOver = false
  const told = (url: string | null) => url !== null && !isOver && listener()
  links.initial().then(told, () => {})
  const stops = [
    links.onOpen(told),
    onUncovered(listener),
    onAppStateChange(state => state === 'active' && uncover()),
  ]
  return () => {
    isOver = true
    for (const stop of stops) stop()
  }
}
