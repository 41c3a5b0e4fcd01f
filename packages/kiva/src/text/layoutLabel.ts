// Lays out the text of a label: parses its markup, breaks it into lines and measures them.
import type { TextMeasurer } from '../contract/options.ts'
import { mathEnabled, renderMathCached, resolveIcon, withoutMath } from '../drawing/renderContext.ts'
import { BOLD_BIT } from '../drawing/styleBits.ts'
import { decodeEntities } from '../reading/entityReferences.ts'
import type { LabelBlock, LabelRun } from './measuredLabel.ts'
import {
  encodeUnclosedTags,
  FIRST_FORMULA_PLACEHOLDER_CODE,
  type InlineMarkupOptions,
  MAX_FORMULA_PLACEHOLDERS,
  type MathFormula,
  parseInlineMarkup,
} from './parseInlineMarkup.ts'
import { hasLineBreakOpportunity, measureRuns, type WrappedLines, wrapRuns } from './wrapRuns.ts'

export const EMPTY_LABEL: LabelBlock = { lines: [], widths: [], width: 0, height: 0, size: 0, lineHeight: 0 }

/** Matches texts that may contain markup. `\ufb02` marks an encoded entity. */
const HAS_MARKUP = /[<\\\n*_&\ufb02]|fa[bklrs]?:fa-/

/** Whether a name is an identifier such as "__typename__". Its underscores belong to it and aren't markup. */
export const isIdentifier = (name: string) => /^\w+$/.test(name)

/**
 * Wraps lines that are wider than `maxWidth`. Pass 4000 for labels that should not wrap. `style` is the base style of
 * the label.
 */
export function layoutLabel(
  text: string | undefined,
  markdown: boolean,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
  style = 0,
): LabelBlock {
  if (!text) return EMPTY_LABEL
  const options = { markdown, base: style }
  if (mathEnabled() && text.includes('$$') && !/[\ue000-\uf8ff]/.test(text)) {
    const formulaSources: string[] = []
    const textWithPlaceholders = text.replace(/\$\$(.+?)\$\$/g, (match, source: string) => {
      if (formulaSources.length >= MAX_FORMULA_PLACEHOLDERS) return match
      formulaSources.push(source)
      return String.fromCharCode(FIRST_FORMULA_PLACEHOLDER_CODE + formulaSources.length - 1)
    })
    if (formulaSources.length > 0) {
      const formulas = formulaSources.map(
        (source): MathFormula => ({ source, box: renderMathCached(decodeEntities(source), size) }),
      )
      return recomputeLineHeights(
        layoutMarkup(textWithPlaceholders, { ...options, formulas }, measurer, size, maxWidth),
      )
    }
  }
  if (HAS_MARKUP.test(text)) return layoutMarkup(text, options, measurer, size, maxWidth)
  const plain = text.trim()
  const width = measurer.width(plain, size, style)
  const run = { text: plain, style, width }
  if (width <= maxWidth || !hasLineBreakOpportunity(plain))
    return createLabelBlock({ lines: [[run]], widths: [width] }, size)
  const output: WrappedLines = { lines: [], widths: [] }
  wrapRuns([run], measurer, size, maxWidth, output)
  return createLabelBlock(output, size)
}

/**
 * Matches Windows paths, such as "C:\Users\nina". In "Option B:\nwait", the "\n" is a line break. Without a drive, only
 * names such as "notify" are certain, because no word begins with "otify". In "src\api\nauth.ts", "auth.ts" does.
 */
const WINDOWS_PATH =
  /\b[A-Za-z]:\\(?!n)[^\s<]*|(?<=%|\\Roaming)\\npm\b|\\n(?:ode|ginx|ames?\b|ative|avbar|avig|etwork|ews?\b|ote|otif|uget|umber)/g
/**
 * Matches the backslash before names such as "notes" and "nginx". Before other letters, "\n" is a line break, as in
 * "C:\data\nthen". It also is after a file extension, as in "C:\config.json\nis read".
 */
const BACKSLASH_BEFORE_NAME = /(?<!\.[a-z]{2,4})\\(?=n(?:[aeiou]|ginx|pm|vidia))/g

/** Encodes the "\n" in Windows paths, because it would be a line break otherwise. */
export function encodeBackslashesInPaths(label: string): string {
  if (!label.includes('\\n')) return label
  return label.replace(WINDOWS_PATH, path => path.replace(BACKSLASH_BEFORE_NAME, '&#92;'))
}

