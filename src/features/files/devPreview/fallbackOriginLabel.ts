/** What a server of the computer is called before the computer itself has named it. */
export function fallbackOriginLabel(url: string): string {
  const address = url.trim()
  if (!address) return '127.0.0.1'
  const { host } = URL.parse(address) ?? {}
  if (host !== undefined) return host || address
  return address.replace(/^https?:\/\//i, '').split('/', 1)[0] || '127.0.0.1'
}
