// Finds what a text could hide from the reader: invisible characters, characters that change the reading direction, and
// long runs of spaces.
//
// Use `markInvisibleCharacters` for texts that the user has to approve, and `removeInvisibleCharacters` for texts that
// the user sends.

/**
 * Gaps of this size may hide text: spaces in a row, spaces at the start of a line, and line breaks in a row. No
 * ordinary command or sentence contains that many.
 */
const MIN_LONG_RUN = 16
const MIN_DEEP_INDENT = 40
const MIN_HIDING_LINES = 4
/**
 * Invisible characters are replaced by marks such as "⟨U+200B ×3⟩". A run that would need more marks than this gets a
 * single one, because many marks could push the rest of the text out of sight.
 */
const MAX_SEPARATE_MARKS = 8

const INVISIBLE = [
  // Control characters except tab and line feed, and other characters that Unicode defines as invisible.
  '\\0-\\x08\\x0b-\\x1f\\x7f-\\x9f\\xad\\u034f\\u061c\\u115f\\u1160\\u17b4\\u17b5\\u180b-\\u180f\\u200b-\\u200f',
  '\\u2028-\\u202e\\u2060-\\u206f\\u2800\\u3164\\ufe00-\\ufe0f\\ufeff\\uffa0\\ufff0-\\ufffc\\u{e0000}-\\u{e0fff}',
  // Control characters for musical notation, shorthand and hieroglyphs.
  '\\u{13430}-\\u{1343f}\\u{1bca0}-\\u{1bca3}\\u{1d159}\\u{1d173}-\\u{1d17a}',
].join('')
/** Unusual kinds of spaces. They are harmless in a sentence, but a shell treats them as letters. */
const SPECIAL_SPACES = '\\xa0\\u1680\\u2000-\\u200a\\u202f\\u205f\\u3000'

const INVISIBLE_RUN = new RegExp(`[${INVISIBLE}]+`, 'gu')
const HIDING_RUN = new RegExp(
  `[${INVISIBLE}${SPECIAL_SPACES} \\t\\n]{2,}|[${INVISIBLE}${SPECIAL_SPACES}]`,
  'gu',
)
const SAME_CHARACTERS = /[ \t]+|\n+|(.)\1*/gsu
const IS_SPECIAL_SPACE = new RegExp(`^[${SPECIAL_SPACES}]`, 'u')

export interface MarkInvisibleCharactersOptions {
  /** True if the text is a command that will be run. In a command, unusual spaces are suspicious. */
  asCommand?: boolean
}

export function markInvisibleCharacters(
  text: string,
  { asCommand = false }: MarkInvisibleCharactersOptions = {},
): string {
  return text.replace(HIDING_RUN, (run: string, at: number) => {
    const joinerLength = joinerLengthOf(run, text, at)
    return (
      run.slice(0, joinerLength) + markRun(run.slice(joinerLength), at === 0 && joinerLength === 0, asCommand)
    )
  })
}

function markRun(run: string, startsText: boolean, asCommand: boolean): string {
  const lines = run.split('\n').length - 1
  if (lines >= MIN_HIDING_LINES) return `\n⟨↵ ×${lines}⟩\n`
  const groups = run.match(SAME_CHARACTERS) ?? []
  if (groups.length > MAX_SEPARATE_MARKS) return `⟨${formatCodePoint(run)} … ×${[...run].length}⟩`
  return groups
    .map((group, i) => {
      const count = [...group].length
      const isBlank = /^[ \t]/.test(group)
      if (group[0] === '\n' || (group === '\r' && groups[i + 1]?.[0] === '\n')) return group
      if (isBlank || (!asCommand && IS_SPECIAL_SPACE.test(group))) {
        const isIndentation = i === 0 ? startsText : groups[i - 1]?.[0] === '\n'
        if (count < (isIndentation ? MIN_DEEP_INDENT : MIN_LONG_RUN)) return group
      }
      const name = isBlank ? (group.includes(' ') ? '␣' : '⇥') : formatCodePoint(group)
      return count === 1 ? `⟨${name}⟩` : `⟨${name} ×${count}⟩`
    })
    .join('')
}

