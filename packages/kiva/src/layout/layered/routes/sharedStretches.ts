// Finds edges that run so close to another one, for so long, that both read as one line.
import type { LayoutEdge } from '../records.ts'
import { type Curve, reaches, sampleCurve, sampleLine } from './runCurves.ts'

const NEAR = 3
const LONG = 40
/** Edges of larger graphs aren't compared. */
const MOST_EDGES = 400

/**
 * Whether any of these edges, given by their places in the list, does so with any edge. Only slants can: upright lines
 * have their places. `markRoom` is how far lines run straight beside arrowheads.
 */
export function sharesStretch(
  edges: readonly LayoutEdge[],
  suspects: readonly number[],
  markRoom: number,
  isStraight = false,
): boolean {
  if (suspects.length === 0 || edges.length > MOST_EDGES) return false
  const sideOf = (vertex: number, isBelow: boolean) => 2 * vertex + Number(isBelow)
  const marked = new Set(edges.map(({ head, reversed }) => sideOf(head, reversed)))
  const slants = edges.map(({ tail, head, reversed, points }) => {
    const tailRoom = marked.has(sideOf(tail, !reversed)) ? markRoom : 0
    const headRoom = marked.has(sideOf(head, reversed)) ? markRoom : 0
    return slantsOf(points, reversed ? -1 : 1, tailRoom, headRoom, isStraight ? sampleLine : sampleCurve)
  })
  return suspects.some(suspect =>
    slants.some(
      (others, edge) => edge !== suspect && slants[suspect]!.some(a => others.some(b => runBeside(a, b))),
    ),
  )
}

function runBeside(a: Curve, b: Curve): boolean {
  const last = a.length - 1
  if (a[1]! > b[last]! || b[1]! > a[last]!) return false
  const shared =
    Math.min(Math.max(a[0]!, a[last - 1]!), Math.max(b[0]!, b[last - 1]!)) -
    Math.max(Math.min(a[0]!, a[last - 1]!), Math.min(b[0]!, b[last - 1]!))
  return shared > 0 && (reaches(a, b, NEAR, LONG) || reaches(b, a, NEAR, LONG))
}

/** The bent pieces of a line, each from above. */
function slantsOf(
  points: readonly number[],
  way: 1 | -1,
  tailRoom: number,
  headRoom: number,
  sample: typeof sampleCurve,
): Curve[] {
  const slants: Curve[] = []
  for (let at = 0; at + 4 <= points.length; at += 2) {
    const [x, nextX] = [points[at]!, points[at + 2]!]
    if (Math.abs(nextX - x) <= NEAR) continue
    const y = points[at + 1]! + (at === 0 ? way * tailRoom : 0)
    const nextY = points[at + 3]! - (at + 4 === points.length ? way * headRoom : 0)
    slants.push(way > 0 ? sample(x, nextX, y, nextY - y) : sample(nextX, x, nextY, y - nextY))
  }
  return slants
}
