// Keeps the small texts of charts apart: a drawing can't measure its texts before it is drawn.
import { columnsOf } from '@tarn/shared/columns'

const signWidth = (sign: string, size: number) => (columnsOf(sign) > 1 ? size : 0.61 * size)

/** About how wide a text is; signs of Chinese and its kin are as wide as high. The size is that of axes by default. */
export function labelWidth(text: string, size = 10): number {
  let width = 0
  for (const sign of text) width += signWidth(sign, size)
  return width
}

/** As much of a text as has room. */
export function cutLabel(text: string, room: number, size = 10): string {
  const forDots = room - signWidth('…', size)
  let width = 0
  let at = 0
  let end = 0
  for (const sign of text) {
    width += signWidth(sign, size)
    if (width > room) return `${text.slice(0, end).trimEnd()}…`
    at += sign.length
    if (width <= forDots) end = at
  }
  return text
}

const UNBROKEN = /[^\s\u2e80-\u9fff\uac00-\ud7af\uff00-\uff60]+\s*|\S\s*/g

/** A text in up to so many lines, broken between words or wide signs. */
export function labelLines(text: string, room: number, size: number, most: number): string[] {
  const lines: string[] = []
  let line = ''
  // No line has room for more signs than pixels.
  for (const word of text.slice(0, most * room).match(UNBROKEN) ?? []) {
    if (line !== '' && lines.length < most - 1 && labelWidth((line + word).trimEnd(), size) > room) {
      lines.push(line)
      line = ''
    }
    line += word
  }
  return [...lines, line].map(one => cutLabel(one.trimEnd(), room, size))
}
