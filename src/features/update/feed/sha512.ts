// SHA-512, for what no phone offers synchronously. Its constants are roots of the first primes, as published.
const WORD = (1n << 64n) - 1n
const BLOCK = 128

const PRIMES: bigint[] = []
for (let n = 2n; PRIMES.length < 80; n++) if (PRIMES.every(prime => n % prime !== 0n)) PRIMES.push(n)

/** The first 64 bits behind the point of the `power`th root. */
function rootBits(prime: bigint, power: bigint): bigint {
  const target = prime << (64n * power)
  let root = 0n
  for (let bit = 1n << 68n; bit > 0n; bit >>= 1n) if ((root | bit) ** power <= target) root |= bit
  return root & WORD
}

const START = PRIMES.slice(0, 8).map(prime => rootBits(prime, 2n))
const ROUNDS = PRIMES.map(prime => rootBits(prime, 3n))

const turned = (word: bigint, by: bigint) => ((word >> by) | (word << (64n - by))) & WORD

export function sha512(message: Uint8Array): Uint8Array {
  const padded = new Uint8Array(Math.ceil((message.length + 17) / BLOCK) * BLOCK)
  padded.set(message)
  padded[message.length] = 0x80
  const view = new DataView(padded.buffer)
  view.setBigUint64(padded.length - 8, BigInt(message.length) * 8n)
  let state = START
  for (let at = 0; at < padded.length; at += BLOCK) state = afterBlock(state, view, at)
  const digest = new DataView(new ArrayBuffer(64))
  for (const [place, word] of state.entries()) digest.setBigUint64(place * 8, word)
  return new Uint8Array(digest.buffer)
}

function afterBlock(state: readonly bigint[], view: DataView, at: number): bigint[] {
  const words: bigint[] = []
  const word = (place: number) => words[place] ?? 0n
  for (let t = 0; t < 80; t++) {
    if (t < 16) words.push(view.getBigUint64(at + t * 8))
    else {
      const [early, late] = [word(t - 15), word(t - 2)]
      const s0 = turned(early, 1n) ^ turned(early, 8n) ^ (early >> 7n)
      const s1 = turned(late, 19n) ^ turned(late, 61n) ^ (late >> 6n)
      words.push((word(t - 16) + s0 + word(t - 7) + s1) & WORD)
    }
  }
  let [a = 0n, b = 0n, c = 0n, d = 0n, e = 0n, f = 0n, g = 0n, h = 0n] = state
  for (let t = 0; t < 80; t++) {
    const s1 = turned(e, 14n) ^ turned(e, 18n) ^ turned(e, 41n)
    const chosen = (e & f) ^ (~e & WORD & g)
    const first = h + s1 + chosen + (ROUNDS[t] ?? 0n) + word(t)
    const s0 = turned(a, 28n) ^ turned(a, 34n) ^ turned(a, 39n)
    const majority = (a & b) ^ (a & c) ^ (b & c)
    ;[h, g, f, e, d, c, b, a] = [g, f, e, (d + first) & WORD, c, b, a, (first + s0 + majority) & WORD]
  }
  return [a, b, c, d, e, f, g, h].map((value, place) => (value + (state[place] ?? 0n)) & WORD)
}
