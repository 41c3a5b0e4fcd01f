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
/** Line breaks, images, icons and colors are never shown as text. */
const ALWAYS_MARKUP = /<(?:w?br\b|(?:font|i|img|span)\s+[\w-]+=[^=])/i
/** Tags that are markup even if their closing tag is missing. Others are placeholders then, such as "<code>". */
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
  // Without any text, the label would be empty, as for "<div id='root'></div>" and "<hr>".
  if (!ALWAYS_MARKUP.test(label) && !label.replace(EACH_HTML_TAG, '').trim())
    return label.replaceAll('<', '&lt;')
  /** Number of closing tags after the current position that have no opening tag yet. */
  const closingTags = new Map<string, number>()
  const partsFromEnd: string[] = []
  let end = label.length
  for (const match of [...label.matchAll(EACH_HTML_TAG)].reverse()) {
    const { 0: tag, 1: slash, 2: writtenName = '', index } = match
    const name = writtenName.toLowerCase()
    const count = closingTags.get(name) ?? 0
    if (slash) closingTags.set(name, count + 1)
    else if (count > 0) closingTags.set(name, count - 1)
    else if (!isUnclosedMarkup(tag, name, label, index)) {
      partsFromEnd.push(label.slice(index + 1, end))
      end = index
    }
  }
  return [...partsFromEnd, label.slice(0, end)].reverse().join('&lt;')
}

function isUnclosedMarkup(tag: string, name: string, label: string, index: number): boolean {
  if (name === 'hr' || ALWAYS_MARKUP.test(tag)) return true
  // At the end of a label, a tag can't style anything, as in "from <a> to <b>" and "append <li>".
  const end = index + tag.length
  if (/^[\p{P}\s`]{0,2}$/u.test(label.slice(end, end + 3))) return false
  if (name === 'li' || name === 'p') return true
  // Directly after a word, it is code. The "n" of a line break, as in "Total\n<b>Note", isn't a word.
  if (/(?<!\\)[\w)\]/=]$/.test(label.slice(Math.max(0, index - 2), index))) return false
  return HAS_ATTRIBUTE.test(tag) || OFTEN_UNCLOSED_TAG.test(tag)
}

export function parseInlineMarkup(
  markupText: string,
  options: InlineMarkupOptions,
  state: MarkupState,
): LabelRun[] {
  const { markdown, base, formulas } = options
  const runs: LabelRun[] = []
  const emphasisMarks = markdown ? findEmphasisMarks(markupText) : undefined
  let emphasis = 0
  let pending = ''

  const flush = () => {
    if (pending) addText(runs, pending, state.style | emphasis | (state.shifts.at(-1) ?? 0), formulas)
    pending = ''
  }

  let at = 0
  while (at < markupText.length) {
    const char = markupText[at]!
    if (char === '<') {
      HTML_TAG.lastIndex = at
      const [tag = '', slash, writtenName = ''] = HTML_TAG.exec(markupText) ?? []
      const name = CAPITALIZED_NAME.test(writtenName) ? '' : writtenName.toLowerCase()
      const bits = STYLE_TAGS.get(name) ?? 0
      if (bits & (SUBSCRIPT_BIT | SUPERSCRIPT_BIT)) {
        flush()
        if (!slash) state.shifts.push(bits)
        else if (state.shifts.includes(bits)) state.shifts.splice(state.shifts.lastIndexOf(bits), 1)
      } else if (bits) {
        flush()
        state.style = slash ? state.style & ~(bits & ~base) : state.style | bits
      }
      if (HTML_TAGS.has(name)) {
        at += tag.length
        continue
      }
    } else if (emphasisMarks?.has(at)) {
      flush()
      const isBold = markupText[at + 1] === char
      emphasis ^= isBold ? BOLD_BIT : ITALIC_BIT
      at += isBold ? 2 : 1
      continue
    }
    pending += char
    at++
  }
  flush()
  return runs
}

/** Marks that can't start an emphasis, with the characters around them. */
const NEVER_OPENS = [
  // "SELECT *, id"
  /[*_][\s,;)]/,
  // "5*60", "(a + b)*2"
  /^[\w)\]}][*_]+[a-z\d]/i,
  // "src/*.ts", "a*(b + c)"
  /^[!-~][*_]+[!-)+-/:-@[-^`{-~]/,
  // "src/__tests__"
  /^[\w./-]_/,
  // "值班_2027_新.csv"
  /^[\p{L}\p{M}\p{N}]_[\p{L}\p{M}\p{N}]/u,
]
/** Marks that can't end an emphasis, with the characters around them. */
const NEVER_CLOSES = [
  // "count(*)", 'Allow "*"'
  /^(?:[\s(]|["']\*["'])/,
  // "g(*args)", "lib/*.js", but not "**Note:**text"
  /^(?![:.!?]\*\*+\w)[!-/:-@[-`{-~][*_]+\.?[a-z\d]/i,
  // "*.ts,**/*.js", "/users/*/posts"
  /^[,/][*_]+\//,
  // "5*60", but not "**Note**s"
  /^\w\*[a-z\d]/i,
  // "__init__.py"
  /_(?:\.?[a-z\d]|[/(])/i,
]

/**
 * Matches Python names such as "__init__", which are more common in diagrams than lower-case words in bold underscores.
 * "__Note__", "__read only__" and "__重点__" are bold.
 */
const PYTHON_NAME = '__[a-z][a-z\\d]*(?:_[a-z\\d]+)*__(?!_)'
/** Matches HTML tags, Python names and emphasis marks, also those directly before a name, as in "**__init__**". */
const TAG_NAME_OR_MARKS = new RegExp(`</?[a-zA-Z][^<>]*>|${PYTHON_NAME}|\\*+(?=${PYTHON_NAME})|[*_]+`, 'g')

/**
 * Returns the positions of the asterisks and underscores that start or end an emphasis. All others are text, such as
 * those in calculations, code and paths.
 */
function findEmphasisMarks(text: string): Set<number> {
  const found = new Set<number>()
  /** The last opening mark of each kind, such as "**". */
  const openMarks = new Map<string, number>()
  for (const { 0: signs, index } of text.matchAll(TAG_NAME_OR_MARKS)) {
    // Skip HTML tags and Python names, and also blanks and hidden texts, as in "____年____月" and "138****5678".
    if (signs.length > 3) continue
    const end = index + signs.length
    const place = (text[index - 1] ?? ' ') + signs + (text.slice(end, end + 2) || ' ')
    const canOpen = !NEVER_OPENS.some(each => each.test(place))
    const canClose = !NEVER_CLOSES.some(each => each.test(place))
    for (const { 0: mark, index: offset } of signs.matchAll(/\*\*?|__?/g)) {
      const at = index + offset
      const opening = openMarks.get(mark)
      // "**/dist/**" is a path.
      const isPath = opening !== undefined && place[0] === '/' && text[opening + mark.length] === '/'
      if (opening !== undefined && canClose && !isPath) {
        found.add(opening).add(at)
        openMarks.delete(mark)
      } else if (canOpen) openMarks.set(mark, at)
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
