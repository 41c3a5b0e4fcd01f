// Bytes as standard Base64 with padding, for pictures that travel inside JSON. They are megabytes: the text is made
// of long pieces, since joining it letter by letter takes many times as long on a phone.
const CODES = Uint8Array.from('ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/', letter =>
  letter.charCodeAt(0),
)
const PADDING = '='.charCodeAt(0)

/** Whole groups of three, and few enough letters to be the arguments of one call. */
const PIECE = 3 * 2048

export function bytesToBase64(bytes: Uint8Array): string {
  const pieces: string[] = []
  const letters = new Uint8Array((PIECE / 3) * 4)
  for (let start = 0; start < bytes.length; start += PIECE) {
    const end = Math.min(start + PIECE, bytes.length)
    let to = 0
    for (let at = start; at < end; at += 3) {
      const bits = ((bytes[at] ?? 0) << 16) | ((bytes[at + 1] ?? 0) << 8) | (bytes[at + 2] ?? 0)
      letters[to++] = CODES[bits >> 18] ?? 0
      letters[to++] = CODES[(bits >> 12) & 63] ?? 0
      letters[to++] = at + 1 < end ? (CODES[(bits >> 6) & 63] ?? 0) : PADDING
      letters[to++] = at + 2 < end ? (CODES[bits & 63] ?? 0) : PADDING
    }
    // Engines take an array of bytes here, though the type asks for a plain one.
    const shown = letters.subarray(0, to) as unknown as number[]
    pieces.push(String.fromCharCode.apply(null, shown))
  }
  return pieces.join('')
}
