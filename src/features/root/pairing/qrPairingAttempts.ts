// A camera reports the same code again and again. Only one attempt runs at a time, and a code that failed is retried
// after a delay.
const RETRY_SAME_CODE_MS = 3000

interface ScannedCode {
  data?: string
  raw?: string
}

/** Some cameras report the text "null" in `data`, and the real text in `raw`. */
export function readScannedText({ data, raw }: ScannedCode): string {
  const text = data?.trim()
  return text && text !== 'null' ? text : (raw?.trim() ?? '')
}

export class QrPairingAttempts {
  private isPairing = false
  private lastFailure: { text: string; at: number } | null = null
  private readonly now: () => number

  constructor(now: () => number = Date.now) {
    this.now = now
  }

  async pairWithCode(code: ScannedCode, pair: (text: string) => Promise<boolean>): Promise<void> {
    const text = readScannedText(code)
    if (!text || this.isPairing) return
    if (this.lastFailure?.text === text && this.now() - this.lastFailure.at < RETRY_SAME_CODE_MS) return
    this.isPairing = true
    const paired = await pair(text).catch(() => false)
    this.lastFailure = paired ? null : { text, at: this.now() }
    this.isPairing = false
  }
}
