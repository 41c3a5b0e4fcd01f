// Returns a short hash of a text: always 16 hex digits. Not for security. The phone stores these hashes, so a text must
// always have the same one.
export function hashCacheKey(text: string): string {
  // Two 32-bit hashes: FNV-1a, and a variant with other constants, because 32 bits alone would collide too often.
  let first = 0x811c9dc5
  let second = 0x01000193
  for (let i = 0; i < text.length; i++) {
    const charCode = text.charCodeAt(i)
    first = Math.imul(first ^ charCode, 0x01000193)
    second = Math.imul(second ^ (charCode + i), 0x85ebca6b)
  }
  return [first, second].map(half => (half >>> 0).toString(16).padStart(8, '0')).join('')
}
