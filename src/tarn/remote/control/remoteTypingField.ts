// Turns a text field on the phone into a keyboard for the computer, which receives each change. The text stays in the
// field, because the phone's keyboard needs it to complete words.
import { withStraightQuotes } from '@/i18n/normalizeForSearch'
import type { Clock, Stop } from '../../clock'
import { computeTextEdit, type RemoteTextEdit } from './remoteTextEdit'

/**
 * An invisible character at the start of the field. Without it, the phone wouldn't report a Backspace in an empty
 * field.
 */
export const LIVE_TEXT_SENTINEL = '\u200b'

/** The field is cleared after this time without typing. */
const RESET_DELAY_MS = 1000
/**
 * Replaces `RESET_DELAY_MS` if the text ends with a letter or a Zhuyin tone mark. They may be the start of a Chinese or
 * Japanese character, which would be lost if the field were cleared.
 */
const COMPOSITION_RESET_DELAY_MS = 8000

export interface LiveTextEdit extends RemoteTextEdit {
  /** The text that the field must show now. */
  readonly nextValue: string
}

interface LiveTextOptions {
  clock: Clock
  /** Called after a pause in typing, with the text that the field must show now. */
  onReset: (value: string) => void
}

/** Tracks the text of the field, and determines which edits the computer has to receive. */
export class LiveTextSentinel {
  /**
   * One or two invisible characters at the start of the field. Their number changes each time the field is cleared, so
   * that text typed before that can be recognized.
   */
  private prefix = LIVE_TEXT_SENTINEL
  private fieldText = LIVE_TEXT_SENTINEL
  /** The text that the computer has received since the field was cleared. */
  private typedText = ''
  /** State before the last reset. The phone's keyboard may still report one more change of that text. */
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

  /**
   * Called when the user starts to compose a character in a browser, for example a Chinese one. Nothing is sent until
   * the character is complete.
   */
  beginComposition(): void {
    this.isComposing = true
    this.stopResetTimer()
  }

  /** `text` is the complete text of the field. */
  endComposition(text = this.fieldText): LiveTextEdit {
    this.isComposing = false
    return this.handleChangeText(text)
  }

  handleChangeText(text: string): LiveTextEdit {
    this.fieldText = text
    if (this.isComposing) return { nextValue: text, backspaces: 0, text: '' }

    const visibleText = stripSentinels(text)
    const sentinelCount = text.length - visibleText.length
    const newText = withKeyboardPunctuation(visibleText)
    if (this.beforeReset && newText && sentinelCount === this.beforeReset.start.length) {
      this.prefix = this.beforeReset.start
      this.typedText = this.beforeReset.typed
    }
    this.beforeReset = null
    const isSentinelDeleted = sentinelCount < this.prefix.length
    // If the user presses Backspace in the empty field, send a Backspace, because there may be text before the cursor
    // on the computer.
    const edit =
      isSentinelDeleted && !newText && !this.typedText
        ? { backspaces: 1, text: '' }
        : computeTextEdit(this.typedText, newText)
    this.typedText = newText
    if (isSentinelDeleted) this.fieldText = this.prefix + visibleText
    this.stopResetTimer()
    if (newText)
      this.stopResetTimer = this.options.clock.after(resetDelayFor(newText), () =>
        this.options.onReset(this.reset()),
      )
    return { ...edit, nextValue: this.fieldText }
  }

  /**
   * Clears the field, and returns the text that it must show now. Called when the computer's cursor may have moved,
   * because corrections of earlier text would then change the wrong place.
   */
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

/** Chinese characters are complete, unlike the letters from which they are composed. */
const MAY_BE_INCOMPLETE = /(?!\p{Script=Han})[\p{L}˙]$/u

const resetDelayFor = (text: string) =>
  MAY_BE_INCOMPLETE.test(text) ? COMPOSITION_RESET_DELAY_MS : RESET_DELAY_MS

/**
 * Restores the characters that the user typed. iPhones replace `"` by `“` and `--` by `—`, which breaks commands and
 * passwords. Doesn't change the `“` and `——` that Chinese keyboards type.
 */
function withKeyboardPunctuation(text: string): string {
  const withHyphens = text.replace(/(?<!—)—(?!—)/g, '--')
  return /\p{Script=Han}/u.test(text) ? withHyphens : withStraightQuotes(withHyphens)
}

export function stripSentinels(textWithInvisibleCharacters: string): string {
  return textWithInvisibleCharacters.replaceAll(LIVE_TEXT_SENTINEL, '')
}
