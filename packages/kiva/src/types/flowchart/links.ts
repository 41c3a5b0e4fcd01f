// What the strokes of a link say: "-->", "-. text .->", "<==>".
import type { LinkKind } from './flowModel.ts'

/**
 * Turns the written strokes of a link into a type, a stroke and a length. `destructLink` takes the
 * arrowhead from the last character and the rest from what stands before it. If a text splits the
 * link, `joined` compares the opening with this result and returns the shared INVALID value when
 * they disagree.
 */
const INVALID: LinkKind = { type: 'INVALID', stroke: 'INVALID' }

const END_MARKS = new Map([
  ['x', ['arrow_cross', 'x']],
  ['>', ['arrow_point', '<']],
  ['o', ['arrow_circle', 'o']],
] as const)

const START_MARKS = new Map([
  ['<', 'arrow_point'],
  ['x', 'arrow_cross'],
  ['o', 'arrow_circle'],
])

/** `opening` is the first part of a link whose text stands between two. */
export function destructLink(written: string, opening?: string): LinkKind {
  const text = written.trim()
  let body = text.slice(0, -1)
  let type = 'arrow_open'
  const mark = END_MARKS.get(text.at(-1) as 'x')
  if (mark) {
    type = mark[0]
    // `<-->` becomes `double_arrow_point`, and its body shrinks to `--`, so the start mark doesn't
    // count towards the length.
    if (text.startsWith(mark[1])) {
      type = `double_${type}`
      body = body.slice(1)
    }
  }
  const dots = body.split('.').length - 1
  const stroke =
    dots > 0 ? 'dotted' : body.startsWith('=') ? 'thick' : body.startsWith('~') ? 'invisible' : 'normal'
  // `-->` leaves the body `--` and has length 1, `--->` has length 2. Dotted links count dots
  // instead: `-..->` has length 2.
  const closing = { type, stroke, length: dots || body.length - 1 }
  return opening === undefined ? closing : joined(opening.trim(), closing)
}

function joined(opening: string, closing: LinkKind): LinkKind {
  const type = START_MARKS.get(opening[0] ?? '') ?? 'arrow_open'
  const stroke = opening.includes('=') ? 'thick' : opening.includes('.') ? 'dotted' : 'normal'
  if (stroke !== closing.stroke) return INVALID
  if (type === 'arrow_open') return closing
  // `<-- text -->` becomes a double arrow, while `x-- text -->` is invalid because its two ends
  // differ.
  return type === closing.type ? { ...closing, type: `double_${type}` } : INVALID
}
