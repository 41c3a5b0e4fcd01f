// Shapes that are rectangles with something in, on or behind them.
import { withCornerRadius } from '../drawing/escape.ts'
import { formatNumber } from '../text/formatNumber.ts'
import {
  fixedSize,
  isLeftOrRight,
  RIGHT,
  ROOM_X,
  ROOM_Y,
  rectSize,
  rectSpan,
  roomy,
  roundInset,
  type ShapeEntry,
  shortenedSpan,
  spanWithin,
} from './entry.ts'
import { braceOutline, invisibleRect, linePath, outlinePath, path, rectAt, rectOutline } from './outlines.ts'

/**
 * Turns a label's width and height into a box and draws that box as SVG text around (0, 0). `size`
 * settles the box and the label's shift `dy`; `span`, `inset` and `draw` then work from the
 * resulting width and height, so a number changed in one often has a partner in another. Several
 * entries come from `divided` or `braced`, which fix the common parts and take the strokes as a
 * function.
 */
export const rect: ShapeEntry = {
  size: rectSize,
  span: rectSpan,
  draw: (w, h, attrs) => rectOutline(w, h, withCornerRadius(attrs)),
}

export const rounded: ShapeEntry = {
  size: rectSize,
  span: rectSpan,
  // Half the height caps the radius: a box 16 high gets 8 rather than 12.
  draw: (w, h, attrs) => rectOutline(w, h, attrs, ` rx="${formatNumber(Math.min(12, h / 2))}"`),
}

export const stadium: ShapeEntry = {
  size(labelWidth, labelHeight) {
    const h = labelHeight + ROOM_Y
    // Both ends have a radius of h / 2, but the label may reach partly into them, so less than h
    // is added. A label of 40 by 16 gives h = 40 and w = 40 + 20 + 28 = 88, of which `span` leaves
    // the straight 48.
    return { w: labelWidth + h / 2 + ROOM_X - 8, h, dy: 0 }
  },
  span: (w, h, vertical) => (vertical ? 0.6 * h : w - h),
  inset: (_w, h, side, offset) => (isLeftOrRight(side) ? roundInset(h / 2, h, offset) : 0),
  draw: (w, h, attrs) => rectOutline(w, h, attrs, ` rx="${formatNumber(h / 2)}"`),
}

/** A box with lines across it; `lines` gives them from the box's half width and half height. */
function divided(size: ShapeEntry['size'], lines: (x: number, y: number) => string): ShapeEntry {
  return {
    size,
    span: rectSpan,
    draw: (w, h, attrs, lineAttrs) =>
      rectOutline(w, h, withCornerRadius(attrs)) + linePath(lines(w / 2, h / 2), lineAttrs),
  }
}

const alongTheLeft = (x: number, y: number) => path`M${-x + 8},${-y}V${y}`
const alongTheTop = (x: number, y: number) => path`M${-x},${-y + 8}H${x}`

export const framedRect = divided(roomy(16), (x, y) => alongTheLeft(x, y) + path`M${x - 8},${-y}V${y}`)
export const linedRect = divided(roomy(8), alongTheLeft)
/**
 * The rule lies 8 below the top. The box grows by those 8 and the label moves down 4, which
 * centres it in what is left.
 */
export const dividedRect = divided(roomy(0, 8, 4), alongTheTop)
export const windowPane = divided(roomy(8, 8, 4), (x, y) => alongTheLeft(x, y) + alongTheTop(x, y))
export const taggedRect = divided(rectSize, (x, y) => path`M${x - 12},${y}L${x},${y - 12}`)

export const consoleWindow = divided(
  roomy(0, 12, 6, 72),
  (x, y) => path`M${-x},${-y + 12}H${x}M${-x + 7},${-y + 4}l3,2.5l-3,2.5M${-x + 13},${-y + 9}h4`,
)

const titleBar = divided(roomy(0, 12, 6, 72), (x, y) => path`M${-x},${-y + 12}H${x}`)

