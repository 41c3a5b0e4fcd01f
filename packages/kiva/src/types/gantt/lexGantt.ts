// Splits gantt charts into tokens.
import { isSpaceChar } from '../../reading/characters.ts'
import { ModeLexer } from '../../reading/modeLexer.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'

const DAYS = ['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday'] as const
type Day = (typeof DAYS)[number]

/** Error messages contain these names. */
export type GanttToken =
  | ('$end' | 'INVALID' | 'open_directive' | 'NL' | 'EOF' | ':')
  | ('acc_title' | 'acc_title_value' | 'acc_descr' | 'acc_descr_value' | 'acc_descr_multiline_value')
  | ('href' | 'callbackname' | 'callbackargs' | 'click')
  | ('gantt' | 'dateFormat' | 'inclusiveEndDates' | 'topAxis' | 'axisFormat' | 'tickInterval' | 'includes')
  | ('excludes' | 'todayMarker' | 'title' | 'accDescription' | 'section' | 'date' | 'taskTxt' | 'taskData')
  | `weekday_${Day}`
  | `weekend_${'friday' | 'saturday'}`

type Mode =
  'initial' | 'accTitle' | 'accDescr' | 'accDescrBlock' | 'href' | 'callbackName' | 'callbackArgs' | 'click'

interface Keyword {
  pattern: RegExp
  /** Undefined for keywords that the lexer skips. */
  kind?: GanttToken
  mode?: Mode
}

/** A keyword and its value, which form a single token. The value may start on the next line. */
const keywordWithValue = (kind: GanttToken, valueChar: string): Keyword => ({
  pattern: new RegExp(`${kind}\\s${valueChar}+`, 'iy'),
  kind,
})
const singleKeyword = (kind: GanttToken): Keyword => ({ pattern: new RegExp(`${kind}\\b`, 'iy'), kind })

