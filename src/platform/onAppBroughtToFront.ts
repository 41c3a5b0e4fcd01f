// Reports when a link or a closed external page brings the app to the front. The user's next tap may still be meant for
// what was on the screen before.
import { onAppStateChange } from './appState'
import { externalLinkApi } from './externalLinkApi'
import { markExternalPageClosed, onExternalPageClosed } from './externalPage'

export function onAppBroughtToFront(listener: () => void): () => void {
  let isStopped = false
  const onLink = (url: string | null) => url !== null && !isStopped && listener()
  externalLinkApi.launchLink().then(onLink, () => {})
  const stops = [
    externalLinkApi.onOpen(onLink),
    onExternalPageClosed(listener),
    onAppStateChange(state => state === 'active' && markExternalPageClosed()),
  ]
  return () => {
    isStopped = true
    for (const stop of stops) stop()
  }
}
