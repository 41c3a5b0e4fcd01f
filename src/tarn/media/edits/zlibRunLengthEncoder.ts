// Compresses long runs of equal bytes, such as the rows of a mask, to a standard zlib stream. The time per run hardly
// depends on the run's length.

/**
 * The symbols with which zlib encodes the length of a match, starting with symbol 257. The length is `minLength` plus
 * the number in the `extraBits` after the symbol.
 */
const LENGTH_SYMBOLS = [
  0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 3, 3, 4, 4, 4, 4, 5, 5, 5, 5,
].map((extraBits, at, all) => ({
  minLength: all.slice(0, at).reduce((sum, bits) => sum + 2 ** bits, 3),
  extraBits,
}))
const MAX_MATCH_LENGTH = 258
const END_OF_BLOCK = 256
const ADLER_MODULUS = 65_521

export class ZlibRunLengthEncoder {
  private bytes = new Uint8Array(1024)
  private length = 0
  private bits = 0
  private bitCount = 0
  /** The last run, which isn't written yet because the next bytes may continue it. */
  private run = { byte: -1, count: 0 }
  /** This and `sumOfSums` are the two halves of the Adler-32 checksum. */
  private sum = 1
  private sumOfSums = 0

  constructor() {
    const zlibHeader = 0x0178
    this.writeBits(zlibHeader, 16)
    const lastBlockWithFixedCodes = 0b011
    this.writeBits(lastBlockWithFixedCodes, 3)
  }

  appendRun(byte: number, count: number): void {
    if (count === 0) return
    if (byte === this.run.byte) {
      this.run.count += count
      return
    }
    this.writeRun()
    this.run = { byte, count }
  }

  finish(): Uint8Array {
    this.writeRun()
    this.writeHuffmanSymbol(END_OF_BLOCK)
    if (this.bitCount > 0) this.writeBits(0, 8 - this.bitCount)
    for (const half of [this.sumOfSums, this.sum]) {
      this.writeBits(half >> 8, 8)
      this.writeBits(half & 255, 8)
    }
    return this.bytes.subarray(0, this.length)
  }

  private writeRun(): void {
    const { byte, count } = this.run
    if (count === 0) return
    // This gives the same Adler-32 checksum as adding the bytes one by one.
    this.sumOfSums = (this.sumOfSums + count * this.sum + byte * ((count * (count + 1)) / 2)) % ADLER_MODULUS
    this.sum = (this.sum + count * byte) % ADLER_MODULUS
    this.writeHuffmanSymbol(byte)
    let remaining = count - 1
    for (; remaining >= 3; remaining -= Math.min(remaining, MAX_MATCH_LENGTH))
      this.repeatLastByte(Math.min(remaining, MAX_MATCH_LENGTH))
    for (; remaining > 0; remaining--) this.writeHuffmanSymbol(byte)
  }

  /** Writes a match that repeats the previous byte `count` times. */
  private repeatLastByte(count: number): void {
    if (count === MAX_MATCH_LENGTH) this.writeHuffmanSymbol(285)
    else {
      let at = LENGTH_SYMBOLS.length - 1
      while ((LENGTH_SYMBOLS[at]?.minLength ?? 0) > count) at--
      const { minLength = 0, extraBits = 0 } = LENGTH_SYMBOLS[at] ?? {}
      this.writeHuffmanSymbol(257 + at)
      this.writeBits(count - minLength, extraBits)
    }
    const distanceOne = 0
    this.writeBits(distanceOne, 5)
  }

  private writeHuffmanSymbol(symbol: number): void {
    if (symbol < 144) this.writeHuffmanCode(0x30 + symbol, 8)
    else if (symbol < 256) this.writeHuffmanCode(0x190 + symbol - 144, 9)
    else if (symbol < 280) this.writeHuffmanCode(symbol - 256, 7)
    else this.writeHuffmanCode(0xc0 + symbol - 280, 8)
  }

  /** Huffman codes are written starting with their highest bit, numbers starting with their lowest. */
  private writeHuffmanCode(code: number, length: number): void {
    let reversed = 0
    for (let at = 0; at < length; at++) reversed |= ((code >> at) & 1) << (length - 1 - at)
    this.writeBits(reversed, length)
  }

  private writeBits(value: number, count: number): void {
    this.bits |= value << this.bitCount
    this.bitCount += count
    for (; this.bitCount >= 8; this.bitCount -= 8) {
      if (this.length === this.bytes.length) {
        const largerBuffer = new Uint8Array(this.length * 2)
        largerBuffer.set(this.bytes)
        this.bytes = largerBuffer
      }
      this.bytes[this.length++] = this.bits & 255
      this.bits >>>= 8
    }
  }
}
