// Tells when something brought the app into sight that nobody asked for in it: a link on a site or in another app, or the
// end of a page that others made and that stood in front. A finger may still be busy with what was there.
import { onAppStateChange } from './appState'
import { markExternalPageClosed, onExternalPageClosed } from './externalPage'
import { linkingApi } from './platformLinks'

export function onAppBroughtToFront(listener: () => void): () => void {
  let isStopped = false
  const onLink = (url: string | null) => url !== null && !isStopped && listener()
  linkingApi.launchLink().then(onLink, () => {})
  const stops = [
    linkingApi.onOpen(onLink),
    onExternalPageClosed(listener),
    onAppStateChange(state => state === 'active' && markExternalPageClosed()),
  ]
  return () => {
    isStopped = true
    for (const stop of stops) stop()
  }
}
