// Receives the pairing links with which other apps open this app.
import { linkingApi } from '@/platform/linkingApi'
import { isTarnPairUrl } from '@/tarn/pairing/pairingLink'

let isLaunchLinkDelivered = false

/**
 * Calls `listener` for each pairing link. `wasAppRunning` is false for the link that started the app, which only the
 * first caller receives.
 */
export function onPairingLink(listener: (url: string, wasAppRunning: boolean) => void): () => void {
  let active = true
  const deliver = (wasAppRunning: boolean) => (url: string | null) => {
    if (active && url && isTarnPairUrl(url)) listener(url, wasAppRunning)
  }
  if (!isLaunchLinkDelivered) {
    isLaunchLinkDelivered = true
    linkingApi.launchLink().then(deliver(false), () => {})
  }
  const stop = linkingApi.onOpen(deliver(true))
  return () => {
    active = false
    stop()
  }
}
