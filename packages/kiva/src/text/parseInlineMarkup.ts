// Parses the markup within labels: HTML style tags, markdown emphasis, icon names and formulas.
import { resolveIcon } from '../drawing/renderContext.ts'
import {
  BOLD_BIT,
  ITALIC_BIT,
  MONOSPACE_BIT,
  SUBSCRIPT_BIT,
  SUPERSCRIPT_BIT,
  UNDERLINE_BIT,
} from '../drawing/styleBits.ts'
import { decodeEntities } from '../reading/entityReferences.ts'
import type { LabelRun, MathBox } from './measuredLabel.ts'

const splitWords = (text: string) => text.trim().split(/\s+/)

const STYLE_TAGS = new Map<string, number>([
  ...splitWords('b strong').map(tag => [tag, BOLD_BIT] as const),
  ...splitWords('i em cite dfn var').map(tag => [tag, ITALIC_BIT] as const),
  ...splitWords('code kbd samp tt').map(tag => [tag, MONOSPACE_BIT] as const),
  ...splitWords('u ins').map(tag => [tag, UNDERLINE_BIT] as const),
  ['sub', SUBSCRIPT_BIT],
  ['sup', SUPERSCRIPT_BIT],
])

/**
 * HTML tags that labels don't show as text. Only the tags in `STYLE_TAGS` have an effect, all others are just removed.
 */
const HTML_TAGS = new Set(
  splitWords(`
  a abbr address article aside audio b bdi bdo big blockquote body br button caption center cite code col colgroup
  data dd del details dfn dialog div dl dt em embed fieldset figcaption figure font footer form h1 h2 h3 h4 h5 h6 head
  header hr html i iframe img input ins kbd label legend li link main map mark meta meter nav noscript object ol
  optgroup option output p picture pre progress q rp rt ruby s samp script section select small source span strike
  strong style sub summary sup table tbody td template textarea tfoot th thead time title tr track tt u ul var video wbr
`),
)

/** Matches names such as "Header". These are components or types, as in "<Header />" and "List<Map>", not HTML tags. */
const CAPITALIZED_NAME = /^[A-Z][a-z]/

const HTML_TAG = /<(\/?)([a-z][\w-]*)(?:\s[^<>]*)?\/?>/iy
const EACH_HTML_TAG = new RegExp(HTML_TAG, 'gi')
/** HTML tags that don't need a closing tag. */
const TAGS_WITHOUT_END = new Set(splitWords('br hr li p wbr'))
/**
 * Style tags that are markup even if their closing tag was forgotten. Others are placeholders then, such as "<code>".
 */
const OFTEN_UNCLOSED_TAG = /^<(?:b|big|em|i|small|strong|u)>$/i
const HAS_ATTRIBUTE = /\s[\w-]+=[^=]/
const ICON_NAME = /fa[bklrs]?:fa-[\w-]+/g

/**
 * Each formula is replaced by a single character while its label is parsed. This is the first of these character codes.
 */
export const FIRST_FORMULA_PLACEHOLDER_CODE = 0xe000
export const MAX_FORMULA_PLACEHOLDERS = 6400
const FORMULA_CHAR = /[\ue000-\uf8ff]/

export interface MathFormula {
  /** The formula without its dollar signs. */
  source: string
  box: MathBox | undefined
}

/**
 * HTML styles continue on the next line of a label, so this state is shared by all lines. Markdown emphasis ends with
 * its line.
 */
interface MarkupState {
  style: number
  /** Style flags of the open `<sub>` and `<sup>` tags. Only the innermost tag has an effect. */
  shifts: number[]
}

export interface InlineMarkupOptions {
  markdown: boolean
  /** Style flags of the complete label. */
  base: number
  formulas?: readonly MathFormula[]
}

/**
 * Encodes the "<" of opening tags that the label doesn't close, unless they are probably markup. They are placeholders
 * or code, as in "scp <source> <target>", "Array<object>" and "a<b && c>d".
 */
export function encodeUnclosedTags(label: string): string {
  if (!label.includes('<')) return label
  /** Number of closing tags after the current position that have no opening tag yet. */
  const closingTags = new Map<string, number>()
  const partsFromEnd: string[] = []
  let end = label.length
  for (const match of [...label.matchAll(EACH_HTML_TAG)].reverse()) {
    const { 0: tag, 1: slash, 2: writtenName = '', index } = match
    const name = writtenName.toLowerCase()
    const count = closingTags.get(name) ?? 0
    if (slash) closingTags.set(name, count + 1)
    else if (tag.endsWith('/>') || TAGS_WITHOUT_END.has(name)) continue
    else if (count > 0) closingTags.set(name, count - 1)
    else if (!isUnclosedMarkup(tag, label, index)) {
      partsFromEnd.push(label.slice(index + 1, end))
      end = index
    }
  }
  return [...partsFromEnd, label.slice(0, end)].reverse().join('&lt;')
}

