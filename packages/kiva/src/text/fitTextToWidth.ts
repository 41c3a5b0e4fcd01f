// Fits text into a given width, for drawings whose boxes can't grow with their text.
import type { TextMeasurer } from '../contract/options.ts'
import { clampToRange } from '../reading/config.ts'
import {
  createLabelBlock,
  encodeBackslashesInPaths,
  layoutLiteralLabel,
  recomputeLineHeights,
} from './layoutLabel.ts'
import type { LabelBlock, LabelRun } from './measuredLabel.ts'
import { isPlainRun } from './parseInlineMarkup.ts'
import type { WrappedLines } from './wrapRuns.ts'

const isSpace = (char: string | undefined) => char !== undefined && /\s/.test(char)

/**
 * Finds the largest number from `min` to `max` that fits, by binary search. If a number fits, all smaller ones must fit
 * too.
 */
function findLargest(min: number, max: number, fits: (count: number) => boolean): number {
  let [low, high] = [min, max]
  while (low < high) {
    const middle = Math.ceil((low + high) / 2)
    if (fits(middle)) low = middle
    else high = middle - 1
  }
  return low
}

/** Wraps plain text, without markup. Breaks lines at white space if possible, and within words if necessary. */
export function wrapTextByChars(
  text: string,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
  style = 0,
): LabelBlock {
  const output: WrappedLines = { lines: [], widths: [] }
  const add = (line: string) => {
    const width = measurer.width(line, size, style)
    output.lines.push([{ text: line, style, width }])
    output.widths.push(width)
  }
  for (const part of text ? text.split('\n') : []) {
    const chars = [...part]
    if (chars.length === 0) add('')
    let from = 0
    while (from < chars.length) {
      const remaining = chars.length - from
      const fits = (count: number) =>
        measurer.width(chars.slice(from, from + count).join(''), size, style) <= maxWidth
      // Most lines are short, so try a few characters first. Measuring the whole text would be slow.
      let probe = 1
      while (probe < remaining && fits(probe)) probe = Math.min(probe * 2, remaining)
      let count = findLargest(1, probe, fits)
      if (count < remaining && !isSpace(chars[from + count])) {
        let space = count - 1
        while (space >= 1 && !isSpace(chars[from + space])) space--
        if (space >= 1) count = space + 1
      }
      const line = chars.slice(from, from + count).join('')
      from += count
      if (from === chars.length) add(line)
      else {
        add(line.trimEnd() || line)
        while (isSpace(chars[from])) from++
      }
    }
  }
  return createLabelBlock(output, size, Math.round(1.5 * size))
}

/** Wraps a label again after its layout, at any character. Returns the same label if it already fits. */
export function rewrapLabel(label: LabelBlock, measurer: TextMeasurer, maxWidth: number): LabelBlock {
  if (label.width <= maxWidth) return label
  const { size, lineHeight } = label
  const lines: (readonly LabelRun[])[] = []
  const widths: number[] = []
  label.lines.forEach((originalLine, index) => {
    if (label.widths[index]! <= maxWidth) {
      lines.push(originalLine)
      widths.push(label.widths[index]!)
      return
    }
    let line: LabelRun[] = []
    let width = 0
    const close = () => {
      lines.push(line)
      widths.push(width)
      line = []
      width = 0
    }
    for (const run of originalLine) {
      if (!isPlainRun(run)) {
        if (line.length > 0 && width + run.width > maxWidth) close()
        line.push(run)
        width += run.width
        continue
      }
      for (const char of run.text) {
        const lastRunToExtend = () => {
          const last = line.at(-1)
          return last && isPlainRun(last) && last.style === run.style ? last : undefined
        }
        const before = lastRunToExtend()
        let charWidth = before
          ? measurer.width(before.text + char, size, run.style) - before.width
          : measurer.width(char, size, run.style)
        if (line.length > 0 && width + charWidth > maxWidth) {
          close()
          charWidth = measurer.width(char, size, run.style)
        }
        const last = lastRunToExtend()
        if (last) {
          last.text += char
          last.width += charWidth
        } else line.push({ text: char, style: run.style, width: charWidth })
        width += charWidth
      }
    }
    if (line.length > 0) close()
  })
  const width = widths.reduce((widest, each) => Math.max(widest, each), 0)
  const wrapped = { ...label, lines, widths, width, height: lines.length * lineHeight }
  return label.heights ? recomputeLineHeights(wrapped) : wrapped
}

/** Matches the pieces of a label that must not be split: line breaks, entities (also encoded ones) and characters. */
const LABEL_PIECE =
  /<[bB][rR]\s*\/?>|\\n|\ufb02\u00b0{1,3}\w+\u00b6\u00df|&#?\w+;|[\ud800-\udbff][\udc00-\udfff]|[\s\S]/g

/**
 * Lays out a label that is never wider than `maxWidth`: words that are wider than a line are split. Markup is shown as
 * text.
 */
export function layoutWrappedLabel(
  text: string | undefined,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
  style = 0,
): LabelBlock {
  const block = layoutLiteralLabel(text, measurer, size, maxWidth, style)
  if (text === undefined || block.width <= maxWidth) return block
  let cut = ''
  let wordWidth = 0
  for (const [piece] of encodeBackslashesInPaths(text).matchAll(LABEL_PIECE)) {
    if (/^(?:\s|<br|\\n)/i.test(piece)) wordWidth = 0
    else {
      const width = measurer.width(piece.length > 2 ? 'x' : piece, size, style)
      if (wordWidth > 0 && wordWidth + width > maxWidth) {
        cut += '\n'
        wordWidth = 0
      }
      wordWidth += width
    }
    cut += piece
  }
  return layoutLiteralLabel(cut, measurer, size, maxWidth, style)
}

/** After this many estimates, a binary search takes over. It is faster if the characters have very different widths. */
const MAX_GUESSES = 3

interface FittedText {
  text: string
  /** Font size in pixels. */
  size: number
  width: number
}

/**
 * Reduces the font size, but not below `minSize`, and then shortens the text until it fits. Returns undefined if
 * nothing fits. Measuring is slow, so the complete text is measured only once.
 */
export function fitTextToWidth(
  text: string,
  maxWidth: number,
  size: number,
  minSize: number,
  measurer: TextMeasurer,
  style = 0,
): FittedText | undefined {
  if (!text || maxWidth <= 0) return undefined
  const width = measurer.width(text, size, style)
  if (width <= maxWidth) return { text, size, width }
  const smaller = Math.floor((size * maxWidth) / width)
  if (smaller >= minSize) return { text, size: smaller, width: (width * smaller) / size }

  const chars = [...text]
  const widthOfChar = (width * minSize) / size / chars.length
  let fitted: FittedText | undefined
  let [low, high] = [0, chars.length - 1]
  let guess = Math.floor(maxWidth / widthOfChar) - 1
  for (let tries = 0; low < high; tries++) {
    const count = tries < MAX_GUESSES ? clampToRange(guess, low + 1, high) : Math.ceil((low + high) / 2)
    const cut = `${chars.slice(0, count).join('').trimEnd()}…`
    const cutWidth = measurer.width(cut, minSize, style)
    if (cutWidth <= maxWidth) {
      low = count
      fitted = { text: cut, size: minSize, width: cutWidth }
    } else high = count - 1
    guess = count + Math.floor((maxWidth - cutWidth) / widthOfChar)
  }
  return fitted
}
