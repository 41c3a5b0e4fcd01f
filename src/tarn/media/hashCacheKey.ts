// Shortens a long cache key, so that it can name a folder on the phone's disk.
export function hashCacheKey(text: string): string {
  let first = 0x811c9dc5
  let second = 0x01000193
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i)
    first = Math.imul(first ^ unit, 0x01000193)
    second = Math.imul(second ^ (unit + i), 0x85ebca6b)
  }
  return [first, second].map(half => (half >>> 0).toString(16).padStart(8, '0')).join('')
}
