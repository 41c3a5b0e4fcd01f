// Wraps lines that are too wide: at spaces, between Chinese or Japanese characters, and at soft hyphens and zero-width
// spaces.
import type { TextMeasurer } from '../contract/options.ts'
import type { LabelRun } from './measuredLabel.ts'
import { isPlainRun } from './parseInlineMarkup.ts'

const IDEOGRAPH = '\\u2e80-\\u9fff\\uf900-\\ufaff\\uff00-\\uff60'
const OPENING_CHARS = '（［｛「『【〔〈《〘〖(\\[{'
/** Characters that can't start a line. */
const CLOSING_CHARS =
  '、。，．：；！？）］｝」』】〕〉》〙〗ー…‥・ゝゞぁぃぅぇぉっゃゅょゎァィゥェォッャュョヮ,.:;!?)\\]}'
const BREAK_CHARS = '\\u200b\\u00ad'

const WRAP_TOKEN = new RegExp(
  [
    `\\s*(?:[${OPENING_CHARS}]*[${IDEOGRAPH}][${CLOSING_CHARS}]*`,
    `[^\\s${IDEOGRAPH}${BREAK_CHARS}]+[${BREAK_CHARS}]*[${CLOSING_CHARS}]*`,
    `[${BREAK_CHARS}]+)\\s*`,
    '\\s+',
  ].join('|'),
  'g',
)
const BREAKABLE = new RegExp(`[ ${IDEOGRAPH}${BREAK_CHARS}]`)

const SOFT_HYPHEN = '\u00ad'
const withoutHyphen = (text: string) => (text.endsWith(SOFT_HYPHEN) ? text.slice(0, -1) : text)

export function hasLineBreakOpportunity(text: string): boolean {
  return BREAKABLE.test(text)
}

const widthOfIcon = (size: number) => 1.25 * size

/** Sets the width of each run, and returns the total width. */
export function measureRuns(runs: readonly LabelRun[], measurer: TextMeasurer, fontSize: number): number {
  let sum = 0
  for (const run of runs) {
    if (run.icon !== undefined) run.width = widthOfIcon(fontSize)
    else run.width = run.math?.width ?? measurer.width(run.text, fontSize, run.style)
    sum += run.width
  }
  return sum
}

export interface WrappedLines {
  lines: LabelRun[][]
  widths: number[]
}

export function wrapRuns(
  runs: readonly LabelRun[],
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
  output: WrappedLines,
): void {
  const before = output.lines.length
  let line: LabelRun[] = []
  let width = 0

  const measure = (text: string, style: number) => measurer.width(text, size, style)
  const setText = (run: LabelRun, text: string) => {
    run.text = text
    const now = measure(text, run.style)
    width += now - run.width
    run.width = now
  }
  const finish = (canHyphenate: boolean) => {
    const last = line.at(-1)
    if (last && isPlainRun(last)) {
      const trimmed = last.text.trimEnd()
      const text = canHyphenate && trimmed.endsWith(SOFT_HYPHEN) ? `${withoutHyphen(trimmed)}-` : trimmed
      if (text !== last.text) setText(last, text)
    }
    output.lines.push(line)
    output.widths.push(width)
    line = []
    width = 0
  }

  /** `isWider` is false for invisible characters, after which the line doesn't have to be measured again. */
  const append = (text: string, style: number, isWider = true) => {
    const last = line.at(-1)
    if (!last || !isPlainRun(last) || last.style !== style) {
      const added = measure(text, style)
      line.push({ text, style, width: added })
      width += added
    } else if (isWider) setText(last, last.text + text)
    else last.text += text
  }
  /**
   * Returns how many tokens can be added to the line after a single measurement. Returns 1 near the end of the line,
   * where tokens have to be measured one by one.
   */
  const countFittingTokens = (run: LabelRun, tokens: readonly string[], from: number): number => {
    const availableWidth = maxWidth - width - size / 2
    let chars = (0.9 * availableWidth * run.text.length) / run.width
    let end = from
    while (end < tokens.length && tokens[end]!.length <= chars) chars -= tokens[end++]!.length
    if (end < from + 2) return 1
    const last = line.at(-1)
    const before = last && isPlainRun(last) && last.style === run.style ? last : { text: '', width: 0 }
    const text = before.text + tokens.slice(from, end).join('')
    return measure(text, run.style) - before.width <= availableWidth ? end - from : 1
  }

  runs.forEach((run, index) => {
    if (!isPlainRun(run)) {
      const runWidth = run.math?.width ?? widthOfIcon(size)
      if (width > 0 && width + runWidth > maxWidth) finish(false)
      line.push({ ...run, width: runWidth })
      width += runWidth
      return
    }
    const { style } = run
    const tokens = run.text.match(WRAP_TOKEN) ?? []
    const wordWidths = run.text.includes(SOFT_HYPHEN)
      ? measureWords(tokens, text => measure(text, style), index === runs.length - 1)
      : null
    for (let at = 0; at < tokens.length; at++) {
      const count = wordWidths ? 1 : countFittingTokens(run, tokens, at)
      if (count > 1) {
        append(tokens.slice(at, at + count).join(''), style)
        at += count - 1
        continue
      }
      let token = tokens[at]!
      const tokenWidth = wordWidths?.tokenWidths[at] ?? measure(token.trimEnd(), style)
      const hasHyphen = token.endsWith(SOFT_HYPHEN)
      const fits = hasHyphen
        ? width + measure(`${withoutHyphen(token)}-`, style) <= maxWidth ||
          width + wordWidths!.rest[at]! <= maxWidth
        : width + tokenWidth <= maxWidth
      if (width > 0 && !fits) {
        finish(!/^\s/.test(token))
        token = token.trimStart()
      }
      // SVG viewers ignore the position of an empty text, so a line must not begin with one.
      if (!token) continue
      append(token, style, tokenWidth > 0 || /\s$/.test(token))
    }
  })
  if (line.length > 0 || output.lines.length === before) finish(false)
}

/**
 * Returns the width of each token, and in `rest` the width from the start of the token to the end of its word. Words
 * with soft hyphens consist of several tokens.
 */
function measureWords(tokens: readonly string[], measure: (text: string) => number, isLastRun: boolean) {
  const tokenWidths = tokens.map(token => measure(withoutHyphen(token.trimEnd())))
  const rest = [...tokenWidths]
  for (let at = tokens.length - 1; at >= 0; at--) {
    if (!tokens[at]!.endsWith(SOFT_HYPHEN)) continue
    if (at < tokens.length - 1) rest[at] = tokenWidths[at]! + rest[at + 1]!
    // The word may continue in the next run, so its remaining width is unknown.
    else if (!isLastRun) rest[at] = Number.POSITIVE_INFINITY
  }
  return { tokenWidths, rest }
}
