// Estimates the size of a text. The result is good enough for layout, but less exact than real font metrics.
import { propsWithAnimations, type ViewTreeNode } from './view.ts'

interface TextRun {
  text: string
  fontSize: number
  lineHeight: number
}

const NARROW = /[\s.,:;!'|()[\]ijlftrI]/
const BROAD = /[mwMW@%…—]/
const CJK_OR_EMOJI =
  /[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe4f\uff00-\uff60]|\p{Extended_Pictographic}/u

/** Estimated width of a character, as a factor of the font size. */
const characterWidth = (letter: string) =>
  NARROW.test(letter) ? 0.3 : BROAD.test(letter) ? 0.85 : CJK_OR_EMOJI.test(letter) ? 1 : 0.56

function textRunsOf(node: ViewTreeNode, fontSize = 14, lineHeight?: number): TextRun[] {
  const props = propsWithAnimations(node)
  const size = props.fontSize ?? fontSize
  const line = props.lineHeight ?? lineHeight
  const ownRuns =
    typeof props.text === 'string'
      ? [{ text: props.text, fontSize: size, lineHeight: line ?? size * 1.3 }]
      : []
  return [...ownRuns, ...node.children.flatMap(child => textRunsOf(child, size, line))]
}

export const textOfView = (node: ViewTreeNode): string =>
  textRunsOf(node)
    .map(({ text }) => text)
    .join('')

export function measureViewText(node: ViewTreeNode, maxWidth: number, fontScale: number) {
  const { allowFontScaling = true, maxFontSizeMultiplier } = propsWithAnimations(node)
  const scale = allowFontScaling ? Math.min(fontScale, maxFontSizeMultiplier || fontScale) : 1
  const size = measureUnscaled(node, maxWidth / scale)
  return { width: Math.min(maxWidth, Math.ceil(size.width * scale)), height: size.height * scale }
}

function measureUnscaled(node: ViewTreeNode, maxWidth: number): { width: number; height: number } {
  let [x, widest, lines, tallest] = [0, 0, 1, 0]
  for (const { text, fontSize, lineHeight } of textRunsOf(node)) {
    tallest = Math.max(tallest, lineHeight)
    for (const word of text.split(/(\n|\s+)/)) {
      let length = 0
      for (const letter of word) length += characterWidth(letter) * fontSize
      if (word === '\n' || (x > 0 && x + length > maxWidth)) {
        x = 0
        lines++
      }
      if (word === '\n') continue
      // A word that is longer than a line may break anywhere. Count the additional lines that it needs.
      const extraLines = maxWidth > fontSize ? Math.floor(length / maxWidth) : 0
      lines += extraLines
      x += extraLines > 0 ? length - extraLines * maxWidth : length
      widest = Math.max(widest, extraLines > 0 ? maxWidth : x)
    }
  }
  const { numberOfLines } = propsWithAnimations(node)
  if (numberOfLines > 0) lines = Math.min(lines, numberOfLines)
  return { width: Math.ceil(Math.min(widest, maxWidth)), height: (tallest || 18) * lines }
}
