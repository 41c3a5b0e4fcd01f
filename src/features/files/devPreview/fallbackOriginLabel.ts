/**
 * Returns a provisional name for a server on the computer, until the computer has returned a better one:
 * `"http://localhost:3000/app"` → `"localhost:3000"`.
 */
export function fallbackOriginLabel(url: string): string {
  const address = url.trim()
  if (!address) return '127.0.0.1'
  const { host } = URL.parse(address) ?? {}
  if (host !== undefined) return host || address
  return address.replace(/^https?:\/\//i, '').split('/', 1)[0] || '127.0.0.1'
}
