// A pairing link as the router hands it over, put together again.
interface PairingParams {
  url?: unknown
  origin?: unknown
  token?: unknown
}

/** Null when there is none. A parameter that is given twice counts as absent. */
export function pairingLinkFromParams({ url, origin, token }: PairingParams): string | null {
  const link = textParam(url)
  if (link) return link
  const parts = { origin: textParam(origin), token: textParam(token) }
  return parts.origin && parts.token ? `tarn://pair?${new URLSearchParams(parts)}` : null
}

const textParam = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
