// Keeps the small texts of charts apart: a drawing can't measure its texts before it is drawn.

const WIDE = /[\u1100-\u11ff\u2e80-\u{10ffff}]/u

/** About how wide a text is; signs of Chinese and its kin are as wide as high. The size is that of axes by default. */
export function labelWidth(text: string, size = 10): number {
  let width = 0
  for (const sign of text) width += WIDE.test(sign) ? size : 0.61 * size
  return width
}

/** As much of a text as has room. */
export function cutLabel(text: string, room: number, size?: number): string {
  if (labelWidth(text, size) <= room) return text
  let cut = ''
  for (const sign of text) {
    if (labelWidth(`${cut}${sign}…`, size) > room) break
    cut += sign
  }
  return `${cut.trimEnd()}…`
}

/** A text in up to so many lines, broken between words or wide signs. */
export function labelLines(text: string, room: number, size: number, most: number): string[] {
  const lines: string[] = []
  let line = ''
  for (const word of text.match(/[^\s\u2e80-\u9fff\uac00-\ud7af\uff00-\uff60]+\s*|\S\s*/g) ?? []) {
    if (line !== '' && lines.length < most - 1 && labelWidth((line + word).trimEnd(), size) > room) {
      lines.push(line)
      line = ''
    }
    line += word
  }
  return [...lines, line].map(one => cutLabel(one.trimEnd(), room, size))
}