function isUnclosedMarkup(tag: string, label: string, index: number): boolean {
  // The "n" of a line break, as in "Total\n<b>Note", isn't a word.
  if (/(?<!\\)[\w)\]/=]$/.test(label.slice(Math.max(0, index - 2), index))) return false
  const end = index + tag.length
  // At the end of a label, a tag can't style anything, as in "from <a> to <b>".
  const isAtEnd = /^[^\p{L}\p{N}]{0,2}$/u.test(label.slice(end, end + 3))
  return HAS_ATTRIBUTE.test(tag) || (OFTEN_UNCLOSED_TAG.test(tag) && !isAtEnd)
}

export function parseInlineMarkup(
  markupText: string,
  options: InlineMarkupOptions,
  state: MarkupState,
): LabelRun[] {
  const { markdown, base, formulas } = options
  const runs: LabelRun[] = []
  const marks = markdown ? findEmphasisMarks(markupText) : undefined
  /** Number of open emphases by the length of their marks: 1 is italic, 2 is bold. */
  const openEmphases = [0, 0, 0]
  let pending = ''

  const flush = () => {
    const emphasis = (openEmphases[1] ? ITALIC_BIT : 0) | (openEmphases[2] ? BOLD_BIT : 0)
    if (pending) addText(runs, pending, state.style | emphasis | (state.shifts.at(-1) ?? 0), formulas)
    pending = ''
  }

  let at = 0
  while (at < markupText.length) {
    const char = markupText[at]!
    const tag = char === '<' ? htmlTagAt(markupText, at) : undefined
    const mark = marks?.get(at)
    if (tag) {
      const bits = STYLE_TAGS.get(tag.name) ?? 0
      if (bits) flush()
      if (bits & (SUBSCRIPT_BIT | SUPERSCRIPT_BIT)) {
        if (!tag.isClosing) state.shifts.push(bits)
        else if (state.shifts.includes(bits)) state.shifts.splice(state.shifts.lastIndexOf(bits), 1)
      } else state.style = tag.isClosing ? state.style & ~(bits & ~base) : state.style | bits
      at += tag.length
    } else if (mark) {
      flush()
      openEmphases[mark.length]! += mark.opens ? 1 : -1
      at += mark.length
    } else {
      pending += char
      at++
    }
  }
  flush()
  return runs
}

/** Returns the HTML tag at this position, or undefined if the "<" there is text, as in "<Header />" and "a < b". */
function htmlTagAt(text: string, at: number) {
  HTML_TAG.lastIndex = at
  const [tag = '', slash, writtenName = ''] = HTML_TAG.exec(text) ?? []
  const name = writtenName.toLowerCase()
  if (CAPITALIZED_NAME.test(writtenName) || !HTML_TAGS.has(name)) return undefined
  return { name, length: tag.length, isClosing: slash === '/' }
}

/**
 * Places where a mark can't start an emphasis: the character before the mark, "*" for any mark, and the next
 * characters. Chinese text has no spaces around marks, so most rules only apply to ASCII characters.
 */
