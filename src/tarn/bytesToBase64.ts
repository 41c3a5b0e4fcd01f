// Encodes bytes as standard Base64 with padding. A remote screen sends many large images per second, and each step is
// slow on the phone's JavaScript engine. Therefore, three 16-bit words are read and two 32-bit words written at a time.
const ALPHABET = Uint8Array.from('ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/', letter =>
  letter.charCodeAt(0),
)
const PADDING = '='.charCodeAt(0)

/**
 * Number of bytes that are encoded at a time. It must be a multiple of six, and small enough to pass all characters to
 * `String.fromCharCode` in one call.
 */
const CHUNK_BYTES = 6 * 1024

export function bytesToBase64(bytes: Uint8Array): string {
  // A `Uint16Array` can only start at an even offset.
  const source = bytes.byteOffset % 2 ? bytes.slice() : bytes
  const end = source.length - (source.length % 6)
  const letters = new Uint8Array((CHUNK_BYTES / 3) * 4)
  const chunks: string[] = []
  for (let start = 0; start < end; start += CHUNK_BYTES) {
    const length = Math.min(CHUNK_BYTES, end - start)
    encodeWords(new Uint16Array(source.buffer, source.byteOffset + start, length / 2), letters)
    chunks.push(textOf(length === CHUNK_BYTES ? letters : letters.subarray(0, (length / 3) * 4)))
  }
  chunks.push(encodeRemainder(source.subarray(end)))
  return chunks.join('')
}

/** Encodes 16-bit words. This requires little-endian byte order, which all phones and their computers use. */
function encodeWords(words: Uint16Array, letters: Uint8Array): void {
  tables ??= makeTables()
  const { whole, first, last } = tables
  // Each element contains four letters.
  const letterGroups = new Int32Array(letters.buffer)
  const end = words.length
  let to = 0
  for (let at = 0; at < end; at += 3) {
    const x = words[at]!
    const y = words[at + 1]!
    const z = words[at + 2]!
    letterGroups[to] = first[x]! | (whole[(x & 0xf00) | (y & 0xff)]! << 16)
    letterGroups[to + 1] = whole[((y >> 8) << 4) | ((z >> 4) & 15)]! | (last[z]! << 16)
    to += 2
  }
}

/**
 * Tables that convert 12 bits to two Base64 characters. The index of `whole` is the 12 bits. The index of `first` and
 * `last` is a 16-bit word, of which they convert the first or last 12 bits.
 */
let tables: Record<'whole' | 'first' | 'last', Uint16Array> | null = null

function makeTables() {
  const whole = Uint16Array.from(
    { length: 1 << 12 },
    (_, bits) => ALPHABET[bits >> 6]! | (ALPHABET[bits & 63]! << 8),
  )
  const first = new Uint16Array(1 << 16)
  const last = new Uint16Array(1 << 16)
  for (let word = 0; word < 1 << 16; word++) {
    const [low, high] = [word & 0xff, word >> 8]
    first[word] = whole[(low << 4) | (high >> 4)]!
    last[word] = whole[((low & 15) << 8) | high]!
  }
  return { whole, first, last }
}

function encodeRemainder(bytes: Uint8Array): string {
  const letters: number[] = []
  for (let at = 0; at < bytes.length; at += 3) {
    const bits = (bytes[at]! << 16) | ((bytes[at + 1] ?? 0) << 8) | (bytes[at + 2] ?? 0)
    letters.push(ALPHABET[bits >> 18]!, ALPHABET[(bits >> 12) & 63]!)
    letters.push(at + 1 < bytes.length ? ALPHABET[(bits >> 6) & 63]! : PADDING)
    letters.push(at + 2 < bytes.length ? ALPHABET[bits & 63]! : PADDING)
  }
  return String.fromCharCode(...letters)
}

/** The cast is safe, because `apply` also accepts an array of bytes. */
const textOf = (letters: Uint8Array) => String.fromCharCode.apply(null, letters as unknown as number[])
