// How a shape is measured and drawn, and the measures that several shapes share.
import type { NodeSide } from '../layout/cluster/records.ts'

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
  inset?(w: number, h: number, side: NodeSide, offset: number): number
  /** The outline around (0, 0). `lineAttrs` are for parts that are strokes only. */
  draw(w: number, h: number, shapeAttrs: string, lineAttrs: string): string
  /** No outline of its own. */
  bare?: true
  noLabel?: true
}

/** The room around a label. */
export const TOTAL_LABEL_PADDING_X = 36
export const TOTAL_LABEL_PADDING_Y = 24
/** Of the height of a text, what no letter takes. */
const TEXT_LEADING = 6

export const isLeftOrRightSide = (side: NodeSide) => (side & 1) === 1
export const BOTTOM_SIDE = 2
export const RIGHT_SIDE = 1

/** A label with room around it, and what the shape itself needs besides. */
export const createShapeSizeCalculator =
  (extraWidth = 0, extraHeight = 0, dy = 0, minWidth = 0) =>
  (labelWidth: number, labelHeight: number): ShapeSize => ({
    w: Math.max(labelWidth + TOTAL_LABEL_PADDING_X + extraWidth, minWidth),
    h: labelHeight + TOTAL_LABEL_PADDING_Y + extraHeight,
    dy,
  })

/** `createShapeSizeCalculator` for shapes that are narrow where a long text has its first and last letters. */
export const createRoundShapeSizeCalculator =
  (extraWidth: number, extraHeight: number, usableX: number, usableY: number) =>
  (labelWidth: number, labelHeight: number): ShapeSize => {
    const { w, h } = createShapeSizeCalculator(extraWidth, extraHeight)(labelWidth, labelHeight)
    const scale = Math.hypot(labelWidth / (usableX * w), (labelHeight - TEXT_LEADING) / (usableY * h))
    return scale > 1 ? { w: w * scale, h: h * scale, dy: 0 } : { w, h, dy: 0 }
  }

export const rectSize = createShapeSizeCalculator(0, 0, 0, 48)

export const fixedSize = (w: number, h: number) => () => ({ w, h, dy: 0 })

const sideLength = (w: number, h: number, vertical: boolean) => (vertical ? h : w)

export const createEdgeAttachmentLengthCalculator =
  (margin: number) => (w: number, h: number, isVerticalSide: boolean) =>
    sideLength(w, h, isVerticalSide) - margin
export const rectSpan = createEdgeAttachmentLengthCalculator(24)
/** Of a box whose outline is straight but for `unusableWidth` of its width and `unusableHeight` of its height. */
export const createStraightAttachmentLengthCalculator =
  (unusableWidth: number, unusableHeight: number) => (w: number, h: number, vertical: boolean) =>
    vertical ? h - 24 - unusableHeight : w - 24 - unusableWidth
export const roundSpan = (w: number, h: number, isVerticalSide: boolean) =>
  0.6 * sideLength(w, h, isVerticalSide)
/** `getSlantWidth` is how much of the top and bottom each slanted side takes. */
export const slantSpan =
  (getSlantWidth: (h: number) => number) => (w: number, h: number, isVerticalSide: boolean) =>
    isVerticalSide ? h - 24 : w - 2 * getSlantWidth(h) - 24

/** How far a round end of this depth has come in, `offset` away from the middle of a side `length` long. */
export function roundedSideInset(insetAtEnds: number, sideLength: number, offsetFromMiddle: number): number {
  const reach = Math.min(1, Math.abs(offsetFromMiddle) / (sideLength / 2))
  return insetAtEnds * (1 - Math.sqrt(1 - reach ** 2))
}

/** How far a wave of one swing, `amplitude` high, lies above its ends, `offset` to the right of its middle. */
export function waveHeightAt(amplitude: number, waveLength: number, offsetFromMiddle: number): number {
  const reach = Math.min(1, Math.abs(offsetFromMiddle) / (waveLength / 2))
  return 4 * amplitude * Math.sign(offsetFromMiddle) * reach * (1 - reach)
}

/** Of the ellipse that fills the box. */
export function curvedShapeInset(w: number, h: number, side: NodeSide, offsetFromMiddle: number): number {
  return isLeftOrRightSide(side)
    ? roundedSideInset(w / 2, h, offsetFromMiddle)
    : roundedSideInset(h / 2, w, offsetFromMiddle)
}

/** How high the lid of a cylinder is above and below its middle. */
export const cylinderLidRadius = (cylinderWidth: number) => Math.min(12, Math.max(6, cylinderWidth / 14))

export function cylinderInset(w: number, _h: number, side: NodeSide, offsetFromMiddle: number): number {
  return isLeftOrRightSide(side) ? 0 : roundedSideInset(cylinderLidRadius(w), w, offsetFromMiddle)
}

/** How far inside its box an outline lies, whose corners are x and y in turn around (0, 0). */
export const createPolygonInsetCalculator =
  (outlineOf: (w: number, h: number) => readonly number[]): NonNullable<ShapeEntry['inset']> =>
  (w, h, side, offset) => {
    const outline = outlineOf(w, h)
    const along = isLeftOrRightSide(side) ? 1 : 0
    const outwards = side === RIGHT_SIDE || side === BOTTOM_SIDE ? 1 : -1
    let outermost = 0
    for (let at = 0, before = outline.length - 2; at < outline.length; before = at, at += 2) {
      const from = outline[before + along]!
      const to = outline[at + along]!
      if (from === to || from > offset === to > offset) continue
      const across = outline[before + 1 - along]!
      const acrossLength = outline[at + 1 - along]! - across
      outermost = Math.max(outermost, outwards * (across + (acrossLength * (offset - from)) / (to - from)))
    }
    return (along === 1 ? w : h) / 2 - outermost
  }
