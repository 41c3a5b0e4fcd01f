/** An identifier for a text: two hashes of 32 bits, which together never met in practice. */
export function stringHash(text: string): string {
  let fnv = 2_166_136_261
  let djb = 5381
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at)
    fnv = Math.imul(fnv ^ unit, 16_777_619)
    djb = (Math.imul(djb, 33) + unit) | 0
  }
  return (fnv >>> 0).toString(36) + (djb >>> 0).toString(36)
}
