// The router splits a pairing link into parameters. This puts the link together again.
interface PairingParams {
  url?: unknown
  origin?: unknown
  token?: unknown
}

/** Null if there is no link. A parameter that occurs twice is ignored. */
export function pairingLinkFromParams({ url, origin, token }: PairingParams): string | null {
  const link = textParam(url)
  if (link) return link
  const parts = { origin: textParam(origin), token: textParam(token) }
  return parts.origin && parts.token ? `tarn://pair?${new URLSearchParams(parts)}` : null
}

const textParam = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
