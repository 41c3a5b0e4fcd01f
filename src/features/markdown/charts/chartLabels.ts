// Keeps the small texts of charts apart: a drawing can't measure its texts before it is drawn.
import { columnsOf } from '@tarn/shared/columns'

const characterWidth = (character: string, fontSize: number) =>
  columnsOf(character) > 1 ? fontSize : 0.61 * fontSize

/** About how wide a text is; signs of Chinese and its kin are as wide as high. The size is that of axes by default. */
export function estimateLabelWidth(text: string, fontSize = 10): number {
  let width = 0
  for (const character of text) width += characterWidth(character, fontSize)
  return width
}

/** As much of a text as has room. */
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

/** A text in up to so many lines, broken between words or wide signs. */
export function wrapLabel(text: string, maxWidth: number, fontSize: number, maxLines: number): string[] {
  const lines: string[] = []
  let line = ''
  // No line has room for more signs than pixels.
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
  return [...lines, line].map(one => truncateLabel(one.trimEnd(), maxWidth, fontSize))
}
