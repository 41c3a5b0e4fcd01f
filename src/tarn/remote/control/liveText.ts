// Makes an ordinary text field of the phone the computer's keyboard. The field keeps what was typed, since phones
// build on it while they complete words and put Chinese together; the computer gets what changed.
import type { Clock, Stop } from '../../clock'
import { computeTextEdit, type TextEdit } from './textEdit'

/** Without it in the field, a phone wouldn't tell of a Backspace that has nothing to take. */
export const LIVE_TEXT_SENTINEL = '\u200b'

/** The field is emptied once nothing was typed for so long. */
const RESET_DELAY_MS = 1000
/** Phones don't tell whether Latin letters are Chinese whose signs are still being chosen. Emptied, they'd be lost. */
const COMPOSITION_RESET_DELAY_MS = 8000

export interface LiveTextEdit extends TextEdit {
  /** What the field is to show now. */
  readonly nextValue: string
}

interface LiveTextOptions {
  clock: Clock
  /** Typing paused: the field is to show this now. */
  onReset: (value: string) => void
}

export class LiveTextSentinel {
  /** Turns between one and two sentinels, so that what was typed into the field before it was emptied is known. */
  private prefix = LIVE_TEXT_SENTINEL
  private fieldText = LIVE_TEXT_SENTINEL
  /** What the computer got since the field was emptied. */
  private typedText = ''
  private beforeReset: { start: string; typed: string } | null = null
  private isComposing = false
  private stopResetTimer: Stop = () => {}
  private readonly options: LiveTextOptions

  constructor(options: LiveTextOptions) {
    this.options = options
  }

  get value(): string {
    return this.fieldText
  }

  /** Browsers tell when a character is being put together. Nothing of it leaves until it is whole. */
  beginComposition(): void {
    this.isComposing = true
    this.stopResetTimer()
  }

  /** With what the whole field holds then. */
  endComposition(text = this.fieldText): LiveTextEdit {
    this.isComposing = false
    return this.handleChangeText(text)
  }

  handleChangeText(text: string): LiveTextEdit {
    this.fieldText = text
    if (this.isComposing) return { nextValue: text, backspaces: 0, text: '' }

    const newText = stripSentinels(text)
    const sentinelCount = text.length - newText.length
    if (this.beforeReset && newText && sentinelCount === this.beforeReset.start.length) {
      this.prefix = this.beforeReset.start
      this.typedText = this.beforeReset.typed
    }
    this.beforeReset = null
    const isSentinelDeleted = sentinelCount < this.prefix.length
    // There was nothing in the field, but there may be on the computer.
    const edit =
      isSentinelDeleted && !newText && !this.typedText
        ? { backspaces: 1, text: '' }
        : computeTextEdit(this.typedText, newText)
    this.typedText = newText
    if (isSentinelDeleted) this.fieldText = this.prefix + newText
    this.stopResetTimer()
    if (newText)
      this.stopResetTimer = this.options.clock.after(resetDelayFor(newText), () =>
        this.options.onReset(this.reset()),
      )
    return { ...edit, nextValue: this.fieldText }
  }

  /** Whatever moves the cursor on the computer ends the word in the field. Gives what the field is to show. */
  reset(): string {
    this.stopResetTimer()
    this.isComposing = false
    if (this.typedText) {
      this.beforeReset = { start: this.prefix, typed: this.typedText }
      this.prefix = this.prefix === LIVE_TEXT_SENTINEL ? LIVE_TEXT_SENTINEL.repeat(2) : LIVE_TEXT_SENTINEL
      this.typedText = ''
    }
    this.fieldText = this.prefix
    return this.fieldText
  }
}

const resetDelayFor = (text: string) => (/[a-z]$/i.test(text) ? COMPOSITION_RESET_DELAY_MS : RESET_DELAY_MS)

export function stripSentinels(text: string): string {
  return text.replaceAll(LIVE_TEXT_SENTINEL, '')
}
