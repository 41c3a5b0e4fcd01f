// Decodes signatures and keys in Base64. Returns null if the text is invalid, but allows white space.
const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/'

export function decodeTarnUpdateBase64Strict(base64Text: string): Uint8Array | null {
  const packed = base64Text.replace(/\s/g, '')
  if (packed === '' || packed.length % 4 !== 0 || !/^[A-Za-z\d+/]*={0,2}$/.test(packed)) return null
  const padding = packed.endsWith('==') ? 2 : packed.endsWith('=') ? 1 : 0
  const bytes = new Uint8Array((packed.length / 4) * 3 - padding)
  for (let at = 0, to = 0; at < packed.length; at += 4) {
    let bits = 0
    for (let i = at; i < at + 4; i++) bits = (bits << 6) | Math.max(ALPHABET.indexOf(packed.charAt(i)), 0)
    // Padding needs no special case. It would be written beyond the end of the array, which has no effect.
    for (const shift of [16, 8, 0]) bytes[to++] = (bits >> shift) & 0xff
  }
  return bytes
}
