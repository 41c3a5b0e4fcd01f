// A pairing link as the router hands it over, put together again.
interface PairingParams {
  url?: unknown
  origin?: unknown
  token?: unknown
}

/** Null when there is none. A parameter that is given twice counts as absent. */
export function pairingLinkFromParams({ url, origin, token }: PairingParams): string | null {
  const whole = given(url)
  if (whole) return whole
  const parts = { origin: given(origin), token: given(token) }
  return parts.origin && parts.token ? `tarn://pair?${new URLSearchParams(parts)}` : null
}

const given = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
