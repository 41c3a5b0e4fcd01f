// Reports when a link or a closed external page brings the app to the front. The user's next tap may still be meant for
// what was on the screen before.
import { onAppStateChange } from './appState'
import { markExternalPageClosed, onExternalPageClosed } from './externalPage'
import { linkingApi } from './linkingApi'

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
