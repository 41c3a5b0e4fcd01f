// Addresses at which the computer serves something to itself: they mean nothing on the phone.

const LOOPBACK = new Set(['127.0.0.1', 'localhost', '[::1]', '::1'])

export function isLoopbackUrl(text: string): boolean {
  const url = text.trim()
  if (!/^https?:\/\//i.test(url)) return false
  try {
    return LOOPBACK.has(new URL(url).hostname.toLowerCase())
  } catch {
    return /^https?:\/\/(?:127\.0\.0\.1|localhost|\[::1\])(?::\d+)?(?:[/?#]|$)/i.test(url)
  }
}
