// Shapes that are polygons, most of them with slanted sides.

import {
  createPolygonSideInsetCalculator,
  createRoundShapeSizeCalculator,
  createShapeSizeCalculator,
  createStraightSideLengthCalculator,
  fixedSize,
  isLeftOrRightSide,
  RIGHT_SIDE_INDEX,
  rectSize,
  rectSpan,
  roundSpan,
  type ShapeEntry,
  slantSpan,
  TOTAL_LABEL_PADDING_X,
  TOTAL_LABEL_PADDING_Y,
} from './shapeGeometry.ts'
import { polygonOutline } from './shapeSvgElements.ts'

type CornersOf = (x: number, y: number, cut: number) => readonly number[]

/** Creates a `draw` function. `corners` receives half the width, half the height and a quarter of the height. */
const polygon =
  (corners: CornersOf): ShapeEntry['draw'] =>
  (w, h, attrs) =>
    polygonOutline(corners(w / 2, h / 2, h / 4), attrs)

/**
 * Creates an `inset` function, which returns the distance from the bounding box to the outline. Only for outlines
 * without a simple formula.
 */
const createInset = (corners: CornersOf) =>
  createPolygonSideInsetCalculator((w, h) => corners(w / 2, h / 2, h / 4))
/** Edges may end only on the middle half of each side, where the outline is close to the bounding box. */
const halfSpan = (w: number, h: number, vertical: boolean) => 0.5 * (vertical ? h : w)

/**
 * Creates a `size` function that adds width for slanted sides. `slantShare` is this width as a fraction of the shape's
 * height.
 */
const slantedSize =
  (slantShare: number): ShapeEntry['size'] =>
  (labelWidth, labelHeight) => {
    const h = labelHeight + TOTAL_LABEL_PADDING_Y
    return { w: labelWidth + TOTAL_LABEL_PADDING_X + h * slantShare, h, dy: 0 }
  }

export const diamondShape: ShapeEntry = {
  size(labelWidth, labelHeight) {
    const [a, b] = [labelWidth + 16, labelHeight + 8]
    return { w: a + 1.6 * b, h: a / 1.6 + b, dy: 0 }
  },
  span: roundSpan,
  inset: (w, h, side, offset) =>
    isLeftOrRightSide(side) ? (Math.abs(offset) * w) / h : (Math.abs(offset) * h) / w,
  draw: polygon((x, y) => [0, -y, x, 0, 0, y, -x, 0]),
}

export const hexagonShape: ShapeEntry = {
  size: slantedSize(1 / 2),
  span: (w, h, vertical) => (vertical ? 0.5 * h : w - h / 2 - 12),
  inset: (_w, _h, side, offset) => (isLeftOrRightSide(side) ? Math.abs(offset) / 2 : 0),
  draw: polygon((x, y, cut) => [-x + cut, -y, x - cut, -y, x, 0, x - cut, y, -x + cut, y, -x, 0]),
}

/** A rectangle with a notch in its left side. */
export const leftNotchedRectShape: ShapeEntry = {
  size: slantedSize(1 / 4),
  span: slantSpan(() => 0),
  inset: (_w, h, side, offset) => (side === 3 ? Math.max(0, h / 4 - Math.abs(offset) / 2) : 0),
  draw: polygon((x, y, cut) => [-x, -y, x, -y, x, y, -x, y, -x + cut, 0]),
}

/** 1 for a side that slants inwards towards the bottom, -1 for a side that slants outwards. */
type Lean = 1 | -1

const slantedShape = (left: Lean, right: Lean, corners: CornersOf): ShapeEntry => ({
  size: slantedSize(1 / 2),
  span: slantSpan(h => h / 4),
  inset: (_w, h, side, offset) =>
    isLeftOrRightSide(side) ? h / 8 + ((side === RIGHT_SIDE_INDEX ? right : left) * offset) / 4 : 0,
  draw: polygon(corners),
})

