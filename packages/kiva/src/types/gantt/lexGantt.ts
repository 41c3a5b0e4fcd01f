// Cuts the text of a gantt chart into tokens. Every character belongs to one or is skipped.
import { isSpaceChar } from '../../reading/characters.ts'
import { ModeLexer } from '../../reading/modeLexer.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'

const DAYS = ['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday'] as const
type Day = (typeof DAYS)[number]

/** As error messages name them. */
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
  kind?: GanttToken
  mode?: Mode
}

/** A word with its value, which may begin on the next line. */
const valued = (kind: GanttToken, letter: string): Keyword => ({
  pattern: new RegExp(`${kind}\\s${letter}+`, 'iy'),
  kind,
})
const alone = (kind: GanttToken): Keyword => ({ pattern: new RegExp(`${kind}\\b`, 'iy'), kind })

/** By their first letter; the first one that fits counts. */
const KEYWORDS = new Map<string, readonly Keyword[]>([
  [
    'a',
    [
      { pattern: /accTitle\s*:\s*/iy, kind: 'acc_title', mode: 'accTitle' },
      { pattern: /accDescr\s*:\s*/iy, kind: 'acc_descr', mode: 'accDescr' },
      { pattern: /accDescr\s*\{\s*/iy, mode: 'accDescrBlock' },
      valued('axisFormat', '[^#\\n;]'),
      valued('accDescription', '[^#\\n;]'),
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
      alone('topAxis'),
      valued('tickInterval', '[^#\\n;]'),
      valued('todayMarker', '[^\\n;]'),
      { pattern: /title[^\S\r\n][^\n]+/iy, kind: 'title' },
    ],
  ],
  ['g', [alone('gantt')]],
  ['d', [valued('dateFormat', '[^#\\n;]')]],
  ['i', [alone('inclusiveEndDates'), valued('includes', '[^#\\n;]')]],
  ['e', [valued('excludes', '[^#\\n;]')]],
  ['s', [valued('section', '[^\\n]')]],
])

/** What a call stands behind. */
const CALLERS: ReadonlySet<string | undefined> = new Set(['click', 'href'])
/** Of tasks. A blank may follow the comma between two. */
const IDS = /\S+(?:(?<=,) +(?!(?:call|href)\s)\S+)*/iy
const CLICK = new RegExp(`click\\s+${IDS.source}\\s+(?:call\\s+\\w+\\(|href\\s)`, 'iy')

const DAY_SETTING =
  /(?:weekday\s+(?:(?:mon|tues|wednes|thurs|fri|satur|sun)day)|weekend\s+(?:friday|saturday))\b/iy

export function lexGantt(text: string): TokenList<GanttToken> {
  return new GanttLexer(text, 'initial').run()
}

class GanttLexer extends ModeLexer<GanttToken, Mode> {
  protected readonly closing = {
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
    initial: () => this.initial(),
    accTitle: () => this.upToLineEnd('acc_title_value'),
    accDescr: () => this.upToLineEnd('acc_descr_value'),
    accDescrBlock: () => this.skipAndLeave('}') || this.upTo('acc_descr_multiline_value', /\}/g),
    href: () => this.skipAndLeave('"') || this.upTo('href', /"/g),
    callbackName: () => this.callbackName(),
    callbackArgs: () => this.skipAndLeave(')') || this.upTo('callbackargs', /\)/g),
    click: () =>
      isSpaceChar(this.text.charCodeAt(this.at))
        ? this.skip(1, 'leave')
        : this.take('click', this.match(IDS)),
  }

  private initial(): boolean {
    const { char, at } = this
    if (char === '%') return this.comment()
    if (char === '\n') return this.take('NL', this.match(/\n+/y))
    if (isSpaceChar(char.charCodeAt(0))) return this.skip(this.match(/\s+/y) - at)
    if (this.keyword()) return true
    const date = this.match(/\d{4}-\d\d-\d\d\b/y)
    if (date >= 0) return this.take('date', date)
    if (char !== ':') return this.take('taskTxt', this.match(/[^:\n]+/y))
    const data = this.match(/:[^#\n;]+/y)
    return data < 0 ? this.take(':', at + 1) : this.take('taskData', data)
  }

  /** False at what is left of a directive: the text can't be read on. */
  private comment(): boolean {
    if (this.starts('%%{')) {
      this.take('open_directive', this.at + 3)
      return false
    }
    return this.skip(this.match(this.starts('%%') ? /[^\n]*/y : /[^\n]*\n*/y) - this.at)
  }

  private keyword(): boolean {
    const letter = this.char.toLowerCase()
    if (letter === 'w') {
      const end = this.match(DAY_SETTING)
      if (end < 0) return false
      const words = this.text.slice(this.at, end).toLowerCase().split(/\s+/)
      return this.take(words.join('_') as GanttToken, end)
    }
    for (const { pattern, kind, mode } of KEYWORDS.get(letter) ?? []) {
      if ((mode === 'callbackName' || mode === 'click') && this.beginsTask(mode)) continue
      const end = this.match(pattern)
      if (end >= 0) return kind ? this.take(kind, end, mode) : this.skip(end - this.at, mode)
    }
    return false
  }

  /** Such as "Call the customer" or "Click dummy", where nothing is clicked. */
  private beginsTask(mode: 'callbackName' | 'click'): boolean {
    const isClick = mode === 'click' ? this.match(CLICK) >= 0 : CALLERS.has(this.tokens.kinds.at(-1))
    return !isClick && this.match(/[^:\n]+:/y) >= 0
  }

  private callbackName(): boolean {
    if (this.char !== '(') return this.upTo('callbackname', /\(/g)
    const empty = this.match(/\(\s*\)/y)
    if (empty >= 0) return this.skip(empty - this.at, 'leave')
    this.skip(1, 'leave')
    return this.skip(0, 'callbackArgs')
  }
}
