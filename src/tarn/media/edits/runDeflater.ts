// A zlib stream of bytes that come in long runs, such as the rows of a mask. A run costs the same whatever its
// length, up to the few bits that every 258 bytes of it take; every reader of zlib understands the result.

/** How many bytes a match of each symbol from 257 on copies at least, and how many bits tell the rest. */
const MATCHES = [0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 3, 3, 4, 4, 4, 4, 5, 5, 5, 5].map(
  (extraBits, at, all) => ({
    least: all.slice(0, at).reduce((sum, bits) => sum + 2 ** bits, 3),
    extraBits,
  }),
)
const LONGEST_MATCH = 258
const END = 256
const ADLER = 65_521

export class RunDeflater {
  private bytes = new Uint8Array(1024)
  private length = 0
  private bits = 0
  private bitCount = 0
  private run = { byte: -1, count: 0 }
  private sum = 1
  private sumOfSums = 0

  constructor() {
    const madeFast = 0x0178
    this.write(madeFast, 16)
    const onlyBlockWithFixedCodes = 0b011
    this.write(onlyBlockWithFixedCodes, 3)
  }

  put(byte: number, count: number): void {
    if (count === 0) return
    if (byte === this.run.byte) {
      this.run.count += count
      return
    }
    this.endRun()
    this.run = { byte, count }
  }

  finish(): Uint8Array {
    this.endRun()
    this.symbol(END)
    if (this.bitCount > 0) this.write(0, 8 - this.bitCount)
    for (const half of [this.sumOfSums, this.sum]) {
      this.write(half >> 8, 8)
      this.write(half & 255, 8)
    }
    return this.bytes.subarray(0, this.length)
  }

  private endRun(): void {
    const { byte, count } = this.run
    if (count === 0) return
    // What adding the bytes one by one would come to.
    this.sumOfSums = (this.sumOfSums + count * this.sum + byte * ((count * (count + 1)) / 2)) % ADLER
    this.sum = (this.sum + count * byte) % ADLER
    this.symbol(byte)
    let left = count - 1
    for (; left >= 3; left -= Math.min(left, LONGEST_MATCH)) this.copyLast(Math.min(left, LONGEST_MATCH))
    for (; left > 0; left--) this.symbol(byte)
  }

  /** Repeats the byte before. */
  private copyLast(count: number): void {
    if (count === LONGEST_MATCH) this.symbol(285)
    else {
      let at = MATCHES.length - 1
      while ((MATCHES[at]?.least ?? 0) > count) at--
      const { least = 0, extraBits = 0 } = MATCHES[at] ?? {}
      this.symbol(257 + at)
      this.write(count - least, extraBits)
    }
    const oneBack = 0
    this.write(oneBack, 5)
  }

  private symbol(symbol: number): void {
    if (symbol < 144) this.code(0x30 + symbol, 8)
    else if (symbol < 256) this.code(0x190 + symbol - 144, 9)
    else if (symbol < 280) this.code(symbol - 256, 7)
    else this.code(0xc0 + symbol - 280, 8)
  }

  /** Codes stand in the stream with their first bit first, numbers with their last. */
  private code(code: number, length: number): void {
    let turned = 0
    for (let at = 0; at < length; at++) turned |= ((code >> at) & 1) << (length - 1 - at)
    this.write(turned, length)
  }

  private write(value: number, count: number): void {
    this.bits |= value << this.bitCount
    this.bitCount += count
    for (; this.bitCount >= 8; this.bitCount -= 8) {
      if (this.length === this.bytes.length) {
        const longer = new Uint8Array(this.length * 2)
        longer.set(this.bytes)
        this.bytes = longer
      }
      this.bytes[this.length++] = this.bits & 255
      this.bits >>>= 8
    }
  }
}
