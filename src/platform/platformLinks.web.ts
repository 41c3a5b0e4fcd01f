// In a browser the app has an address of its own, and opens others in new tabs.
import { requireMailOrPhoneUrl, requireWebUrl } from './externalUrl'

/** The page's own address when the computer printed it for pairing, in the form that phones are handed. */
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
  /** Another printed address, opened in the page of an earlier one, differs from it behind the "#" alone. */
  onOpen(listener: (url: string) => void): () => void {
    if (typeof window === 'undefined') return () => {}
    const onHashChange = () => {
      const address = pairingLinkFromPage()
      if (address) listener(address)
    }
    window.addEventListener('hashchange', onHashChange)
    return () => window.removeEventListener('hashchange', onHashChange)
  },
  async open(url: string): Promise<void> {
    const page = requireWebUrl(url)
    window.open(page, '_blank', 'noopener')
  },
  async openMailOrPhone(url: string): Promise<void> {
    window.open(requireMailOrPhoneUrl(url), '_blank', 'noopener')
  },
  async openPhoneSettings(): Promise<void> {
    throw new Error('Browsers have no settings page for a single app.')
  },
}
