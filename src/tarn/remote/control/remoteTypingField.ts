// Turns a text field on the phone into a keyboard for the computer, which receives each change. The text stays in the
// field, because the phone's keyboard needs it to complete words.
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
  /**
   * True on iPhones, which replace `"` by `“` and `--` by `—` while the user types. This would break commands and
   * passwords, so the computer receives what the user typed.
   */
  hasSmartPunctuation: boolean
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
  /** Whether the latest text with letters was Chinese. Chinese keyboards type `“` and `——` on purpose. */
  private isChinese = false
  /** Whether the phone has replaced `--` in the field. Otherwise, the user has typed its dashes on purpose. */
  private hasReplacedHyphens = false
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
    if (this.beforeReset && visibleText && sentinelCount === this.beforeReset.start.length) {
      this.prefix = this.beforeReset.start
      this.typedText = this.beforeReset.typed
    }
    this.beforeReset = null
    const newText = this.options.hasSmartPunctuation ? this.restorePunctuation(visibleText) : visibleText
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
      this.stopResetTimer = this.options.clock.after(resetDelayFor(visibleText), () =>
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
    this.hasReplacedHyphens = false
    this.fieldText = this.prefix
    return this.fieldText
  }

  /** Returns the text as the user typed it, before the phone replaced quotation marks and hyphens. */
  private restorePunctuation(text: string): string {
    if (/\p{L}/u.test(text)) this.isChinese = /\p{Script=Han}/u.test(text)
    const withQuotes = this.isChinese ? text : text.replace(/[“”„«»]/g, '"').replace(/[‘’‚‹›]/g, "'")
    let changedAt = 0
    while (changedAt < withQuotes.length && withQuotes[changedAt] === this.typedText[changedAt]) changedAt++
    const isHyphenReplaced = this.typedText[changedAt] === '-' && /[—–]/.test(withQuotes.charAt(changedAt))
    this.hasReplacedHyphens = isHyphenReplaced || (this.hasReplacedHyphens && /[—–]/.test(text))
    if (!this.hasReplacedHyphens) return withQuotes
    return withQuotes.replace(/[—–]+/g, dashes =>
      this.isChinese && dashes.length > 1 ? dashes : '--'.repeat(dashes.length),
    )
  }
}

/**
 * Chinese characters are complete, unlike the letters from which they are composed. After an opening quotation mark,
 * the next character shows whether the text is Chinese.
 */
const MAY_BE_INCOMPLETE = /(?!\p{Script=Han})[\p{L}˙“‘]$/u

const resetDelayFor = (text: string) =>
  MAY_BE_INCOMPLETE.test(text) ? COMPOSITION_RESET_DELAY_MS : RESET_DELAY_MS

export function stripSentinels(textWithInvisibleCharacters: string): string {
  return textWithInvisibleCharacters.replaceAll(LIVE_TEXT_SENTINEL, '')
}
