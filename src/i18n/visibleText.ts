// What a text would hide from its reader: characters that show nothing or turn the direction of reading, and blanks so
// many that they push the rest away. One table decides for all that reaches an agent, the computer or a commit. What is
// judged before it happens has marks for them (`visibleText`), what is sent goes without them (`onlyVisible`).

/** Blanks in a row that no command and no sentence needs, and as the indentation of a line. */
const LONG_RUN = 16
const DEEP_INDENT = 40
const MANY_LINES = 4
/** So many different ones in a row get one mark together, or their marks would push the rest away. */
const MANY_KINDS = 8

const UNSEEN = [
  // Controls but for tab and line feed, and what Unicode calls format characters or ignorable ones.
  '\\0-\\x08\\x0b-\\x1f\\x7f-\\x9f\\xad\\u034f\\u061c\\u115f\\u1160\\u17b4\\u17b5\\u180b-\\u180f\\u200b-\\u200f',
  '\\u2028-\\u202e\\u2060-\\u206f\\u2800\\u3164\\ufe00-\\ufe0f\\ufeff\\uffa0\\ufff0-\\ufffc\\u{e0000}-\\u{e0fff}',
  // Controls of notes, shorthand and hieroglyphs.
  '\\u{13430}-\\u{1343f}\\u{1bca0}-\\u{1bca3}\\u{1d159}\\u{1d173}-\\u{1d17a}',
].join('')
/** A shell reads them as letters; in a sentence they are blanks. */
const WIDE_BLANKS = '\\xa0\\u1680\\u2000-\\u200a\\u202f\\u205f\\u3000'

const UNSEEN_RUN = new RegExp(`[${UNSEEN}]+`, 'gu')
const HIDING_RUN = new RegExp(`[${UNSEEN}${WIDE_BLANKS} \\t\\n]{2,}|[${UNSEEN}${WIDE_BLANKS}]`, 'gu')
const ONE_KIND = /[ \t]+|\n+|(.)\1*/gsu
const IS_WIDE_BLANK = new RegExp(`^[${WIDE_BLANKS}]`, 'u')

export interface Reading {
  /** Something runs it: there is no harmless blank but the plain one. */
  asCommand?: boolean
}

export function visibleText(text: string, { asCommand = false }: Reading = {}): string {
  return text.replace(HIDING_RUN, (run: string, at: number) => {
    const kept = joiningPart(run, text, at)
    return run.slice(0, kept) + marked(run.slice(kept), at === 0 && kept === 0, asCommand)
  })
}

function marked(run: string, startsText: boolean, asCommand: boolean): string {
  const lines = run.split('\n').length - 1
  if (lines >= MANY_LINES) return `\n⟨↵ ×${lines}⟩\n`
  const kinds = run.match(ONE_KIND) ?? []
  if (kinds.length > MANY_KINDS) return `⟨${nameOf(run)} … ×${[...run].length}⟩`
  return kinds
    .map((same, i) => {
      const count = [...same].length
      const isBlank = /^[ \t]/.test(same)
      if (same[0] === '\n' || (same === '\r' && kinds[i + 1]?.[0] === '\n')) return same
      if (isBlank || (!asCommand && IS_WIDE_BLANK.test(same))) {
        const indents = i === 0 ? startsText : kinds[i - 1]?.[0] === '\n'
        if (count < (indents ? DEEP_INDENT : LONG_RUN)) return same
      }
      const name = isBlank ? (same.includes(' ') ? '␣' : '⇥') : nameOf(same)
      return count === 1 ? `⟨${name}⟩` : `⟨${name} ×${count}⟩`
    })
    .join('')
}

/** What would be said in the user's name, or to him beside a question: nothing of it stands far below the rest. */
export const inOneParagraph = (text: string): string => visibleText(text.trim().replace(/\s+/g, ' '))

/** "U+200B". */
export const nameOf = (run: string) => `U+${run.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')}`

const ORDINARY = /^[\n\t\x20-\x7e]*$/
const LETTER = 'A-Za-z\\xc0-\\u1fff\\u3040-\\ud7ff'
const NARROW = '\\u2004-\\u200a\\u202f\\u205f'
/** Nobody sees a narrow one before a name or between two letters, and none at the end, or before a point that parts. */
const LOST_BLANKS = new RegExp(
  `(?<=^| · )[${NARROW}\\xa0]+|[${WIDE_BLANKS}]+(?=$| · )|(?<=[${LETTER}])[${NARROW}]+(?=[${LETTER}])`,
  'gu',
)

/** What stands in a list, cut to its lines: two names that differ never look the same, and none turns around. */
export function visibleName(name: string): string {
  if (ORDINARY.test(name)) return name
  return name
    .replace(UNSEEN_RUN, (run: string, at: number) => {
      const kept = joiningPart(run, name, at)
      const rest = run.slice(kept)
      return (
        run.slice(0, kept) +
        (rest === '\r' && name[at + run.length] === '\n' ? rest : marked(rest, false, true))
      )
    })
    .replace(LOST_BLANKS, blanks => marked(blanks, false, true))
}