export const rightLeaningParallelogramShape = slantedShape(-1, 1, (x, y, cut) => [
  -x + cut,
  -y,
  x,
  -y,
  x - cut,
  y,
  -x,
  y,
])
export const leftLeaningParallelogramShape = slantedShape(1, -1, (x, y, cut) => [
  -x,
  -y,
  x - cut,
  -y,
  x,
  y,
  -x + cut,
  y,
])
export const wideBottomTrapezoidShape = slantedShape(-1, -1, (x, y, cut) => [
  -x + cut,
  -y,
  x - cut,
  -y,
  x,
  y,
  -x,
  y,
])
export const wideTopTrapezoidShape = slantedShape(1, 1, (x, y, cut) => [
  -x,
  -y,
  x,
  -y,
  x - cut,
  y,
  -x + cut,
  y,
])

export const cutCornerRectShape: ShapeEntry = {
  size: rectSize,
  span: rectSpan,
  draw: polygon((x, y) => [-x + 10, -y, x, -y, x, y, -x, y, -x, -y + 10]),
}

export const cutTopCornersRectShape: ShapeEntry = {
  size: createShapeSizeCalculator(),
  span: rectSpan,
  draw: polygon((x, y) => [-x + 10, -y, x - 10, -y, x, -y + 10, x, y, -x, y, -x, -y + 10]),
}

/** The label is at the wide side of the triangle: at the bottom if `up` is 1, at the top if it is -1. */
const triangularShape = (up: 1 | -1, corners: CornersOf): ShapeEntry => ({
  size(labelWidth, labelHeight) {
    const w = Math.max(1.6 * labelWidth + 40, 80)
    const h = (labelHeight + 10) / (1 - (labelWidth + 8) / w)
    return { w, h, dy: up * (h / 2 - 10 - labelHeight / 2) }
  },
  span: halfSpan,
  inset: createInset(corners),
  draw: polygon(corners),
})

export const triangleShape = triangularShape(1, (x, y) => [0, -y, x, y, -x, y])
export const flippedTriangleShape = triangularShape(-1, (x, y) => [-x, -y, x, -y, 0, y])

export const slopedTopRectShape: ShapeEntry = {
  size: createShapeSizeCalculator(0, 10, 5),
  span: createStraightSideLengthCalculator(0, 10),
  inset: (w, _h, side, offset) => (side === 0 ? 5 - (10 * offset) / w : 0),
  draw: polygon((x, y) => [-x, -y + 10, x, -y, x, y, -x, y]),
}

const hourglassCorners: CornersOf = (x, y) => [-x, -y, x, -y, -x, y, x, y]

export const hourglassShape: ShapeEntry = {
  size: fixedSize(32, 40),
  span: halfSpan,
  inset: createInset(hourglassCorners),
  draw: polygon(hourglassCorners),
  noLabel: true,
}

const boltCorners: CornersOf = (x, y) => [
  ...[0.3 * x, -y, -x, 0.16 * y, -0.1 * x, 0.16 * y],
  ...[-0.3 * x, y, x, -0.16 * y, 0.1 * x, -0.16 * y],
]

export const lightningBoltShape: ShapeEntry = {
  size: fixedSize(36, 56),
  span: halfSpan,
  inset: createInset(boltCorners),
  draw: polygon(boltCorners),
  noLabel: true,
}

const TIP_COUNT = 14
/** Distance of the notches from the center, relative to that of the tips. */
const NOTCH_DISTANCE = 0.82

const bangCorners: CornersOf = (x, y) =>
  Array.from({ length: 2 * TIP_COUNT }, (_, i) => {
    const angle = (Math.PI * i) / TIP_COUNT - Math.PI / 2
    const distance = i % 2 === 0 ? 1 : NOTCH_DISTANCE
    return [Math.cos(angle) * x * distance, Math.sin(angle) * y * distance]
  }).flat()

export const explosionShape: ShapeEntry = {
  size: createRoundShapeSizeCalculator(28, 24, NOTCH_DISTANCE, NOTCH_DISTANCE),
  span: halfSpan,
  inset: createInset(bangCorners),
  draw: polygon(bangCorners),
}