/**
 * Joins all lines, so that nothing can be hidden below empty ones. For texts that are shown with a question, or sent in
 * the user's name.
 */
export const joinLinesIntoParagraph = (text: string): string =>
  markInvisibleCharacters(text.trim().replace(/\s+/g, ' '))

/** "U+200B". */
export const formatCodePoint = (character: string) =>
  `U+${character.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')}`

const PLAIN_ASCII = /^[\n\t\x20-\x7e]*$/
const LETTER = 'A-Za-z\\xc0-\\u1fff\\u3040-\\ud7ff'
const NARROW = '\\u2004-\\u200a\\u202f\\u205f'
/**
 * Unusual spaces that nobody would notice: narrow ones before a name or between two letters, and all kinds at the end
 * of a name. " · " separates names.
 */
const UNNOTICED_SPACES = new RegExp(
  `(?<=^| · )[${NARROW}\\xa0]+|[${SPECIAL_SPACES}]+(?=$| · )|(?<=[${LETTER}])[${NARROW}]+(?=[${LETTER}])`,
  'gu',
)

/**
 * Marks invisible characters in a name. Otherwise, two different names in a list could look the same, or a name could
 * reverse the text around it.
 */
export function markInvisibleCharactersInName(name: string): string {
  if (PLAIN_ASCII.test(name)) return name
  return name
    .replace(INVISIBLE_RUN, (run: string, at: number) => {
      const joinerLength = joinerLengthOf(run, name, at)
      const rest = run.slice(joinerLength)
      return (
        run.slice(0, joinerLength) +
        (rest === '\r' && name[at + run.length] === '\n' ? rest : markRun(rest, false, true))
      )
    })
    .replace(UNNOTICED_SPACES, blanks => markRun(blanks, false, true))
}

/**
 * Removes ordinary spaces and line breaks at both ends. Unusual spaces stay, because they are part of the command or
 * name.
 */
export const trimAsciiWhitespace = (text: string): string =>
  text.replace(/^[ \t\r\n]+|(?<![ \t\r\n])[ \t\r\n]+$/g, '')

export interface SourceCodeSegment {
  text: string
  /** Shown instead of `text`, which is invisible. */
  mark?: string
}

/** Not even code needs this many spaces in a row. */
const MIN_HIDING_SPACES = 80
const HIDING_IN_CODE = new RegExp(`[${INVISIBLE}]+|[${SPECIAL_SPACES} \\t]{${MIN_HIDING_SPACES},}`, 'gu')

/**
 * Splits code into visible parts and invisible ones, which get a mark. Spaces get a mark only if they push the rest of
 * the line out of sight. Null if nothing is hidden.
 */
export function markInvisibleCharactersInCode(code: string): SourceCodeSegment[] | null {
  const parts: SourceCodeSegment[] = []
  let end = 0
  for (const { 0: run, index } of code.matchAll(HIDING_IN_CODE)) {
    const at = index + joinerLengthOf(run, code, index)
    const text = code.slice(at, index + run.length)
    // Skip the invisible part of a Windows line ending.
    if (!text || (text === '\r' && (code[at + 1] ?? '\n') === '\n')) continue
    if (at > end) parts.push({ text: code.slice(end, at) })
    parts.push({ text, mark: markRun(text, false, true) })
    end = at + text.length
  }
  if (parts.length === 0) return null
  return end < code.length ? [...parts, { text: code.slice(end) }] : parts
}

/** A phone can't show a longer line without scrolling. */
const MAX_VISIBLE_COLUMNS = 36
/** The maximum width of a tab. */
const TAB = ' '.repeat(8)
/**
 * Code with at most this many lines is probably a command. In a command, every long line counts as cut off, because its
 * visible part could look complete.
 */
const MAX_COMMAND_LINES = 3
const WIDE_GAP = new RegExp(
  `\\S[${SPECIAL_SPACES} ]{4,}\\S|^[${SPECIAL_SPACES} ]{${MAX_VISIBLE_COLUMNS}}`,
  'u',
)
const TALL_GAP = /\n(?:[^\S\n]*\n){7}/

