// Hands over the pairing links that other apps open this one with.
import { linkingApi } from '@/platform/platformLinks'
import { isTarnPairUrl } from '@/tarn/pairing/pairingLink'

let isLaunchLinkDelivered = false

/** The link that started the app comes once, however often this is called; later ones as they are opened. */
export function onPairingLink(listener: (url: string, isOpenedNow: boolean) => void): () => void {
  let active = true
  const deliver = (isOpenedNow: boolean) => (url: string | null) => {
    if (active && url && isTarnPairUrl(url)) listener(url, isOpenedNow)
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
