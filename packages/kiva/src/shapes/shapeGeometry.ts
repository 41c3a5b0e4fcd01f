// Defines how a shape is measured and drawn. Contains the calculations that several shapes share.
import type { ClockwiseSideIndex } from '../layout/cluster/clusterLayoutTypes.ts'

export interface ShapeSize {
  w: number
  h: number
  /** How far the center of the label is below the center of the shape. */
  dy: number
}

export interface ShapeEntry {
  /** Returns the size of the outline for a label of this size. */
  size(labelWidth: number, labelHeight: number): ShapeSize
  /**
   * Returns the length along which edges can be attached to a side, in pixels. `vertical` is true for the left and
   * right sides. The default is 0.
   */
  span?(w: number, h: number, vertical: boolean): number
  /**
   * Returns the distance from the bounding box to the outline, `offset` pixels from the middle of the side. The default
   * is 0.
   */
  inset?(w: number, h: number, side: ClockwiseSideIndex, offset: number): number
  /** Draws the outline, centered at (0, 0). `lineAttrs` are for parts that have no fill. */
  draw(w: number, h: number, shapeAttrs: string, lineAttrs: string): string
  /** The shape has no visible outline. */
  bare?: true
  noLabel?: true
}

/**
 * Space around a label. `TOTAL_LABEL_PADDING_X` is the sum of left and right, `TOTAL_LABEL_PADDING_Y` the sum of above
 * and below.
 */
export const TOTAL_LABEL_PADDING_X = 36
export const TOTAL_LABEL_PADDING_Y = 24
/** Empty space above and below the letters, which is part of a label's height. */
const TEXT_LEADING = 6

export const isLeftOrRightSide = (side: ClockwiseSideIndex) => (side & 1) === 1
export const BOTTOM_SIDE_INDEX = 2
export const RIGHT_SIDE_INDEX = 1

/** Creates a `size` function that adds the usual space around the label, and the space that the shape itself needs. */
export const createShapeSizeCalculator =
  (extraWidth = 0, extraHeight = 0, dy = 0, minWidth = 0) =>
  (labelWidth: number, labelHeight: number): ShapeSize => ({
    w: Math.max(labelWidth + TOTAL_LABEL_PADDING_X + extraWidth, minWidth),
    h: labelHeight + TOTAL_LABEL_PADDING_Y + extraHeight,
    dy,
  })

/**
 * Like `createShapeSizeCalculator`, but for round shapes. The label has to fit into an ellipse whose size is `usableX`
 * times the shape's width and `usableY` times its height.
 */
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

/** Creates a `span` function for shapes with straight sides. Edges can't be attached to `margin` pixels of a side. */
export const createSideLengthCalculator = (margin: number) => (w: number, h: number, isVertical: boolean) =>
  sideLength(w, h, isVertical) - margin
export const rectSpan = createSideLengthCalculator(24)
/**
 * Creates a `span` function for shapes with partly slanted or curved sides. `unusableWidth` and `unusableHeight` are
 * the lengths to which edges can't be attached.
 */
export const createStraightSideLengthCalculator =
  (unusableWidth: number, unusableHeight: number) => (w: number, h: number, vertical: boolean) =>
    vertical ? h - 24 - unusableHeight : w - 24 - unusableWidth
export const roundSpan = (roundShapeWidth: number, roundShapeHeight: number, isVerticalSide: boolean) =>
  0.6 * sideLength(roundShapeWidth, roundShapeHeight, isVerticalSide)
/**
 * Creates a `span` function for shapes with slanted left and right sides. `getSlantWidth` returns how much each of
 * these sides shortens the top and bottom of the shape.
 */
export const slantSpan =
  (getSlantWidth: (h: number) => number) => (w: number, h: number, isVerticalSide: boolean) =>
    isVerticalSide ? h - 24 : w - 2 * getSlantWidth(h) - 24

/**
 * Returns the distance from the bounding box to a rounded side, `offsetFromMiddle` pixels from the side's middle. The
 * side touches the box in its middle and is `endInset` away from it at both ends.
 */
export function roundedSideInsetAt(endInset: number, sideLength: number, offsetFromMiddle: number): number {
  const reach = Math.min(1, Math.abs(offsetFromMiddle) / (sideLength / 2))
  return endInset * (1 - Math.sqrt(1 - reach ** 2))
}

/**
 * Returns the height of a wave at a point `offsetFromMiddle` pixels to the right of its middle. The left half is a
 * trough, the right half a crest.
 */
export function waveHeightAt(amplitude: number, waveLength: number, offsetFromMiddle: number): number {
  const reach = Math.min(1, Math.abs(offsetFromMiddle) / (waveLength / 2))
  return 4 * amplitude * Math.sign(offsetFromMiddle) * reach * (1 - reach)
}

/**
 * Returns the distance from the bounding box to an ellipse that fills it, `offsetFromMiddle` pixels from the middle of
 * the side.
 */
export function curvedShapeInset(
  w: number,
  h: number,
  side: ClockwiseSideIndex,
  offsetFromMiddle: number,
): number {
  return isLeftOrRightSide(side)
    ? roundedSideInsetAt(w / 2, h, offsetFromMiddle)
    : roundedSideInsetAt(h / 2, w, offsetFromMiddle)
}

/** Half the height of a cylinder's elliptical lid. */
export const cylinderLidRadius = (cylinderWidth: number) => Math.min(12, Math.max(6, cylinderWidth / 14))

export function cylinderInset(
  w: number,
  _h: number,
  side: ClockwiseSideIndex,
  offsetFromMiddle: number,
): number {
  return isLeftOrRightSide(side) ? 0 : roundedSideInsetAt(cylinderLidRadius(w), w, offsetFromMiddle)
}

/**
 * Creates an `inset` function for a polygon. `outlineOf` returns the corners as `[x1, y1, x2, y2, …]`, relative to the
 * center of the shape.
 */
export const createPolygonSideInsetCalculator =
  (outlineOf: (w: number, h: number) => readonly number[]): NonNullable<ShapeEntry['inset']> =>
  (w, h, side, offset) => {
    const outline = outlineOf(w, h)
    const along = isLeftOrRightSide(side) ? 1 : 0
    const outwards = side === RIGHT_SIDE_INDEX || side === BOTTOM_SIDE_INDEX ? 1 : -1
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
