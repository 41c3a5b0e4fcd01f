// What a text would hide from its reader: characters that show nothing or turn the direction of reading, and blanks so
// many that they push the rest away. One table decides for all that reaches an agent, the computer or a commit. What is
// judged before it happens has marks for them (`markInvisibleCharacters`), what is sent goes without them (`removeInvisibleCharacters`).

/** Blanks in a row that no command and no sentence needs, and as the indentation of a line. */
const MIN_LONG_RUN = 16
const MIN_DEEP_INDENT = 40
const MIN_HIDING_LINES = 4
/** So many different ones in a row get one mark together, or their marks would push the rest away. */
const MAX_SEPARATE_MARKS = 8

const INVISIBLE = [
  // Controls but for tab and line feed, and what Unicode calls format characters or ignorable ones.
  '\\0-\\x08\\x0b-\\x1f\\x7f-\\x9f\\xad\\u034f\\u061c\\u115f\\u1160\\u17b4\\u17b5\\u180b-\\u180f\\u200b-\\u200f',
  '\\u2028-\\u202e\\u2060-\\u206f\\u2800\\u3164\\ufe00-\\ufe0f\\ufeff\\uffa0\\ufff0-\\ufffc\\u{e0000}-\\u{e0fff}',
  // Controls of notes, shorthand and hieroglyphs.
  '\\u{13430}-\\u{1343f}\\u{1bca0}-\\u{1bca3}\\u{1d159}\\u{1d173}-\\u{1d17a}',
].join('')
/** A shell reads them as letters; in a sentence they are blanks. */
const SPECIAL_SPACES = '\\xa0\\u1680\\u2000-\\u200a\\u202f\\u205f\\u3000'

const INVISIBLE_RUN = new RegExp(`[${INVISIBLE}]+`, 'gu')
const HIDING_RUN = new RegExp(
  `[${INVISIBLE}${SPECIAL_SPACES} \\t\\n]{2,}|[${INVISIBLE}${SPECIAL_SPACES}]`,
  'gu',
)
const SAME_CHARACTERS = /[ \t]+|\n+|(.)\1*/gsu
const IS_SPECIAL_SPACE = new RegExp(`^[${SPECIAL_SPACES}]`, 'u')

export interface MarkInvisibleCharactersOptions {
  /** Something runs it: there is no harmless blank but the plain one. */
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
  const kinds = run.match(SAME_CHARACTERS) ?? []
  if (kinds.length > MAX_SEPARATE_MARKS) return `⟨${formatCodePoint(run)} … ×${[...run].length}⟩`
  return kinds
    .map((same, i) => {
      const count = [...same].length
      const isBlank = /^[ \t]/.test(same)
      if (same[0] === '\n' || (same === '\r' && kinds[i + 1]?.[0] === '\n')) return same
      if (isBlank || (!asCommand && IS_SPECIAL_SPACE.test(same))) {
        const indents = i === 0 ? startsText : kinds[i - 1]?.[0] === '\n'
        if (count < (indents ? MIN_DEEP_INDENT : MIN_LONG_RUN)) return same
      }
      const name = isBlank ? (same.includes(' ') ? '␣' : '⇥') : formatCodePoint(same)
      return count === 1 ? `⟨${name}⟩` : `⟨${name} ×${count}⟩`
    })
    .join('')
}

/** What would be said in the user's name, or to him beside a question: nothing of it stands far below the rest. */
export const joinLinesIntoParagraph = (text: string): string =>
  markInvisibleCharacters(text.trim().replace(/\s+/g, ' '))

/** "U+200B". */
export const formatCodePoint = (character: string) =>
  `U+${character.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')}`

const PLAIN_ASCII = /^[\n\t\x20-\x7e]*$/
const LETTER = 'A-Za-z\\xc0-\\u1fff\\u3040-\\ud7ff'
const NARROW = '\\u2004-\\u200a\\u202f\\u205f'
/** Nobody sees a narrow one before a name or between two letters, and none at the end, or before a point that parts. */
const UNNOTICED_SPACES = new RegExp(
  `(?<=^| · )[${NARROW}\\xa0]+|[${SPECIAL_SPACES}]+(?=$| · )|(?<=[${LETTER}])[${NARROW}]+(?=[${LETTER}])`,
  'gu',
)

/** What stands in a list, cut to its lines: two names that differ never look the same, and none turns around. */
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

/** Without the blanks around it. Any other but these is a letter of a command or a name, and gets its mark. */
export const trimSpaces = (text: string): string => text.replace(/^[ \t\r\n]+|(?<![ \t\r\n])[ \t\r\n]+$/g, '')

export interface MarkedCodePart {
  text: string
  /** Stands for `text`, of which nothing would be seen. */
  mark?: string
}

/** Even code needs no more of them in a row. */
const MIN_HIDING_SPACES = 80
const HIDING_IN_CODE = new RegExp(`[${INVISIBLE}]+|[${SPECIAL_SPACES} \\t]{${MIN_HIDING_SPACES},}`, 'gu')

