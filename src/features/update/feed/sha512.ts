// SHA-512, because phones offer no synchronous version. Its constants are computed from the roots of the first primes,
// as the standard defines them.
const WORD_MASK = (1n << 64n) - 1n
const BLOCK_BYTES = 128

const PRIMES: bigint[] = []
// A number is prime if no smaller prime divides it. There is one prime for each of the 80 rounds.
for (let n = 2n; PRIMES.length < 80; n++) if (PRIMES.every(prime => n % prime !== 0n)) PRIMES.push(n)

/**
 * Returns the first 64 bits after the binary point of a prime's root. With `degree` 2 it is the square root, with 3 the
 * cube root.
 */
function rootBits(prime: bigint, degree: bigint): bigint {
  // Shifting the prime by 64 bits for each degree scales its root by 2^64, so the fraction can be
  // found with whole numbers.
  const target = prime << (64n * degree)
  let root = 0n
  // Tries each bit from the highest down and keeps it if the power doesn't exceed the target. Bits
  // 64 to 68 leave room for a whole part of up to 31, more than these primes need. The mask below
  // then removes that part.
  for (let bit = 1n << 68n; bit > 0n; bit >>= 1n) if ((root | bit) ** degree <= target) root |= bit
  return root & WORD_MASK
}

const INITIAL_STATE = PRIMES.slice(0, 8).map(prime => rootBits(prime, 2n))
const ROUND_CONSTANTS = PRIMES.map(prime => rootBits(prime, 3n))

const rotateRight = (word: bigint, by: bigint) => ((word >> by) | (word << (64n - by))) & WORD_MASK

export function sha512(message: Uint8Array): Uint8Array {
  // The 17 extra bytes are the 0x80 marker and a 16-byte length: 111 bytes of message give one
  // block, 112 give two.
  const padded = new Uint8Array(Math.ceil((message.length + 17) / BLOCK_BYTES) * BLOCK_BYTES)
  padded.set(message)
  padded[message.length] = 0x80
  const view = new DataView(padded.buffer)
  // The length is in bits and big-endian. Only the lower half of its field is written, as the
  // upper half stays zero for any array that fits in memory.
  view.setBigUint64(padded.length - 8, BigInt(message.length) * 8n)
  let state = INITIAL_STATE
  // Each block starts from the result of the one before. `processBlock` returns a new array, so
  // INITIAL_STATE stays intact for the next call.
  for (let at = 0; at < padded.length; at += BLOCK_BYTES) state = processBlock(state, view, at)
  const digest = new DataView(new ArrayBuffer(64))
  for (const [index, word] of state.entries()) digest.setBigUint64(index * 8, word)
  return new Uint8Array(digest.buffer)
}

function processBlock(state: readonly bigint[], view: DataView, at: number): bigint[] {
  const words: bigint[] = []
  const word = (index: number) => words[index] ?? 0n
  for (let t = 0; t < 80; t++) {
    if (t < 16) words.push(view.getBigUint64(at + t * 8))
    else {
      const [early, late] = [word(t - 15), word(t - 2)]
      const s0 = rotateRight(early, 1n) ^ rotateRight(early, 8n) ^ (early >> 7n)
      const s1 = rotateRight(late, 19n) ^ rotateRight(late, 61n) ^ (late >> 6n)
      // BigInts don't wrap at 64 bits, so sums must be masked.
      words.push((word(t - 16) + s0 + word(t - 7) + s1) & WORD_MASK)
    }
  }
  let [a = 0n, b = 0n, c = 0n, d = 0n, e = 0n, f = 0n, g = 0n, h = 0n] = state
  for (let t = 0; t < 80; t++) {
    const s1 = rotateRight(e, 14n) ^ rotateRight(e, 18n) ^ rotateRight(e, 41n)
    // `~e` is negative for a BigInt, and the mask turns it into the 64-bit complement.
    const chosen = (e & f) ^ (~e & WORD_MASK & g)
    // May exceed 64 bits. It is masked where it goes into the new `a` and `e`.
    const first = h + s1 + chosen + (ROUND_CONSTANTS[t] ?? 0n) + word(t)
    const s0 = rotateRight(a, 28n) ^ rotateRight(a, 34n) ^ rotateRight(a, 39n)
    const majority = (a & b) ^ (a & c) ^ (b & c)
    ;[h, g, f, e, d, c, b, a] = [
      g,
      f,
      e,
      (d + first) & WORD_MASK,
      c,
      b,
      a,
      (first + s0 + majority) & WORD_MASK,
    ]
  }
  return [a, b, c, d, e, f, g, h].map((value, index) => (value + (state[index] ?? 0n)) & WORD_MASK)
}