/** Without the blanks around it. Any other but these is a letter of a command or a name, and gets its mark. */
export const withoutEnds = (text: string): string =>
  text.replace(/^[ \t\r\n]+|(?<![ \t\r\n])[ \t\r\n]+$/g, '')

export interface CodePart {
  text: string
  /** Stands for `text`, of which nothing would be seen. */
  mark?: string
}

/** Even code needs no more of them in a row. */
const ENDLESS = 80
const HIDING_IN_CODE = new RegExp(`[${UNSEEN}]+|[${WIDE_BLANKS} \\t]{${ENDLESS},}`, 'gu')

/** Code, whose blanks are its own affair unless they push the rest of a line away. Null when it hides nothing. */
export function hiddenInCode(code: string): CodePart[] | null {
  const parts: CodePart[] = []
  let end = 0
  for (const { 0: run, index } of code.matchAll(HIDING_IN_CODE)) {
    const at = index + joiningPart(run, code, index)
    const text = code.slice(at, index + run.length)
    // The rest of a line end of Windows.
    if (!text || (text === '\r' && (code[at + 1] ?? '\n') === '\n')) continue
    if (at > end) parts.push({ text: code.slice(end, at) })
    parts.push({ text, mark: marked(text, false, true) })
    end = at + text.length
  }
  if (parts.length === 0) return null
  return end < code.length ? [...parts, { text: code.slice(end) }] : parts
}

/** More than a phone shows of a line at once. */
const LINE_IN_SIGHT = 36
/** As wide as a tab can be. */
const TAB = ' '.repeat(8)
/** So few are run as they are. At the edge of the display, one of their words may look like the last. */
const FEW_LINES = 3
const FAR_APART = new RegExp(`\\S[${WIDE_BLANKS} ]{4,}\\S|^[${WIDE_BLANKS} ]{${LINE_IN_SIGHT}}`, 'u')
const FAR_BELOW = /\n(?:[^\S\n]*\n){7}/

/** Whoever sees the beginning may take it for the whole: the rest stands beside or below what is in sight. */
export function seemsShorter(code: string): boolean {
  const text = code.trimEnd()
  const lines = text.split('\n').map(line => line.trimEnd().replaceAll('\t', TAB))
  const isCut = (line: string) =>
    line.length > LINE_IN_SIGHT && (lines.length <= FEW_LINES || FAR_APART.test(line))
  return lines.some(isCut) || FAR_BELOW.test(text)
}

/** What the reader sees of it, and nothing else. */
export function onlyVisible(text: string): string {
  return text.replace(UNSEEN_RUN, (run: string, at: number) => {
    const kept = joiningPart(run, text, at)
    if (kept > 0 || !/[\r\u2028\u2029]/.test(run)) return run.slice(0, kept)
    return text[at + run.length] === '\n' ? '' : '\n'
  })
}

/** For a field that somebody else fills: nothing stands below its edge, behind a hundred empty lines. */
export function visibleAtOnce(text: string): string {
  return onlyVisible(text)
    .replace(/\s+/g, blanks => (/\n[^\n]*\n[^\n]*\n/.test(blanks) ? '\n\n' : blanks))
    .replace(/[^\S\n]{16,}/g, ' ')
}

export const visibleInOneLine = (text: string): string => visibleAtOnce(text).replace(/\s+/g, ' ')

/** Scripts from Arabic to Mongolian write some letters with an unseen one between them. */
const WITH_JOINERS = /[\u0600-\u18af]$/
const JOINERS: ReadonlySet<string> = new Set(['\u200c', '\u200d', '\u180b', '\u180c', '\u180d', '\u180e'])
const PICTURE = /\p{Extended_Pictographic}$/u
/** England, Scotland and Wales, behind a black flag. Any other letters of this kind are words that nobody sees. */
const FLAG =
  /^\u{e0067}\u{e0062}(?:\u{e0065}\u{e006e}\u{e0067}|\u{e0073}\u{e0063}\u{e0074}|\u{e0077}\u{e006c}\u{e0073})\u{e007f}/u

/** How much of the run's beginning belongs to what stands before: "❤️" and its like are several characters. */
function joiningPart(run: string, text: string, at: number): number {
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

const FROM_RIGHT_TO_LEFT =
  /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]+/gu

/** Words of Hebrew or Arabic would turn what stands between and behind them, "kill א 1 2" into "kill 2 1 א". */
export function inWrittenOrder(text: string): string {
  return text.replace(FROM_RIGHT_TO_LEFT, '\u2068$&\u2069')
}
