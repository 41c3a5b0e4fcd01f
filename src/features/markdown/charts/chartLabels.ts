// Estimates the width of texts in charts, so that they don't overlap. Text in an SVG can't be measured before it is
// drawn.
import { columnsOf } from '@tarn/shared/columns'

const characterWidth = (character: string, fontSize: number) =>
  columnsOf(character) > 1 ? fontSize : 0.61 * fontSize

/**
 * Estimated width of a text in pixels. Chinese, Japanese and Korean characters are as wide as they are high. The
 * default font size is that of the axes.
 */
export function estimateLabelWidth(text: string, fontSize = 10): number {
  let width = 0
  for (const character of text) width += characterWidth(character, fontSize)
  return width
}

/** Shortens a text that is too wide, and adds an ellipsis. */
export function truncateLabel(text: string, maxWidth: number, fontSize = 10): string {
  const widthBeforeEllipsis = maxWidth - characterWidth('…', fontSize)
  let width = 0
  let at = 0
  let end = 0
  for (const character of text) {
    width += characterWidth(character, fontSize)
    if (width > maxWidth) return `${text.slice(0, end).trimEnd()}…`
    at += character.length
    if (width <= widthBeforeEllipsis) end = at
  }
  return text
}

const UNBREAKABLE_PIECE = /[^\s\u2e80-\u9fff\uac00-\ud7af\uff00-\uff60]+\s*|\S\s*/g

/** Breaks a text into lines, between words or between wide characters. The last line is shortened if necessary. */
export function wrapLabel(text: string, maxWidth: number, fontSize: number, maxLines: number): string[] {
  const lines: string[] = []
  let line = ''
  // Cut off text that can't fit in any case, because a character is at least one pixel wide.
  for (const word of text.slice(0, maxLines * maxWidth).match(UNBREAKABLE_PIECE) ?? []) {
    if (
      line !== '' &&
      lines.length < maxLines - 1 &&
      estimateLabelWidth((line + word).trimEnd(), fontSize) > maxWidth
    ) {
      lines.push(line)
      line = ''
    }
    line += word
  }
  return [...lines, line].map(wrappedLine => truncateLabel(wrappedLine.trimEnd(), maxWidth, fontSize))
}
