// Measures diagrams with unusual texts that nobody writes by hand: one piece of syntax, repeated many times. Some are
// rendered, others are rejected as invalid.
import { parse, render } from '../packages/kiva/src/index.ts'
import { compareSpeed } from './compareSpeed'

const SHORT = 4_000
/** Allows longer texts than the app does. */
export const highLimits = { limit: 1_000_000, outputLimit: 100_000_000 }

/** Joins `count` lines. */
export const generateLines = (count: number, writeLine: (at: number) => string) =>
  Array.from({ length: count }, (_, at) => writeLine(at)).join('\n')

/** Creates a text of about `length` characters. */
type TextGenerator = (length: number) => string

export const repeatToLength =
  (piece: string): TextGenerator =>
  length =>
    piece.repeat(length / piece.length)

/**
 * Checks that the time grows in proportion to the length of each text, and not quadratically. The header of the diagram
 * is added to every text.
 */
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
    // Invalid diagrams are part of the test. Finding the error also takes time.
  }
}

export function parseIgnoringErrors(text: string): void {
  try {
    parse(text)
  } catch {
    // Invalid diagrams are part of the test. Finding the error also takes time.
  }
}