/** Keywords by their first letter. The first matching pattern is used. */
const KEYWORDS_BY_LETTER = new Map<string, readonly Keyword[]>([
  [
    'a',
    [
      { pattern: /accTitle\s*:\s*/iy, kind: 'acc_title', mode: 'accTitle' },
      { pattern: /accDescr\s*:\s*/iy, kind: 'acc_descr', mode: 'accDescr' },
      { pattern: /accDescr\s*\{\s*/iy, mode: 'accDescrBlock' },
      keywordWithValue('axisFormat', '[^#\\n;]'),
      keywordWithValue('accDescription', '[^#\\n;]'),
    ],
  ],
  ['h', [{ pattern: /href\s+"/iy, mode: 'href' }]],
  [
    'c',
    [
      { pattern: /call\s+/iy, mode: 'callbackName' },
      { pattern: /click\s+/iy, mode: 'click' },
    ],
  ],
  [
    't',
    [
      { pattern: /title[^\S\r\n]*(?=[\r\n]|$)/iy },
      singleKeyword('topAxis'),
      keywordWithValue('tickInterval', '[^#\\n;]'),
      keywordWithValue('todayMarker', '[^\\n;]'),
      { pattern: /title[^\S\r\n][^\n]+/iy, kind: 'title' },
    ],
  ],
  ['g', [singleKeyword('gantt')]],
  ['d', [keywordWithValue('dateFormat', '[^#\\n;]')]],
  ['i', [singleKeyword('inclusiveEndDates'), keywordWithValue('includes', '[^#\\n;]')]],
  ['e', [keywordWithValue('excludes', '[^#\\n;]')]],
  ['s', [keywordWithValue('section', '[^\\n]')]],
])

/** A comma-separated list of task ids. Commas may be followed by spaces. */
const TASK_IDS = /\S+(?:(?<=,) +(?!(?:call|href)\s)\S+)*/iy
/** Links, and days off with a remark: "excludes weekends // note: closed". They can contain a colon like tasks. */
const LINK_OR_DAYS = new RegExp(
  `click\\s+${TASK_IDS.source}\\s+(?:call\\s+\\w+\\(|href\\s)|` +
    `(?:in|ex)cludes\\s+(?::|(?:weekends|${DAYS.join('|')})\\b|\\d+[-/.:]\\d)`,
  'iy',
)

/**
 * The name of the task on a line, up to the colon before its data. Only matches at the start of a line. If the line
 * contains several colons, its data starts at the last one after a space: "Phase 1: Research :p1, 2024-01-31, 3d". If
 * there is none, it starts at the last one before a space in the first field: "Phase 1: Research: p1, 2024-01-31, 3d".
 * A colon after a comma belongs to the data: "Research :crit, :p1, 3d". Comments don't count.
 *
 * With the flag `m`, a line would also start after each U+2028 character. Thousands of them would take seconds.
 */
const TASK_NAME =
  /(?<=(?:^|\n)[^\S\n]*)(?:(?!%%)[^:\n])+(?=:)(?:(?:(?!%%|# )[^;\n])*[^\s,;][^\S\n]+(?=:)|(?<!\s)(?:(?!%%|# )[^,;\n])*(?=:[^\S\n]))?/y

/**
 * The data of a complete task, with a start and an end: ":crit, a1, 2024-01-31, 3d". Without a space before the colon,
 * as in "section Sprint 1: 2024-01-31, 2 weeks", or with nothing but two dates, the line could also be a title or a
 * section.
 */
const DATA_WITH_DATES =
  /(?<=[ \t]):(?! *\d[^,\n]*, *\d+[-/.:]\d)(?:[^,:\n]*,)*? *(?:after |\d+[-/.:]\d)[^,\n]*, *(?:until |\d+[-/.:]\d|\d+ *[a-z])[^,\n]*(?:\n|$)/iy

const DAY_SETTING =
  /(?:weekday\s+(?:(?:mon|tues|wednes|thurs|fri|satur|sun)day)|weekend\s+(?:friday|saturday))\b/iy

export function lexGantt(text: string): TokenList<GanttToken> {
  return new GanttLexer(text, 'initial').tokenize()
}

class GanttLexer extends ModeLexer<GanttToken, Mode> {
  protected readonly endTokens = {
    initial: 'EOF',
    accTitle: 'acc_title_value',
    accDescr: 'acc_descr_value',
    accDescrBlock: 'acc_descr_multiline_value',
    href: 'href',
    callbackName: 'callbackname',
    callbackArgs: 'callbackargs',
    click: 'click',
  } as const

  protected readonly rules: Record<Mode, () => boolean> = {
    initial: () => this.takeInitialToken(),
    accTitle: () => this.takeTokenUntilLineEnd('acc_title_value'),
    accDescr: () => this.takeTokenUntilLineEnd('acc_descr_value'),
    accDescrBlock: () => this.tryLeaveMode('}') || this.takeTokenUntil('acc_descr_multiline_value', /\}/g),
    href: () => this.tryLeaveMode('"') || this.takeTokenUntil('href', /"/g),
    callbackName: () => this.takeCallbackName(),
    callbackArgs: () => this.tryLeaveMode(')') || this.takeTokenUntil('callbackargs', /\)/g),
    click: () =>
      isSpaceChar(this.text.charCodeAt(this.position))
        ? this.skipCharacters(1, 'leave')
        : this.takeToken('click', this.endOfMatch(TASK_IDS)),
  }

  private takeInitialToken(): boolean {
    const { currentChar, position } = this
    if (currentChar === '%') return this.skipComment()
    if (currentChar === '\n') return this.takeToken('NL', this.endOfMatch(/\n+/y))
    if (isSpaceChar(currentChar.charCodeAt(0))) return this.skipCharacters(this.endOfMatch(/\s+/y) - position)
    const nameEnd = this.endOfMatch(TASK_NAME)
    if (!this.isTask(nameEnd) && this.takeKeyword()) return true
    const dateEnd = this.endOfMatch(/\d{4}-\d\d-\d\d\b/y)
    if (dateEnd >= 0) return this.takeToken('date', dateEnd)
    if (currentChar !== ':') return this.takeToken('taskTxt', Math.max(nameEnd, this.endOfMatch(/[^:\n]+/y)))
    const dataEnd = this.endOfMatch(/:[^#\n;]+/y)
    return dataEnd < 0 ? this.takeToken(':', position + 1) : this.takeToken('taskData', dataEnd)
  }

  /**
   * Skips a comment. Returns false at a directive: it must be invalid, because valid ones have already been removed.
   */
  private skipComment(): boolean {
    if (this.startsWith('%%{')) {
      this.takeToken('open_directive', this.position + 3)
      return false
    }
    return this.skipCharacters(
      this.endOfMatch(this.startsWith('%%') ? /[^\n]*/y : /[^\n]*\n*/y) - this.position,
    )
  }

  private takeKeyword(): boolean {
    const letter = this.currentChar.toLowerCase()
    if (letter === 'w') {
      const end = this.endOfMatch(DAY_SETTING)
      if (end < 0) return false
      const words = this.text.slice(this.position, end).toLowerCase().split(/\s+/)
      return this.takeToken(words.join('_') as GanttToken, end)
    }
    for (const { pattern, kind, mode } of KEYWORDS_BY_LETTER.get(letter) ?? []) {
      const end = this.endOfMatch(pattern)
      // Only the first "gantt" is a keyword. Later ones are in names, such as "Gantt review".
      if (end >= 0 && !(kind === 'gantt' && this.tokens.kinds.includes(kind)))
        return kind ? this.takeToken(kind, end, mode) : this.skipCharacters(end - this.position, mode)
    }
    return false
  }

  /** Whether a line is a task even if its name starts with a keyword, such as "Call the customer" or "Title page". */
  private isTask(nameEnd: number): boolean {
    if (nameEnd < 0) return false
    return this.endOfMatch(/(?:call|click|includes|excludes)\s/iy) >= 0
      ? this.endOfMatch(LINK_OR_DAYS) < 0
      : this.endOfMatch(DATA_WITH_DATES, nameEnd) >= 0
  }

  private takeCallbackName(): boolean {
    if (this.currentChar !== '(') return this.takeTokenUntil('callbackname', /\(/g)
    const emptyArgsEnd = this.endOfMatch(/\(\s*\)/y)
    if (emptyArgsEnd >= 0) return this.skipCharacters(emptyArgsEnd - this.position, 'leave')
    this.skipCharacters(1, 'leave')
    return this.skipCharacters(0, 'callbackArgs')
  }
}
