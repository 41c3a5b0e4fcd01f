// Counts how often the edges of a finished layout cross, as they will be drawn. The layout with the fewest crossings
// wins.
import { groupIndicesByOwner, sortByKey } from '../layered/compactLists.ts'
import type { EdgeRouteStyle } from '../layered/layeredLayoutTypes.ts'
import type { LayoutLink, LayoutNode } from './clusterLayoutTypes.ts'
import { RouteSegmentBuffer } from './routeSegmentBuffer.ts'
import { isCrossingAtSharedBox } from './sharedBoxes.ts'

export function countRouteCrossings(
  nodes: readonly LayoutNode[],
  links: readonly LayoutLink[],
  style: EdgeRouteStyle,
): number {
  const pieces = new RouteSegmentBuffer(links, style)
  const bands = sortIntoBands(pieces)
  const { link, segmentFlags } = pieces
  return countPieceCrossings(pieces, bands, (p, q, x, y) => {
    const [a, b] = [links[link[p]!]!, links[link[q]!]!]
    return !isCrossingAtSharedBox(nodes, a, segmentFlags[p]!, b, segmentFlags[q]!, x, y)
  })
}

/** Horizontal bands of the drawing. To save time, pieces of routes are only compared within the same band. */
interface Bands {
  count: number
  /** The pieces of `band`, from left to right, are in `pieces` from `start[band]` up to `start[band + 1]`. */
  start: Int32Array
  pieces: Int32Array
  /** The topmost band of each piece. */
  firstBand: Int32Array
}

function sortIntoBands({ count, x1, y1, y2 }: RouteSegmentBuffer): Bands {
  let top = Number.POSITIVE_INFINITY
  let bottom = Number.NEGATIVE_INFINITY
  for (let piece = 0; piece < count; piece++) {
    top = Math.min(top, y1[piece]!, y2[piece]!)
    bottom = Math.max(bottom, y1[piece]!, y2[piece]!)
  }
  const bands = bottom > top ? Math.round(Math.sqrt(count)) : 1
  const bandOf = (y: number) =>
    bands === 1 ? 0 : Math.min(bands - 1, Math.floor(((y - top) * bands) / (bottom - top)))
  const first = new Int32Array(count)
  const entryBand: number[] = []
  const entryPiece: number[] = []
  for (let piece = 0; piece < count; piece++) {
    first[piece] = bandOf(Math.min(y1[piece]!, y2[piece]!))
    const last = bandOf(Math.max(y1[piece]!, y2[piece]!))
    for (let band = first[piece]!; band <= last; band++) {
      entryBand.push(band)
      entryPiece.push(piece)
    }
  }
  const { start, items } = groupIndicesByOwner(bands, entryBand)
  const pieces = items.map(entry => entryPiece[entry]!)
  for (let band = 0; band < bands; band++) sortByKey(pieces, x1, start[band], start[band + 1])
  return { count: bands, start, pieces, firstBand: first }
}

function countPieceCrossings(
  { link, x1, y1, x2, y2 }: RouteSegmentBuffer,
  bands: Bands,
  shouldCount: (p: number, q: number, x: number, y: number) => boolean,
): number {
  /** Tells on which side of a piece's line a point lies: positive on one side, otherwise 0 or negative. */
  const sideOfLine = (piece: number, x: number, y: number) =>
    (x2[piece]! - x1[piece]!) * (y - y1[piece]!) - (y2[piece]! - y1[piece]!) * (x - x1[piece]!)
  let crossings = 0
  for (let band = 0; band < bands.count; band++) {
    for (let at = bands.start[band]!; at < bands.start[band + 1]!; at++) {
      const p = bands.pieces[at]!
      const top = Math.min(y1[p]!, y2[p]!)
      const bottom = Math.max(y1[p]!, y2[p]!)
      for (let other = at + 1; other < bands.start[band + 1]!; other++) {
        const q = bands.pieces[other]!
        if (x1[q]! > x2[p]!) break
        if (link[p] === link[q]) continue
        if (Math.min(y1[q]!, y2[q]!) > bottom || Math.max(y1[q]!, y2[q]!) < top) continue
        // Two long pieces can share several bands. Count their crossing only in the first one.
        if (bands.firstBand[p] !== band && bands.firstBand[q] !== band) continue
        const left = sideOfLine(p, x1[q]!, y1[q]!)
        const right = sideOfLine(p, x2[q]!, y2[q]!)
        if (left > 0 === right > 0) continue
        if (sideOfLine(q, x1[p]!, y1[p]!) > 0 === sideOfLine(q, x2[p]!, y2[p]!) > 0) continue
        const part = left / (left - right)
        const x = x1[q]! + (x2[q]! - x1[q]!) * part
        const y = y1[q]! + (y2[q]! - y1[q]!) * part
        if (shouldCount(p, q, x, y)) crossings++
      }
    }
  }
  return crossings
}
