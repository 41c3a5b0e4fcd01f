// Texts that no one writes by hand: runs of one thing, read and drawn or refused.
import { parse, render } from '../packages/kiva/src/index.ts'
import { compare } from './measure'

const SHORT = 4_000
/** Longer texts than any user's may be compared. */
export const options = { limit: 1_000_000, outputLimit: 100_000_000 }

/** So many lines. */
export const many = (count: number, write: (at: number) => string) =>
  Array.from({ length: count }, (_, at) => write(at)).join('\n')

/** A text of about so many characters. */
type LongText = (length: number) => string

export const runOf =
  (piece: string): LongText =>
  length =>
    piece.repeat(length / piece.length)

/** Each text is written behind the diagram's header. Time may grow with its length, not with its square. */
export function compareLongTexts(header: string, texts: Record<string, LongText>): void {
  for (const [name, write] of Object.entries(texts)) {
    const [less, more] = [write(SHORT), write(10 * SHORT)].map(text => `${header}\n${text}`) as [
      string,
      string,
    ]
    compare(
      `${name}, 40,000 characters against ten times 4,000`,
      () => {
        for (let i = 0; i < 10; i++) draw(less)
      },
      () => draw(more),
      { atMost: 1.5 },
    )
  }
}

function draw(text: string): void {
  try {
    render(text, options)
  } catch {
    // Its error is part of the reading.
  }
}

export function read(text: string): void {
  try {
    parse(text)
  } catch {
    // Its error is part of the reading.
  }
}
