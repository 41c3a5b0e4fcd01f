// Hands over the pairing links that other apps open this one with.
import { links } from '@/platform/links'
import { isTarnPairUrl } from '@/tarn/pairing/pairingLink'

let launchLinkTaken = false

/** The link that started the app comes once, however often this is called; later ones as they are opened. */
export function followPairingLinks(onLink: (url: string, isOpenedNow: boolean) => void): () => void {
  let active = true
  const take = (isOpenedNow: boolean) => (url: string | null) => {
    if (active && url && isTarnPairUrl(url)) onLink(url, isOpenedNow)
  }
  if (!launchLinkTaken) {
    launchLinkTaken = true
    links.initial().then(take(false), () => {})
  }
  const stop = links.onOpen(take(true))
  return () => {
    active = false
    stop()
  }
}
