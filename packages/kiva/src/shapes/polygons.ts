// Shapes with straight slanted sides.
import {
  fixedSize,
  insetOfOutline,
  isLeftOrRight,
  RIGHT,
  ROOM_X,
  ROOM_Y,
  rectSize,
  rectSpan,
  roomy,
  roomyInside,
  roundSpan,
  type ShapeEntry,
  slantSpan,
  spanWithin,
} from './entry.ts'
import { polygonOutline } from './outlines.ts'

type Corners = (x: number, y: number, cut: number) => readonly number[]

/** `corners` gets half the width, half the height and a quarter of the height. */
const polygon =
  (corners: Corners): ShapeEntry['draw'] =>
  (w, h, attrs) =>
    polygonOutline(corners(w / 2, h / 2, h / 4), attrs)

/** For outlines that no short formula follows. */
const insetOf = (corners: Corners) => insetOfOutline((w, h) => corners(w / 2, h / 2, h / 4))
/** Edges end amid a side, where it isn't far from the box. */
const innerSpan = (w: number, h: number, vertical: boolean) => 0.5 * (vertical ? h : w)

/** Slants take room from the label's sides: `share` of the height. */
const slantedSize =
  (share: number): ShapeEntry['size'] =>
  (labelWidth, labelHeight) => {
    const h = labelHeight + ROOM_Y
    return { w: labelWidth + ROOM_X + h * share, h, dy: 0 }
  }

export const diamond: ShapeEntry = {
  size(labelWidth, labelHeight) {
    const [a, b] = [labelWidth + 16, labelHeight + 8]
    return { w: a + 1.6 * b, h: a / 1.6 + b, dy: 0 }
  },
  span: roundSpan,
  inset: (w, h, side, offset) =>
    isLeftOrRight(side) ? (Math.abs(offset) * w) / h : (Math.abs(offset) * h) / w,
  draw: polygon((x, y) => [0, -y, x, 0, 0, y, -x, 0]),
}

export const hexagon: ShapeEntry = {
  size: slantedSize(1 / 2),
  span: (w, h, vertical) => (vertical ? 0.5 * h : w - h / 2 - 12),
  inset: (_w, _h, side, offset) => (isLeftOrRight(side) ? Math.abs(offset) / 2 : 0),
  draw: polygon((x, y, cut) => [-x + cut, -y, x - cut, -y, x, 0, x - cut, y, -x + cut, y, -x, 0]),
}

/** A rectangle with a notch in its left side. */
export const odd: ShapeEntry = {
  size: slantedSize(1 / 4),
  span: slantSpan(() => 0),
  inset: (_w, h, side, offset) => (side === 3 ? Math.max(0, h / 4 - Math.abs(offset) / 2) : 0),
  draw: polygon((x, y, cut) => [-x, -y, x, -y, x, y, -x, y, -x + cut, 0]),
}

/** 1 for a side that leans inwards on its way down, -1 for one that leans outwards. */
type Lean = 1 | -1

const slanted = (left: Lean, right: Lean, corners: Corners): ShapeEntry => ({
  size: slantedSize(1 / 2),
  span: slantSpan(h => h / 4),
  inset: (_w, h, side, offset) =>
    isLeftOrRight(side) ? h / 8 + ((side === RIGHT ? right : left) * offset) / 4 : 0,
  draw: polygon(corners),
})

export const leanRight = slanted(-1, 1, (x, y, cut) => [-x + cut, -y, x, -y, x - cut, y, -x, y])
export const leanLeft = slanted(1, -1, (x, y, cut) => [-x, -y, x - cut, -y, x, y, -x + cut, y])
export const trapezoidBottom = slanted(-1, -1, (x, y, cut) => [-x + cut, -y, x - cut, -y, x, y, -x, y])
export const trapezoidTop = slanted(1, 1, (x, y, cut) => [-x, -y, x, -y, x - cut, y, -x + cut, y])

export const notchedRect: ShapeEntry = {
  size: rectSize,
  span: rectSpan,
  draw: polygon((x, y) => [-x + 10, -y, x, -y, x, y, -x, y, -x, -y + 10]),
}

export const notchedPentagon: ShapeEntry = {
  size: roomy(),
  span: rectSpan,
  draw: polygon((x, y) => [-x + 10, -y, x - 10, -y, x, -y + 10, x, y, -x, y, -x, -y + 10]),
}

/** The label stands at the wide side, which `up` tells: 1 for a triangle on its base. */
const triangular = (up: 1 | -1, corners: Corners): ShapeEntry => ({
  size(labelWidth, labelHeight) {
    const w = Math.max(1.6 * labelWidth + 40, 80)
    const h = (labelHeight + 10) / (1 - (labelWidth + 8) / w)
    return { w, h, dy: up * (h / 2 - 10 - labelHeight / 2) }
  },
  span: innerSpan,
  inset: insetOf(corners),
  draw: polygon(corners),
})

export const triangle = triangular(1, (x, y) => [0, -y, x, y, -x, y])
export const flippedTriangle = triangular(-1, (x, y) => [-x, -y, x, -y, 0, y])

export const slopedRect: ShapeEntry = {
  size: roomy(0, 10, 5),
  span: spanWithin(0, 10),
  inset: (w, _h, side, offset) => (side === 0 ? 5 - (10 * offset) / w : 0),
  draw: polygon((x, y) => [-x, -y + 10, x, -y, x, y, -x, y]),
}

const glass: Corners = (x, y) => [-x, -y, x, -y, -x, y, x, y]

export const hourglass: ShapeEntry = {
  size: fixedSize(32, 40),
  span: innerSpan,
  inset: insetOf(glass),
  draw: polygon(glass),
  noLabel: true,
}

const flash: Corners = (x, y) => [
  ...[0.3 * x, -y, -x, 0.16 * y, -0.1 * x, 0.16 * y],
  ...[-0.3 * x, y, x, -0.16 * y, 0.1 * x, -0.16 * y],
]

export const bolt: ShapeEntry = {
  size: fixedSize(36, 56),
  span: innerSpan,
  inset: insetOf(flash),
  draw: polygon(flash),
  noLabel: true,
}

const TIPS = 14
/** How far the notches between them stand from the middle. */
const NOTCH = 0.82

const burst: Corners = (x, y) =>
  Array.from({ length: 2 * TIPS }, (_, i) => {
    const angle = (Math.PI * i) / TIPS - Math.PI / 2
    const reach = i % 2 === 0 ? 1 : NOTCH
    return [Math.cos(angle) * x * reach, Math.sin(angle) * y * reach]
  }).flat()

export const bang: ShapeEntry = {
  size: roomyInside(28, 24, NOTCH, NOTCH),
  span: innerSpan,
  inset: insetOf(burst),
  draw: polygon(burst),
}
