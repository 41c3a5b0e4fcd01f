// Calculates where lines meet the visible outline of a block.
import { shapeInset } from '../../shapes/shapes.ts'
import { ARROW_SHAFT_INSET, blockArrowOrientation } from './blockArrow.ts'
import type { BlockItem } from './blockDiagramLayout.ts'

type PlacedBlock = Pick<BlockItem, 'kind' | 'shape' | 'mask' | 'x' | 'y' | 'bw' | 'bh'>

const isRound = ({ shape }: PlacedBlock) => shape === 'circle' || shape === 'dbl-circ'

/** Returns the y coordinate of the outline at `x`. `side` is -1 for the top of the block, and 1 for its bottom. */
export function outlineYAt(box: PlacedBlock, x: number, side: 1 | -1): number {
  return box.y + side * outlineDistance(box, Math.abs(x - box.x), side > 0 ? 2 : 0)
}

/**
 * Returns the x coordinate of the outline at `y`. `side` is -1 for the left side of the block, and 1 for its right
 * side.
 */
export function outlineXAt(box: PlacedBlock, y: number, side: 1 | -1): number {
  return box.x + side * outlineDistance(box, Math.abs(y - box.y), side > 0 ? 1 : 3)
}

/**
 * Returns the distance from a center line of the block to its outline on `side`: 0 is the top, 1 the right, 2 the
 * bottom and 3 the left. `offset` is how far the measured point is from the block's center.
 */
function outlineDistance(box: PlacedBlock, offset: number, side: 0 | 1 | 2 | 3): number {
  const { kind, shape, mask, bw, bh } = box
  const isHorizontal = side === 1 || side === 3
  const [along, across] = isHorizontal ? [bw / 2, bh / 2] : [bh / 2, bw / 2]
  if (isRound(box)) return Math.sqrt(Math.max(across ** 2 - offset ** 2, 0))
  if (shape === 'diam') return along * Math.max(1 - offset / across, 0)
  if (kind === 'shape') return along - shapeInset(shape, bw, bh, side)
  if (kind === 'arrow' && blockArrowOrientation(mask) === (isHorizontal ? 'upright' : 'level'))
    return along - ARROW_SHAFT_INSET
  return along
}

/**
 * Returns the point where a line from the center of the block to another point crosses the outline. All shapes except
 * circles and diamonds count as rectangles.
 */
export function rayToOutline(box: PlacedBlock, towardX: number, towardY: number): [x: number, y: number] {
  const { x, y, shape } = box
  const [halfW, halfH] = [box.bw / 2, box.bh / 2]
  const [dx, dy] = [towardX - x, towardY - y]
  let fraction: number
  if (isRound(box)) fraction = halfW / (Math.hypot(dx, dy) || 1)
  else if (shape === 'diam') fraction = 1 / (Math.abs(dx) / halfW + Math.abs(dy) / halfH || 1)
  else if (dx === 0 && dy === 0) fraction = 0
  else fraction = Math.min(dx ? halfW / Math.abs(dx) : Infinity, dy ? halfH / Math.abs(dy) : Infinity)
  return [x + dx * fraction, y + dy * fraction]
}

export interface SelfLoopArc {
  x: number
  y: number
  radius: number
  /** Angles at which the loop leaves the outline and returns to it, clockwise. */
  start: number
  end: number
}

/**
 * Returns the arc for an edge from a block to itself, which runs around a corner of the block. `loopNumber` is 1 for
 * the block's first loop.
 */
export function loopArc(box: PlacedBlock, loopNumber: number): SelfLoopArc {
  const [halfW, halfH] = [box.bw / 2, box.bh / 2]
  const radius = Math.max(1, Math.min(10 + 5 * (loopNumber - 1), halfW, halfH))
  if (isRound(box)) {
    const [x, y] = [box.x + halfW * Math.SQRT1_2, box.y - halfW * Math.SQRT1_2]
    const turn = 2 * Math.asin(Math.min(1, radius / (2 * halfW)))
    const angleTo = (angle: number) =>
      Math.atan2(box.y - halfW * Math.sin(angle) - y, box.x + halfW * Math.cos(angle) - x)
    return { x, y, radius, start: angleTo(Math.PI / 4 + turn), end: angleTo(Math.PI / 4 - turn) }
  }
  if (box.shape === 'diam') {
    const slope = Math.atan2(halfH, halfW)
    return { x: box.x + halfW / 2, y: box.y - halfH / 2, radius, start: slope + Math.PI, end: slope }
  }
  return { x: box.x + halfW, y: box.y - halfH, radius, start: Math.PI, end: Math.PI / 2 }
}