/** Code, whose blanks are its own affair unless they push the rest of a line away. Null when it hides nothing. */
export function markHiddenCharacters(code: string): MarkedCodePart[] | null {
  const parts: MarkedCodePart[] = []
  let end = 0
  for (const { 0: run, index } of code.matchAll(HIDING_IN_CODE)) {
    const at = index + joinerLengthOf(run, code, index)
    const text = code.slice(at, index + run.length)
    // The rest of a line end of Windows.
    if (!text || (text === '\r' && (code[at + 1] ?? '\n') === '\n')) continue
    if (at > end) parts.push({ text: code.slice(end, at) })
    parts.push({ text, mark: markRun(text, false, true) })
    end = at + text.length
  }
  if (parts.length === 0) return null
  return end < code.length ? [...parts, { text: code.slice(end) }] : parts
}

/** More than a phone shows of a line at once. */
const MAX_VISIBLE_COLUMNS = 36
/** As wide as a tab can be. */
const TAB = ' '.repeat(8)
/** So few are run as they are. At the edge of the display, one of their words may look like the last. */
const MAX_COMMAND_LINES = 3
const WIDE_GAP = new RegExp(
  `\\S[${SPECIAL_SPACES} ]{4,}\\S|^[${SPECIAL_SPACES} ]{${MAX_VISIBLE_COLUMNS}}`,
  'u',
)
const TALL_GAP = /\n(?:[^\S\n]*\n){7}/

/** Whoever sees the beginning may take it for the whole: the rest stands beside or below what is in sight. */
export function isCodeCutOffOnScreen(code: string): boolean {
  const text = code.trimEnd()
  const lines = text.split('\n').map(line => line.trimEnd().replaceAll('\t', TAB))
  const isCut = (line: string) =>
    line.length > MAX_VISIBLE_COLUMNS && (lines.length <= MAX_COMMAND_LINES || WIDE_GAP.test(line))
  return lines.some(isCut) || TALL_GAP.test(text)
}

/** What the reader sees of it, and nothing else. */
export function removeInvisibleCharacters(text: string): string {
  return text.replace(INVISIBLE_RUN, (run: string, at: number) => {
    const joinerLength = joinerLengthOf(run, text, at)
    if (joinerLength > 0 || !/[\r\u2028\u2029]/.test(run)) return run.slice(0, joinerLength)
    return text[at + run.length] === '\n' ? '' : '\n'
  })
}

/** For a field that somebody else fills: nothing stands below its edge, behind a hundred empty lines. */
export function removeInvisibleCharactersAndGaps(text: string): string {
  return removeInvisibleCharacters(text)
    .replace(/\s+/g, blanks => (/\n[^\n]*\n[^\n]*\n/.test(blanks) ? '\n\n' : blanks))
    .replace(/[^\S\n]{16,}/g, ' ')
}

export const toSingleVisibleLine = (text: string): string =>
  removeInvisibleCharactersAndGaps(text).replace(/\s+/g, ' ')

/** Scripts from Arabic to Mongolian write some letters with an unseen one between them. */
const WITH_JOINERS = /[\u0600-\u18af]$/
const JOINERS: ReadonlySet<string> = new Set(['\u200c', '\u200d', '\u180b', '\u180c', '\u180d', '\u180e'])
const PICTURE = /\p{Extended_Pictographic}$/u
/** England, Scotland and Wales, behind a black flag. Any other letters of this kind are words that nobody sees. */
const FLAG =
  /^\u{e0067}\u{e0062}(?:\u{e0065}\u{e006e}\u{e0067}|\u{e0073}\u{e0063}\u{e0074}|\u{e0077}\u{e006c}\u{e0073})\u{e007f}/u

/** How much of the run's beginning belongs to what stands before: "❤️" and its like are several characters. */
function joinerLengthOf(run: string, text: string, at: number): number {
  const before = text.slice(Math.max(0, at - 2), at)
  const after = text.slice(at + run.length, at + run.length + 2)
  const flag = before === '🏴' && FLAG.exec(run)
  if (flag) return flag[0].length
  const isEmoji = run[0] === '\ufe0f' && (PICTURE.test(before) || /^\u20e3/.test(after))
  const styled = isEmoji ? 1 : 0
  if (run.length !== styled + 1 || !JOINERS.has(run[styled] ?? '')) return styled
  const joins =
    run[styled] === '\u200d' && (isEmoji || /(?:\p{Extended_Pictographic}|\p{Emoji_Modifier})$/u.test(before))
      ? /^\p{Extended_Pictographic}/u.test(after)
      : WITH_JOINERS.test(before) && WITH_JOINERS.test(after[0] ?? '')
  return joins ? styled + 1 : styled
}

const RIGHT_TO_LEFT_WORDS =
  /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]+/gu

/** Words of Hebrew or Arabic would turn what stands between and behind them, "kill א 1 2" into "kill 2 1 א". */
export function isolateRightToLeftText(text: string): string {
  return text.replace(RIGHT_TO_LEFT_WORDS, '\u2068$&\u2069')
}
