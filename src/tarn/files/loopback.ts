// Recognizes addresses of servers on the computer itself, such as "localhost". The phone can't open them directly.

const LOOPBACK = new Set(['127.0.0.1', 'localhost', '[::1]', '::1'])

export function isLoopbackUrl(address: string): boolean {
  const url = address.trim()
  if (!/^https?:\/\//i.test(url)) return false
  try {
    return LOOPBACK.has(new URL(url).hostname.toLowerCase())
  } catch {
    // `URL` rejects some addresses, for example if the port is invalid.
    return /^https?:\/\/(?:127\.0\.0\.1|localhost|\[::1\])(?::\d+)?(?:[/?#]|$)/i.test(url)
  }
}