/** Whether the visible beginning of the code could look complete, although there is more to the right or below. */
export function isCodeBlockLikelyClipped(code: string): boolean {
  const text = code.trimEnd()
  const lines = text.split('\n').map(line => line.trimEnd().replaceAll('\t', TAB))
  const isCut = (line: string) =>
    line.length > MAX_VISIBLE_COLUMNS && (lines.length <= MAX_COMMAND_LINES || WIDE_GAP.test(line))
  return lines.some(isCut) || TALL_GAP.test(text)
}

/** Deletes invisible characters, so that the result is exactly what the reader can see. */
export function removeInvisibleCharacters(text: string): string {
  return text.replace(INVISIBLE_RUN, (run: string, at: number) => {
    const joinerLength = joinerLengthOf(run, text, at)
    if (joinerLength > 0 || !/[\r\u2028\u2029]/.test(run)) return run.slice(0, joinerLength)
    return text[at + run.length] === '\n' ? '' : '\n'
  })
}

/**
 * For text fields that are filled in automatically. Also shortens large gaps, because text could be hidden below a
 * hundred empty lines.
 */
export function removeInvisibleCharactersAndLongGaps(text: string): string {
  return removeInvisibleCharacters(text)
    .replace(/\s+/g, blanks => (/\n[^\n]*\n[^\n]*\n/.test(blanks) ? '\n\n' : blanks))
    .replace(/[^\S\n]{16,}/g, ' ')
}

export const toSingleLineVisibleText = (text: string): string =>
  removeInvisibleCharactersAndLongGaps(text).replace(/\s+/g, ' ')

/**
 * Matches text that ends with a letter of a script from Arabic to Mongolian. These scripts need invisible characters
 * between some letters.
 */
const ENDS_IN_JOINING_SCRIPT = /[\u0600-\u18af]$/
const JOINERS: ReadonlySet<string> = new Set(['\u200c', '\u200d', '\u180b', '\u180c', '\u180d', '\u180e'])
const ENDS_WITH_EMOJI = /\p{Extended_Pictographic}$/u
/**
 * These invisible letters after a black flag make the flag of England, Scotland or Wales. Anywhere else, they are
 * hidden text.
 */
const FLAG_LETTERS =
  /^\u{e0067}\u{e0062}(?:\u{e0065}\u{e006e}\u{e0067}|\u{e0073}\u{e0063}\u{e0074}|\u{e0077}\u{e006c}\u{e0073})\u{e007f}/u

/**
 * Returns how many invisible characters at the start of the run belong to the visible character before the run. For
 * example, "❤️" consists of a heart and one invisible character.
 */
function joinerLengthOf(run: string, text: string, at: number): number {
  const before = text.slice(Math.max(0, at - 2), at)
  const after = text.slice(at + run.length, at + run.length + 2)
  const flag = before === '🏴' && FLAG_LETTERS.exec(run)
  if (flag) return flag[0].length
  const isEmoji = run[0] === '\ufe0f' && (ENDS_WITH_EMOJI.test(before) || /^\u20e3/.test(after))
  const emojiStyleLength = isEmoji ? 1 : 0
  if (run.length !== emojiStyleLength + 1 || !JOINERS.has(run[emojiStyleLength] ?? ''))
    return emojiStyleLength
  const isJoinerNeeded =
    run[emojiStyleLength] === '\u200d' &&
    (isEmoji || /(?:\p{Extended_Pictographic}|\p{Emoji_Modifier})$/u.test(before))
      ? /^\p{Extended_Pictographic}/u.test(after)
      : ENDS_IN_JOINING_SCRIPT.test(before) && ENDS_IN_JOINING_SCRIPT.test(after[0] ?? '')
  return isJoinerNeeded ? emojiStyleLength + 1 : emojiStyleLength
}

const RIGHT_TO_LEFT_WORDS =
  /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]+/gu

/**
 * Isolates Hebrew and Arabic words, which would otherwise reverse the text next to them: "kill א 1 2" would look like
 * "kill 2 1 א".
 */
export function isolateRightToLeftText(text: string): string {
  return text.replace(RIGHT_TO_LEFT_WORDS, '\u2068$&\u2069')
}