/** Matches HTML icons such as "<i class='fa fa-user'></i>", which mean the same as "fa:fa-user". */
const HTML_ICON = /<i class=["'](fa[bklrs]?) (fa-[\w-]+)["' ][^<>]*><\/i>/g

/** Returns "database" for the label "fa:fa-database" if the icon doesn't exist. The label would be empty otherwise. */
function showLoneIconName(label: string): string {
  const [icon, name] = /^fa[bklrs]?:fa-([\w-]+)$/.exec(label) ?? []
  return icon && name && !resolveIcon(icon) ? name : label
}

/** Matches HTML tags before and after which a new line begins. */
export const BLOCK_TAG = /<\/?(?:div|h[1-6]|hr|li|ol|p|table|tr|ul)(?:\s[^<>]*)?\/?>/
const END_OF_TABLE_CELL = /<\/t[dh]>\s*/g

function layoutMarkup(
  text: string,
  options: InlineMarkupOptions,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
): LabelBlock {
  const dedented = options.markdown ? dedentText(text.replace(/\r\n?/g, '\n')) : text
  const withIconNames = dedented.trim().replace(HTML_ICON, '$1:$2')
  const source = showLoneIconName(encodeUnclosedTags(encodeBackslashesInPaths(withIconNames)))
  const markupState = { style: options.base, shifts: [] }
  const output: WrappedLines = { lines: [], widths: [] }
  for (const piece of source.replace(END_OF_TABLE_CELL, ' ').split(/<[bB][rR]\s*\/?>|\\n|\n/)) {
    const blocks = piece.split(BLOCK_TAG).map(block => parseInlineMarkup(block.trim(), options, markupState))
    const lines = blocks.filter(runs => runs.length > 0)
    // Only line breaks can create empty lines, not block tags.
    for (const runs of lines.length > 0 ? lines : [[]]) {
      const width = measureRuns(runs, measurer, size)
      if (width > maxWidth) wrapRuns(runs, measurer, size, maxWidth, output)
      else {
        output.lines.push(runs)
        output.widths.push(width)
      }
    }
  }
  return createLabelBlock(output, size)
}

export function defaultLineHeight(fontSize: number, lineCount: number): number {
  return Math.round((lineCount > 1 ? 1.3 : 1.5) * fontSize)
}

export function createLabelBlock(
  { lines, widths }: WrappedLines,
  size: number,
  lineHeight = defaultLineHeight(size, lines.length),
): LabelBlock {
  const width = widths.reduce((widest, each) => Math.max(widest, each), 0)
  return { lines, widths, width, height: lines.length * lineHeight, size, lineHeight }
}

/** Makes lines higher if their formulas need more space. */
export function recomputeLineHeights(label: LabelBlock): LabelBlock {
  const { lines, lineHeight, size } = label
  const heightOf = (line: readonly LabelRun[]) =>
    line.reduce(
      (max, { math }) => (math ? Math.max(max, Math.ceil(math.height + size / 4)) : max),
      lineHeight,
    )
  const heights = lines.map(heightOf)
  const { heights: _, ...plain } = label
  if (heights.every(height => height === lineHeight))
    return label.heights ? { ...plain, height: lines.length * lineHeight } : label
  return { ...plain, heights, height: heights.reduce((sum, height) => sum + height, 0) }
}

/** Lays out a title: in bold, without markdown and formulas. */
export function layoutBoldLabel(
  text: string | undefined,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
): LabelBlock {
  return withoutMath(() => layoutLabel(text, false, measurer, size, maxWidth, BOLD_BIT))
}

/** Titles up to this width aren't wrapped. It fits on a phone. */
const MIN_TITLE_WRAP_WIDTH = 320

/** Lays out a diagram's title. A long title is wrapped, because phones would shrink a narrow diagram below it. */
export function layoutTitleAbove(
  diagramWidth: number,
  text: string | undefined,
  measurer: TextMeasurer,
  size: number,
  maxWidth = 4000,
): LabelBlock {
  const wrapWidth = Math.min(maxWidth, Math.max(diagramWidth, MIN_TITLE_WRAP_WIDTH))
  return layoutBoldLabel(text, measurer, size, wrapWidth)
}

/**
 * Lays out a label without interpreting its markup, which is shown as text. Only line breaks such as "<br>" still work.
 */
export function layoutLiteralLabel(
  text: string | undefined,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
  style = 0,
): LabelBlock {
  let literal = text
  if (literal?.includes('<')) literal = literal.replace(/<(?!br\s*\/?>)/gi, '&lt;')
  if (literal?.includes(':fa-')) literal = literal.replaceAll(':fa-', '&colon;fa-')
  return layoutLabel(literal, false, measurer, size, maxWidth, style)
}

/** Returns one line of a label as a separate label. */
export function sliceLabelLine(label: LabelBlock, lineIndex: number): LabelBlock {
  const { lines, widths, size, lineHeight } = label
  const width = widths[lineIndex]!
  const height = label.heights?.[lineIndex] ?? lineHeight
  const singleLine = { lines: [lines[lineIndex]!], widths: [width], width, height, size, lineHeight }
  return height === lineHeight ? singleLine : { ...singleLine, heights: [height] }
}

/** Returns the vertical center of a line, measured from the top of the label. */
export function lineCenterY({ heights, lineHeight }: LabelBlock, lineIndex: number): number {
  if (!heights) return (lineIndex + 0.5) * lineHeight
  return heights.slice(0, lineIndex).reduce((sum, height) => sum + height, 0) + heights[lineIndex]! / 2
}

/** Removes the indentation that all lines share. */
export function dedentText(text: string): string {
  const lines = text.split('\n')
  const indentOf = (line: string) => line.length - line.trimStart().length
  const shared = lines.reduce((min, line) => (line.trim() ? Math.min(min, indentOf(line)) : min), Infinity)
  if (shared === 0 || shared === Infinity) return text
  return lines.map(line => line.slice(Math.min(shared, indentOf(line)))).join('\n')
}
