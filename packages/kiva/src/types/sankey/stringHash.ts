/** Returns a short identifier for a text. It combines two 32-bit hashes, so that collisions are very unlikely. */
export function stringHash(text: string): string {
  let fnv = 2_166_136_261
  let djb = 5381
  for (let at = 0; at < text.length; at++) {
    const charCode = text.charCodeAt(at)
    fnv = Math.imul(fnv ^ charCode, 16_777_619)
    djb = (Math.imul(djb, 33) + charCode) | 0
  }
  return (fnv >>> 0).toString(36) + (djb >>> 0).toString(36)
}