const NEVER_OPENS = [
  // "count(*)", "SELECT *, id"
  /^.\*[\s\p{Pe}\p{Pf},;，。、；：！？]/su,
  // "5*60", "a*(b + c)", "error.*timeout"
  /^[\w)\]}.]\*[!-~]/,
  // "src/*.ts"
  /^\/\*[!-/:-@[-`{-~]/,
  // 'Allow "*"'
  /^(["'`])\*\1/,
]
/** Places where a mark can't end an emphasis. */
const NEVER_CLOSES = [
  // "f(*args)"
  /^[\s\p{Ps}\p{Pi}]\*/u,
  // "*a,*b", "x=*p", "lib/*Test.ts"
  /^[,;=/+\-&|<]\*(?:[\w$/]|\.\w)/,
  // "(a + b)*(c + d)"
  /^[)\]}]\*[\w(]/,
  /^(["'`])\*\1/,
]
/** Underscores are part of names, such as "src/__tests__", "__init__.py" and "snake_case". */
const UNDERSCORE_NEVER_OPENS = [...NEVER_OPENS, /^\/\*\w/]
const UNDERSCORE_NEVER_CLOSES = [...NEVER_CLOSES, /^.\*(?:[\w/(]|\.\w)/s]
/**
 * A single underscore between letters doesn't start an emphasis, as in "值班_2027_新.csv". It can end one, as in "，_重点_是".
 */
const UNDERSCORE_IN_WORD = /^[\p{L}\p{M}\p{N}]\*[\p{L}\p{M}\p{N}]/u

interface EmphasisMark {
  at: number
  /** 1 for italic, 2 for bold. */
  length: number
  opens: boolean
}

/**
 * Finds the asterisks and underscores that are markup, by their positions. They always come in pairs. All others are
 * part of the text, such as those in calculations, code and paths. `parseInlineMarkup.test.ts` has examples.
 */
function findEmphasisMarks(text: string): Map<number, EmphasisMark> {
  const found = new Map<number, EmphasisMark>()
  const openMarks = new Map<string, EmphasisMark[]>()
  let wordStart = 0
  const next = /[<\s]|[*_]+/g
  for (let match = next.exec(text); match; match = next.exec(text)) {
    const { 0: signs, index } = match
    if (signs === '<') next.lastIndex = index + (htmlTagAt(text, index)?.length ?? 1)
    else if (/\s/.test(signs)) wordStart = index + 1
    // Four or more are a blank or a hidden text, as in "____年____月" and "138****5678".
    if (/[<\s]|(.)\1{3}/.test(signs)) continue
    const place = `${text[index - 1] ?? ' '}*${text.slice(next.lastIndex, next.lastIndex + 2) || ' '}`
    const isIn = (places: readonly RegExp[]) => places.some(each => each.test(place))
    // "**Note**s" contains an emphasis, but "*args, x*y" and the path pattern "**/dist/**" don't.
    const isPattern = ({ at, length }: EmphasisMark) =>
      (/^\w\*\w/.test(place) && at < wordStart) || (place[0] === '/' && text[at + length] === '/')
    const isUnderscore = signs.includes('_')
    const canOpen =
      !isIn(isUnderscore ? UNDERSCORE_NEVER_OPENS : NEVER_OPENS) &&
      !(signs === '_' && UNDERSCORE_IN_WORD.test(place))
    const canClose = !isIn(isUnderscore ? UNDERSCORE_NEVER_CLOSES : NEVER_CLOSES)
    for (const { 0: sign, index: offset } of signs.matchAll(/\*\*?|__?/g)) {
      const mark = { at: index + offset, length: sign.length, opens: true }
      const candidates = openMarks.get(sign) ?? []
      openMarks.set(sign, candidates)
      const opening = candidates.at(-1)
      if (opening && canClose && !isPattern(opening)) {
        candidates.pop()
        found.set(opening.at, opening).set(mark.at, { ...mark, opens: false })
      } else if (canOpen) candidates.push(mark)
    }
  }
  return found
}

function addText(runs: LabelRun[], text: string, style: number, formulas?: readonly MathFormula[]): void {
  let from = 0
  if (text.includes(':fa-')) {
    for (const { 0: icon, index } of text.matchAll(ICON_NAME)) {
      addPlainOrFormula(runs, text.slice(from, index), style, formulas)
      from = index + icon.length
      if (resolveIcon(icon)) runs.push({ text: '', style, icon, width: 0 })
      else if (text[from] === ' ') from++
      else if (from === text.length) trimLastRun(runs)
    }
  }
  addPlainOrFormula(runs, text.slice(from), style, formulas)
}

/** Removes the space at the end of the last run, because the icon that should follow doesn't exist. */
function trimLastRun(runs: LabelRun[]): void {
  const last = runs.at(-1)
  if (last && isPlainRun(last)) last.text = last.text.trimEnd()
}

function addPlainOrFormula(
  runs: LabelRun[],
  text: string,
  style: number,
  formulas?: readonly MathFormula[],
): void {
  for (const part of formulas ? text.split(/([\ue000-\uf8ff])/) : [text]) {
    const formula =
      formulas && FORMULA_CHAR.test(part)
        ? formulas[part.charCodeAt(0) - FIRST_FORMULA_PLACEHOLDER_CODE]
        : undefined
    if (!formula) addPlain(runs, part, style)
    else if (formula.box) runs.push({ text: '', style, math: formula.box, width: formula.box.width })
    else addPlain(runs, `$$${formula.source}$$`, style)
  }
}

function addPlain(runs: LabelRun[], text: string, style: number): void {
  if (!text) return
  const last = runs.at(-1)
  const decoded = decodeEntities(text)
  if (last && isPlainRun(last) && last.style === style) last.text += decoded
  else runs.push({ text: decoded, style, width: 0 })
}

export function isPlainRun(run: LabelRun | undefined): boolean {
  return run !== undefined && run.icon === undefined && run.math === undefined
}
