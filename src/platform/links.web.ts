// In a browser the app has an address of its own, and opens others in new tabs.

/** The page's own address when the computer printed it for pairing, in the form that phones are handed. */
function pairingAddress(): string | null {
  if (typeof window === 'undefined' || window.location.pathname !== '/pair') return null
  const { origin, search, hash } = window.location
  const query = new URLSearchParams(search)
  const token = new URLSearchParams(hash.slice(1)).get('token') ?? query.get('token')
  return token && `tarn://pair?${new URLSearchParams({ origin: query.get('origin') ?? origin, token })}`
}

export const links = {
  appOrigin: typeof window === 'undefined' ? null : window.location.origin,
  initial: async (): Promise<string | null> => pairingAddress(),
  ofThisPage: pairingAddress,
  onOpen: (_listener: (url: string) => void) => () => {},
  async open(url: string): Promise<void> {
    window.open(url, '_blank', 'noopener')
  },
  async openPhoneSettings(): Promise<void> {
    throw new Error('A browser has no page for the permissions of one app.')
  },
}
