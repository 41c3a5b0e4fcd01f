// Texts that no one writes by hand: runs of one thing, read and drawn or refused.
import { parse, render } from '../packages/kiva/src/index.ts'
import { compareSpeed } from './compareSpeed'

const SHORT = 4_000
/** Longer texts than any user's may be compared. */
export const highLimits = { limit: 1_000_000, outputLimit: 100_000_000 }

/** So many lines. */
export const generateLines = (count: number, writeLine: (at: number) => string) =>
  Array.from({ length: count }, (_, at) => writeLine(at)).join('\n')

/** A text of about so many characters. */
type TextGenerator = (length: number) => string

export const repeatToLength =
  (piece: string): TextGenerator =>
  length =>
    piece.repeat(length / piece.length)

/** Each text is written behind the diagram's header. Time may grow with its length, not with its square. */
export function checkLinearTime(header: string, texts: Record<string, TextGenerator>): void {
  for (const [name, write] of Object.entries(texts)) {
    const [shortText, longText] = [write(SHORT), write(10 * SHORT)].map(text => `${header}\n${text}`) as [
      string,
      string,
    ]
    compareSpeed(
      `${name}, 40,000 characters against ten times 4,000`,
      () => {
        for (let i = 0; i < 10; i++) renderIgnoringErrors(shortText)
      },
      () => renderIgnoringErrors(longText),
      { maxRatio: 1.5 },
    )
  }
}

function renderIgnoringErrors(text: string): void {
  try {
    render(text, highLimits)
  } catch {
    // Its error is part of the reading.
  }
}

export function parseIgnoringErrors(text: string): void {
  try {
    parse(text)
  } catch {
    // Its error is part of the reading.
  }
}
