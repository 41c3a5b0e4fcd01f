// Makes an ordinary text field of the phone the computer's keyboard. The field keeps what was typed, since phones
// build on it while they complete words and put Chinese together; the computer gets what changed.
import type { Clock, Stop } from '../../clock'
import { difference, type TypedText } from './typedText'

/** Without it in the field, a phone wouldn't tell of a Backspace that has nothing to take. */
export const LIVE_TEXT_SENTINEL = '\u200b'

/** The field is emptied once nothing was typed for so long. */
const PAUSE_MS = 1000
/** Phones don't tell whether Latin letters are Chinese whose signs are still being chosen. Emptied, they'd be lost. */
const CHOOSING_MS = 8000

export interface LiveTextEdit extends TypedText {
  /** What the field is to show now. */
  readonly nextValue: string
}

interface LiveTextOptions {
  clock: Clock
  /** Typing paused: the field is to show this now. */
  onRest: (value: string) => void
}

export class LiveTextSentinel {
  /** Turns between one and two sentinels, so that what was typed into the field before it was emptied is known. */
  private start = LIVE_TEXT_SENTINEL
  private field = LIVE_TEXT_SENTINEL
  /** What the computer got since the field was emptied. */
  private typed = ''
  private before: { start: string; typed: string } | null = null
  private isComposing = false
  private stopPause: Stop = () => {}
  private readonly options: LiveTextOptions

  constructor(options: LiveTextOptions) {
    this.options = options
  }

  get value(): string {
    return this.field
  }

  /** Browsers tell when a character is being put together. Nothing of it leaves until it is whole. */
  beginComposition(): void {
    this.isComposing = true
    this.stopPause()
  }

  /** With what the whole field holds then. */
  endComposition(text = this.field): LiveTextEdit {
    this.isComposing = false
    return this.handleChangeText(text)
  }

  handleChangeText(text: string): LiveTextEdit {
    this.field = text
    if (this.isComposing) return { nextValue: text, backspaces: 0, text: '' }

    const now = stripSentinels(text)
    const sentinels = text.length - now.length
    if (this.before && now && sentinels === this.before.start.length) {
      this.start = this.before.start
      this.typed = this.before.typed
    }
    this.before = null
    const isStartGone = sentinels < this.start.length
    // There was nothing in the field, but there may be on the computer.
    const edit =
      isStartGone && !now && !this.typed ? { backspaces: 1, text: '' } : difference(this.typed, now)
    this.typed = now
    if (isStartGone) this.field = this.start + now
    this.stopPause()
    if (now)
      this.stopPause = this.options.clock.after(pauseAfter(now), () => this.options.onRest(this.reset()))
    return { ...edit, nextValue: this.field }
  }

  /** Whatever moves the cursor on the computer ends the word in the field. Gives what the field is to show. */
  reset(): string {
    this.stopPause()
    this.isComposing = false
    if (this.typed) {
      this.before = { start: this.start, typed: this.typed }
      this.start = this.start === LIVE_TEXT_SENTINEL ? LIVE_TEXT_SENTINEL.repeat(2) : LIVE_TEXT_SENTINEL
      this.typed = ''
    }
    this.field = this.start
    return this.field
  }
}

const pauseAfter = (text: string) => (/[a-z]$/i.test(text) ? CHOOSING_MS : PAUSE_MS)

export function stripSentinels(text: string): string {
  return text.replaceAll(LIVE_TEXT_SENTINEL, '')
}
