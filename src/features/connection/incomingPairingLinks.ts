// Hands over the pairing links that other apps open this one with.
import { links } from '@/platform/links'
import { isTarnPairUrl } from '@/tarn/pairing/pairingLink'

let launchLinkTaken = false

/** The link that started the app comes once, however often this is called; later ones as they are opened. */
export function followPairingLinks(onLink: (url: string) => void): () => void {
  let active = true
  const take = (url: string | null) => {
    if (active && url && isTarnPairUrl(url)) onLink(url)
  }
  if (!launchLinkTaken) {
    launchLinkTaken = true
    links.initial().then(take, () => {})
  }
  const stop = links.onOpen(take)
  return () => {
    active = false
    stop()
  }
}
