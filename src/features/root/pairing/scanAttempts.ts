// A camera reports the code it sees again and again. One attempt runs at a time, and a code that failed rests
// a moment before it is tried again.
const RETRY_SAME_CODE_MS = 3000

interface ScannedCode {
  data?: string
  raw?: string
}

/** Some cameras report the text "null" beside the real one. */
export function codeText({ data, raw }: ScannedCode): string {
  const text = data?.trim()
  return text && text !== 'null' ? text : (raw?.trim() ?? '')
}

export class ScanAttempts {
  private inFlight = false
  private failed: { text: string; at: number } | null = null
  private readonly now: () => number

  constructor(now: () => number = Date.now) {
    this.now = now
  }

  async take(code: ScannedCode, pair: (text: string) => Promise<boolean>): Promise<void> {
    const text = codeText(code)
    if (!text || this.inFlight) return
    if (this.failed?.text === text && this.now() - this.failed.at < RETRY_SAME_CODE_MS) return
    this.inFlight = true
    const paired = await pair(text).catch(() => false)
    this.failed = paired ? null : { text, at: this.now() }
    this.inFlight = false
  }
}