export const browserWindow: ShapeEntry = {
  ...titleBar,
  // Adds circles at half the height of the strip that `titleBar.draw` rules off. `lineAttrs`
  // follows a closing quote directly, so it has to bring its own leading space.
  draw(w, h, attrs, lineAttrs) {
    const dots = [8, 15, 22].map(
      x => `<circle ${path`cx="${-w / 2 + x}" cy="${-h / 2 + 6}"`} r="1.5" fill="none"${lineAttrs}/>`,
    )
    return titleBar.draw(w, h, attrs, lineAttrs) + dots.join('')
  },
}

/** Ruled along its top and bottom only. */
export const datastore: ShapeEntry = {
  size: rectSize,
  span: rectSpan,
  // The replacement needs this exact stroke text in `attrs`; with another spelling nothing is
  // replaced and the sides keep their stroke.
  draw: (w, h, attrs, lineAttrs) =>
    rectOutline(w, h, attrs.replace('stroke="var(--_b)"', 'stroke="none"')) +
    linePath(path`M${-w / 2},${-h / 2}H${w / 2}M${-w / 2},${h / 2}H${w / 2}`, lineAttrs),
}

export const stackedRect: ShapeEntry = {
  size: roomy(8, 8, 4),
  span: shortenedSpan(32),
  // Later cards cover earlier ones, from the top right to the bottom left. The front card's middle
  // is 4 below the box's, which the `dy` of 4 follows.
  draw: (w, h, attrs) =>
    [0, 1, 2]
      .map(i => rectAt(-w / 2 + (2 - i) * 4, -h / 2 + i * 4, w - 8, h - 8, withCornerRadius(attrs)))
      .join(''),
}

/** Two cards: a group that shows as one node. */
export const collapsedGroup: ShapeEntry = {
  size: roomy(8, 8, -2),
  span: spanWithin(12, 8),
  // The back card comes first and shows only as a strip of 4 below the front one. The front card
  // ends 4 above the box's bottom, so its middle, and the label with it, lies 2 higher.
  draw: (w, h, attrs) =>
    rectAt(-w / 2 + 6, -h / 2 + 8, w - 12, h - 8, withCornerRadius(attrs)) +
    rectAt(-w / 2, -h / 2, w, h - 4, withCornerRadius(attrs)),
}

const tabEnd = (w: number) => -w / 2 + Math.min(0.4 * w, 48)

export const folder: ShapeEntry = {
  size: roomy(0, 8, 4, 64),
  span: spanWithin(0, 8),
  // Zero over the tab, then 8 down over 8 across. With w = 100 the tab ends at -10, so an offset
  // of -6 gives 4 and one of -2 or more gives the full 8.
  inset: (w, _h, side, offset) => (side === 0 ? Math.min(8, Math.max(0, offset - tabEnd(w))) : 0),
  draw(w, h, attrs) {
    const [x, y] = [w / 2, h / 2]
    const tab = tabEnd(w)
    return outlinePath(path`M${-x},${-y}H${tab}L${tab + 8},${-y + 8}H${x}V${y}H${-x}Z`, attrs)
  },
}

const HEAD = 13

export const person: ShapeEntry = {
  size: roomy(0, 26, 13, 56),
  span: (w, _h, vertical) => (vertical ? 16 : w - 24),
  /** Beside the head, edges end at the shoulders. */
  inset(_w, _h, side, offset) {
    if (side !== 0) return 0
    // The head's top is 1 below the box's, hence the 1: an offset of 5 gives 1 + 13 * (1 - 12 /
    // 13) = 2.
    return Math.abs(offset) < HEAD ? 1 + roundInset(HEAD, 2 * HEAD, offset) : 2 * HEAD
  },
  draw: (w, h, attrs) =>
    rectAt(-w / 2, -h / 2 + 2 * HEAD, w, h - 2 * HEAD, ` rx="12"${attrs}`) +
    `<circle cy="${formatNumber(-h / 2 + HEAD + 1)}" r="${HEAD}"${attrs}/>`,
}

export const plainText: ShapeEntry = {
  size: (labelWidth, labelHeight) => ({ w: labelWidth + 8, h: labelHeight + 8, dy: 0 }),
  span: rectSpan,
  draw: invisibleRect,
  bare: true,
}

