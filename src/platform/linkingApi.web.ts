// Links open in new tabs. The address of the app itself can be a pairing link.
import { requireMailOrPhoneUrl, requireWebUrl } from './externalUrl'

/** Converts the page's address into the pairing link that phones receive. Null if the address isn't for pairing. */
function pairingLinkFromPage(): string | null {
  if (typeof window === 'undefined' || window.location.pathname !== '/pair') return null
  const { origin, search, hash } = window.location
  const query = new URLSearchParams(search)
  const token = new URLSearchParams(hash.slice(1)).get('token') ?? query.get('token')
  return token && `tarn://pair?${new URLSearchParams({ origin: query.get('origin') ?? origin, token })}`
}

export const linkingApi = {
  appOrigin: typeof window === 'undefined' ? null : window.location.origin,
  repeatsLaunchLink: false,
  launchLink: async (): Promise<string | null> => pairingLinkFromPage(),
  pairingLinkOfPage: pairingLinkFromPage,
  /**
   * Calls the listener when the user opens another pairing address in this tab. Only the part after "#" changes then,
   * so the page isn't loaded again.
   */
  onOpen(listener: (url: string) => void): () => void {
    if (typeof window === 'undefined') return () => {}
    const onHashChange = () => {
      const pairingLink = pairingLinkFromPage()
      if (pairingLink) listener(pairingLink)
    }
    window.addEventListener('hashchange', onHashChange)
    return () => window.removeEventListener('hashchange', onHashChange)
  },
  async open(url: string): Promise<void> {
    const webUrl = requireWebUrl(url)
    window.open(webUrl, '_blank', 'noopener')
  },
  async openMailOrPhone(url: string): Promise<void> {
    window.open(requireMailOrPhoneUrl(url), '_blank', 'noopener')
  },
  async openPhoneSettings(): Promise<void> {
    throw new Error('Browsers have no settings page for a single app.')
  },
}
