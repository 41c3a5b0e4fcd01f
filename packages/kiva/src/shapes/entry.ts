// How a shape is measured and drawn, and the measures that several shapes share.
import type { Side } from '../layout/cluster/records.ts'

export interface ShapeSize {
  w: number
  h: number
  /** How far below the shape's centre the label's centre lies. */
  dy: number
}

export interface ShapeEntry {
  /** The outline around a label. */
  size(labelWidth: number, labelHeight: number): ShapeSize
  /** The part of a side over which edges may end. `vertical` when they meet the left and right sides. Default 0. */
  span?(w: number, h: number, vertical: boolean): number
  /** How far inside its box the outline lies, `offset` away from the side's middle. Default 0. */
  inset?(w: number, h: number, side: Side, offset: number): number
  /** The outline around (0, 0). `lineAttrs` are for parts that are strokes only. */
  draw(w: number, h: number, shapeAttrs: string, lineAttrs: string): string
  /** No outline of its own. */
  bare?: true
  noLabel?: true
}

/** The room around a label. */
export const ROOM_X = 36
export const ROOM_Y = 24
/** Of the height of a text, what no letter takes. */
const LINE_GAP = 6

export const isLeftOrRight = (side: Side) => (side & 1) === 1
export const BOTTOM = 2
export const RIGHT = 1

/** A label with room around it, and what the shape itself needs besides. */
export const roomy =
  (moreWidth = 0, moreHeight = 0, dy = 0, leastWidth = 0) =>
  (labelWidth: number, labelHeight: number): ShapeSize => ({
    w: Math.max(labelWidth + ROOM_X + moreWidth, leastWidth),
    h: labelHeight + ROOM_Y + moreHeight,
    dy,
  })

/** `roomy` for shapes that are narrow where a long text has its first and last letters. */
export const roomyInside =
  (moreWidth: number, moreHeight: number, fillsX: number, fillsY: number) =>
  (labelWidth: number, labelHeight: number): ShapeSize => {
    const { w, h } = roomy(moreWidth, moreHeight)(labelWidth, labelHeight)
    const lacks = Math.hypot(labelWidth / (fillsX * w), (labelHeight - LINE_GAP) / (fillsY * h))
    return lacks > 1 ? { w: w * lacks, h: h * lacks, dy: 0 } : { w, h, dy: 0 }
  }

export const rectSize = roomy(0, 0, 0, 48)

export const fixedSize = (w: number, h: number) => () => ({ w, h, dy: 0 })

const side = (w: number, h: number, vertical: boolean) => (vertical ? h : w)

export const shortenedSpan = (less: number) => (w: number, h: number, vertical: boolean) =>
  side(w, h, vertical) - less
export const rectSpan = shortenedSpan(24)
/** Of a box whose outline is straight but for `lessWide` of its width and `lessHigh` of its height. */
export const spanWithin = (lessWide: number, lessHigh: number) => (w: number, h: number, vertical: boolean) =>
  vertical ? h - 24 - lessHigh : w - 24 - lessWide
export const roundSpan = (w: number, h: number, vertical: boolean) => 0.6 * side(w, h, vertical)
/** `lean` is how much of the top and bottom each slanted side takes. */
export const slantSpan = (lean: (h: number) => number) => (w: number, h: number, vertical: boolean) =>
  vertical ? h - 24 : w - 2 * lean(h) - 24

/** How far a round end of this depth has come in, `offset` away from the middle of a side `length` long. */
export function roundInset(depth: number, length: number, offset: number): number {
  const reach = Math.min(1, Math.abs(offset) / (length / 2))
  return depth * (1 - Math.sqrt(1 - reach ** 2))
}

/** How far a wave of one swing, `height` high, lies above its ends, `offset` to the right of its middle. */
export function waveRise(height: number, length: number, offset: number): number {
  const reach = Math.min(1, Math.abs(offset) / (length / 2))
  return 4 * height * Math.sign(offset) * reach * (1 - reach)
}

/** Of the ellipse that fills the box. */
export function curvedShapeInset(w: number, h: number, side: Side, offset: number): number {
  return isLeftOrRight(side) ? roundInset(w / 2, h, offset) : roundInset(h / 2, w, offset)
}

/** How high the lid of a cylinder is above and below its middle. */
export const rimOf = (w: number) => Math.min(12, Math.max(6, w / 14))

export function cylinderInset(w: number, _h: number, side: Side, offset: number): number {
  return isLeftOrRight(side) ? 0 : roundInset(rimOf(w), w, offset)
}

/** How far inside its box an outline lies, whose corners are x and y in turn around (0, 0). */
export const insetOfOutline =
  (outlineOf: (w: number, h: number) => readonly number[]): NonNullable<ShapeEntry['inset']> =>
  (w, h, side, offset) => {
    const outline = outlineOf(w, h)
    const along = isLeftOrRight(side) ? 1 : 0
    const outwards = side === RIGHT || side === BOTTOM ? 1 : -1
    let outermost = 0
    for (let at = 0, before = outline.length - 2; at < outline.length; before = at, at += 2) {
      const from = outline[before + along]!
      const to = outline[at + along]!
      if (from === to || from > offset === to > offset) continue
      const across = outline[before + 1 - along]!
      const way = outline[at + 1 - along]! - across
      outermost = Math.max(outermost, outwards * (across + (way * (offset - from)) / (to - from)))
    }
    return (along === 1 ? w : h) / 2 - outermost
  }