/** The bar at which ways part or meet. */
export const fork: ShapeEntry = {
  size: fixedSize(72, 8),
  span: shortenedSpan(8),
  draw: (w, h, _attrs, lineAttrs) => rectOutline(w, h, ` fill="var(--_l)"${lineAttrs}`, ' rx="2"'),
  noLabel: true,
}

function braced(moreWidth: number, braces: (x: number, h: number, lineAttrs: string) => string): ShapeEntry {
  return {
    size: (labelWidth, labelHeight) => ({ w: labelWidth + moreWidth, h: labelHeight + ROOM_Y, dy: 0 }),
    span: rectSpan,
    draw: (w, h, _attrs, lineAttrs) => invisibleRect(w, h) + braces(w / 2 - 12, h, lineAttrs),
    bare: true,
  }
}

const leftBrace = (x: number, h: number, lineAttrs: string) => braceOutline(-x, h, -1, lineAttrs)
const rightBrace = (x: number, h: number, lineAttrs: string) => braceOutline(x, h, 1, lineAttrs)

export const brace = braced(48, leftBrace)
export const braceRight = braced(48, rightBrace)
export const braces = braced(60, (...at) => leftBrace(...at) + rightBrace(...at))

export const delay: ShapeEntry = {
  size(labelWidth, labelHeight) {
    const h = labelHeight + ROOM_Y
    return { w: labelWidth + ROOM_X + h / 4, h, dy: 0 }
  },
  // Only the right end is round, yet h / 2 goes off both ends, because offsets count from the
  // middle of the side.
  span: (w, h, vertical) => (vertical ? 0.6 * h : w - h),
  inset: (_w, h, side, offset) => (side === RIGHT ? roundInset(h / 2, h, offset) : 0),
  draw(w, h, attrs) {
    const [x, y] = [w / 2, h / 2]
    return outlinePath(path`M${-x},${-y}H${x - y}A${y},${y} 0 0 1 ${x - y},${y}H${-x}Z`, attrs)
  },
}

export const curvedTrapezoid: ShapeEntry = {
  size(labelWidth, labelHeight) {
    const h = labelHeight + ROOM_Y
    return { w: labelWidth + ROOM_X + 0.6 * h, h, dy: 0 }
  },
  span: (w, h, vertical) => (vertical ? 0.5 * h : w - 0.6 * h - 12),
  inset(_w, h, side, offset) {
    if (!isLeftOrRight(side)) return 0
    // The right side is an arc, the left two slants that meet in a point. Both are 0.3 * h deep,
    // as `end` is in `draw`: at an offset of h / 2 the left formula gives 0.6 * h / 2.
    return side === RIGHT ? roundInset(0.3 * h, h, offset) : 0.6 * Math.abs(offset)
  },
  draw(w, h, attrs) {
    const [x, y, end] = [w / 2, h / 2, 0.3 * h]
    const data = path`M${-x + end},${-y}H${x - end}A${end},${y} 0 0 1 ${x - end},${y}H${-x + end}L${-x},0Z`
    return outlinePath(data, attrs)
  },
}

export const bowRect: ShapeEntry = {
  size(labelWidth, labelHeight) {
    const h = labelHeight + ROOM_Y
    return { w: labelWidth + ROOM_X + 0.4 * h, h, dy: 0 }
  },
  span: (w, h, vertical) => (vertical ? 0.6 * h : w - 0.4 * h - 12),
  inset(_w, h, side, offset) {
    if (!isLeftOrRight(side)) return 0
    const bow = roundInset(0.2 * h, h, offset)
    // The right side bends into the box, so its inset is greatest at the middle. With h = 40 it is
    // 8 there and 0 at the corners, while the left goes from 0 to 8.
    return side === RIGHT ? 0.2 * h - bow : bow
  },
  draw(w, h, attrs) {
    const [x, y, end] = [w / 2, h / 2, 0.2 * h]
    const right = path`M${-x + end},${-y}H${x}A${end},${y} 0 0 0 ${x},${y}`
    return outlinePath(right + path`H${-x + end}A${end},${y} 0 0 1 ${-x + end},${-y}Z`, attrs)
  },
}
