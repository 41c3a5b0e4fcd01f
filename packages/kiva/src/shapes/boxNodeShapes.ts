// Shapes that consist of a rectangle with something in it, on it or behind it.
import { withCornerRadius } from '../drawing/escapeXml.ts'
import { formatNumber } from '../text/formatNumber.ts'
import {
  createShapeSizeCalculator,
  createSideLengthCalculator,
  createStraightSideLengthCalculator,
  fixedSize,
  isLeftOrRightSide,
  RIGHT_SIDE_INDEX,
  rectSize,
  rectSpan,
  roundedSideInsetAt,
  type ShapeEntry,
  TOTAL_LABEL_PADDING_X,
  TOTAL_LABEL_PADDING_Y,
} from './shapeGeometry.ts'
import {
  braceOutline,
  formatSvgNumbers,
  invisibleRect,
  pathElement,
  rectElement,
  rectOutline,
  unfilledPathElement,
} from './shapeSvgElements.ts'

export const rectShape: ShapeEntry = {
  size: rectSize,
  span: rectSpan,
  draw: (w, h, attrs) => rectOutline(w, h, withCornerRadius(attrs)),
}

export const roundedRectShape: ShapeEntry = {
  size: rectSize,
  span: rectSpan,
  // The radius never exceeds half the height: it is 12 for a height of 40, but 8 for a height of
  // 16.
  draw: (w, h, attrs) => rectOutline(w, h, attrs, ` rx="${formatNumber(Math.min(12, h / 2))}"`),
}

export const stadiumShape: ShapeEntry = {
  size(labelWidth, labelHeight) {
    const h = labelHeight + TOTAL_LABEL_PADDING_Y
    // The round ends are h wide together, but only h / 2 is added for them, because the label sits
    // at mid-height, where the ends reach farthest out.
    return { w: labelWidth + h / 2 + TOTAL_LABEL_PADDING_X - 8, h, dy: 0 }
  },
  // Along the top and bottom, only the part between the two round ends is straight, and each end
  // takes h / 2.
  span: (w, h, vertical) => (vertical ? 0.6 * h : w - h),
  // How far the outline lies inside the box at an offset from the middle of a side. Links need it
  // to end at the curve instead of the box.
  inset: (_w, h, side, offset) => (isLeftOrRightSide(side) ? roundedSideInsetAt(h / 2, h, offset) : 0),
  draw: (w, h, attrs) => rectOutline(w, h, attrs, ` rx="${formatNumber(h / 2)}"`),
}

/**
 * A rectangle with additional lines. `lines` receives half the width and half the height, and returns the path data of
 * the lines.
 */
function rectWithLines(size: ShapeEntry['size'], lines: (x: number, y: number) => string): ShapeEntry {
  return {
    size,
    span: rectSpan,
    // The lines come after the rectangle, since its fill would cover them otherwise.
    draw: (w, h, attrs, lineAttrs) =>
      rectOutline(w, h, withCornerRadius(attrs)) + unfilledPathElement(lines(w / 2, h / 2), lineAttrs),
  }
}

/**
 * The origin is the center of the shape, so -x is the left edge and -y the top. With a width of
 * 100, the line stands at -50 + 8 = -42.
 */
const leftLine = (x: number, y: number) => formatSvgNumbers`M${-x + 8},${-y}V${y}`
const topLine = (x: number, y: number) => formatSvgNumbers`M${-x},${-y + 8}H${x}`

/**
 * The 16 makes up for the two strips of 8 that the lines cut off at the sides.
 */
export const rectWithSideLinesShape = rectWithLines(
  createShapeSizeCalculator(16),
  (x, y) => leftLine(x, y) + formatSvgNumbers`M${x - 8},${-y}V${y}`,
)
export const rectWithLeftLineShape = rectWithLines(createShapeSizeCalculator(8), leftLine)
export const rectWithTopLineShape = rectWithLines(createShapeSizeCalculator(0, 8, 4), topLine)
export const windowPaneShape = rectWithLines(
  createShapeSizeCalculator(8, 8, 4),
  (x, y) => leftLine(x, y) + topLine(x, y),
)
/**
 * Cuts off the bottom right corner diagonally, from 12 left of it to 12 above it. The line gets no
 * room of its own, so the size is that of a plain rectangle.
 */
export const rectWithCornerLineShape = rectWithLines(
  rectSize,
  (x, y) => formatSvgNumbers`M${x - 12},${y}L${x},${y - 12}`,
)

/**
 * Below the top edge, a bar of 12 holds a prompt: an angle between 4 and 9 from the top with its
 * tip at 6.5, and a short dash to the right of it.
 */
export const consoleWindowShape = rectWithLines(
  createShapeSizeCalculator(0, 12, 6, 72),
  (x, y) => formatSvgNumbers`M${-x},${-y + 12}H${x}M${-x + 7},${-y + 4}l3,2.5l-3,2.5M${-x + 13},${-y + 9}h4`,
)

const titleBar = rectWithLines(
  createShapeSizeCalculator(0, 12, 6, 72),
  (x, y) => formatSvgNumbers`M${-x},${-y + 12}H${x}`,
)

/**
 * Takes over the size and span of the title bar shape and adds dots to its drawing. The dots are
 * centered at 6, half the bar's height of 12.
 */
export const browserWindowShape: ShapeEntry = {
  ...titleBar,
  draw(w, h, attrs, lineAttrs) {
    const dots = [8, 15, 22].map(
      x =>
        `<circle ${formatSvgNumbers`cx="${-w / 2 + x}" cy="${-h / 2 + 6}"`} r="1.5" fill="none"${lineAttrs}/>`,
    )
    return titleBar.draw(w, h, attrs, lineAttrs) + dots.join('')
  },
}

/** Has borders only at the top and bottom. */
export const datastoreShape: ShapeEntry = {
  size: rectSize,
  span: rectSpan,
  // The rectangle keeps its fill but loses its stroke, and the two lines replace the borders. The
  // replacement needs exactly this text in attrs: with any other stroke, the side borders remain.
  draw: (w, h, attrs, lineAttrs) =>
    rectOutline(w, h, attrs.replace('stroke="var(--_b)"', 'stroke="none"')) +
    unfilledPathElement(
      formatSvgNumbers`M${-w / 2},${-h / 2}H${w / 2}M${-w / 2},${h / 2}H${w / 2}`,
      lineAttrs,
    ),
}

export const stackedRectsShape: ShapeEntry = {
  size: createShapeSizeCalculator(8, 8, 4),
  span: createSideLengthCalculator(32),
  // Draws from back to front, each card 4 farther left and down. For 100 by 60, the cards are 92
  // by 52 and start at (-42, -30), (-46, -26) and (-50, -22), so together they fill the box
  // exactly.
  draw: (w, h, attrs) =>
    [0, 1, 2]
      .map(i => rectElement(-w / 2 + (2 - i) * 4, -h / 2 + i * 4, w - 8, h - 8, withCornerRadius(attrs)))
      .join(''),
}

/** A group that is shown as a single node, drawn as two stacked cards. */
export const collapsedGroupShape: ShapeEntry = {
  size: createShapeSizeCalculator(8, 8, -2),
  span: createStraightSideLengthCalculator(12, 8),
  // The back card must come first. It reaches the bottom of the box, while the front card ends 4
  // above it, so a strip of 4 remains visible, indented by 6 on both sides.
  draw: (w, h, attrs) =>
    rectElement(-w / 2 + 6, -h / 2 + 8, w - 12, h - 8, withCornerRadius(attrs)) +
    rectElement(-w / 2, -h / 2, w, h - 4, withCornerRadius(attrs)),
}

/**
 * Where the top of the tab ends: after 40% of the width, but at most 48. A width of 100 gives -50
 * + 40 = -10, a width of 200 gives -100 + 48 = -52. The outline and the inset both use it, so
 * links meet the drawn edge.
 */
const tabEnd = (w: number) => -w / 2 + Math.min(0.4 * w, 48)

export const folderShape: ShapeEntry = {
  size: createShapeSizeCalculator(0, 8, 4, 64),
  span: createStraightSideLengthCalculator(0, 8),
  // Side 0 is the top. The inset is 0 on the tab, grows along the slope and stays 8 after it. With
  // a width of 100, an offset of -6 is 4 past the tab's end and gives 4.
  inset: (w, _h, side, offset) => (side === 0 ? Math.min(8, Math.max(0, offset - tabEnd(w))) : 0),
  draw(w, h, attrs) {
    const [x, y] = [w / 2, h / 2]
    const tab = tabEnd(w)
    return pathElement(formatSvgNumbers`M${-x},${-y}H${tab}L${tab + 8},${-y + 8}H${x}V${y}H${-x}Z`, attrs)
  },
}

/**
 * The size below repeats this radius as 26 and 13, the height of the head and half of it, so these
 * numbers have to change together.
 */
const HEAD_RADIUS = 13

export const personShape: ShapeEntry = {
  size: createShapeSizeCalculator(0, 26, 13, 56),
  // The 24 leaves out the rounded corners of the body, which have a radius of 12 each.
  span: (w, _h, vertical) => (vertical ? 16 : w - 24),
  /** Edges from above end at the round head of the figure, or next to it at the shoulders. */
  inset(_w, _h, side, offset) {
    if (side !== 0) return 0
    // The head is drawn 1 below the top of the box, hence the 1 that is added. At an offset of 0 a
    // link ends at 1, at an offset of 20 it passes the head and ends at the shoulders, at 26.
    return Math.abs(offset) < HEAD_RADIUS
      ? 1 + roundedSideInsetAt(HEAD_RADIUS, 2 * HEAD_RADIUS, offset)
      : 2 * HEAD_RADIUS
  },
  draw: (w, h, attrs) =>
    rectElement(-w / 2, -h / 2 + 2 * HEAD_RADIUS, w, h - 2 * HEAD_RADIUS, ` rx="12"${attrs}`) +
    `<circle cy="${formatNumber(-h / 2 + HEAD_RADIUS + 1)}" r="${HEAD_RADIUS}"${attrs}/>`,
}

export const borderlessTextShape: ShapeEntry = {
  size: (labelWidth, labelHeight) => ({ w: labelWidth + 8, h: labelHeight + 8, dy: 0 }),
  span: rectSpan,
  draw: invisibleRect,
  bare: true,
}

/** The bar at which paths split or join. */
export const forkBarShape: ShapeEntry = {
  size: fixedSize(72, 8),
  span: createSideLengthCalculator(8),
  // Ignores the attributes of the node: the bar has its own fill, and only the attributes for
  // lines apply.
  draw: (w, h, _attrs, lineAttrs) => rectOutline(w, h, ` fill="var(--_l)"${lineAttrs}`, ' rx="2"'),
  noLabel: true,
}

function textWithBraces(
  extraWidth: number,
  braces: (x: number, h: number, lineAttrs: string) => string,
): ShapeEntry {
  return {
    // The label stays centered even if there is a brace on one side only. With an extra width of
    // 48, a label of 100 ends at x = 50, the brace is placed at 62 and the box ends at 74.
    size: (labelWidth, labelHeight) => ({
      w: labelWidth + extraWidth,
      h: labelHeight + TOTAL_LABEL_PADDING_Y,
      dy: 0,
    }),
    span: rectSpan,
    draw: (w, h, _attrs, lineAttrs) => invisibleRect(w, h) + braces(w / 2 - 12, h, lineAttrs),
    bare: true,
  }
}

const leftBrace = (x: number, h: number, lineAttrs: string) => braceOutline(-x, h, -1, lineAttrs)
const rightBrace = (x: number, h: number, lineAttrs: string) => braceOutline(x, h, 1, lineAttrs)

export const leftBraceShape = textWithBraces(48, leftBrace)
export const rightBraceShape = textWithBraces(48, rightBrace)
/**
 * Both braces receive the same arguments, and leftBrace mirrors x itself.
 */
export const bothBracesShape = textWithBraces(60, (...at) => leftBrace(...at) + rightBrace(...at))

export const rightRoundedRectShape: ShapeEntry = {
  size(labelWidth, labelHeight) {
    const h = labelHeight + TOTAL_LABEL_PADDING_Y
    return { w: labelWidth + TOTAL_LABEL_PADDING_X + h / 4, h, dy: 0 }
  },
  // Only the right end is round, but w - h leaves out h / 2 at both ends, which keeps the span
  // symmetric around the middle of the side.
  span: (w, h, vertical) => (vertical ? 0.6 * h : w - h),
  inset: (_w, h, side, offset) => (side === RIGHT_SIDE_INDEX ? roundedSideInsetAt(h / 2, h, offset) : 0),
  draw(w, h, attrs) {
    const [x, y] = [w / 2, h / 2]
    return pathElement(formatSvgNumbers`M${-x},${-y}H${x - y}A${y},${y} 0 0 1 ${x - y},${y}H${-x}Z`, attrs)
  },
}

export const curvedTrapezoidShape: ShapeEntry = {
  size(labelWidth, labelHeight) {
    const h = labelHeight + TOTAL_LABEL_PADDING_Y
    return { w: labelWidth + TOTAL_LABEL_PADDING_X + 0.6 * h, h, dy: 0 }
  },
  span: (w, h, vertical) => (vertical ? 0.5 * h : w - 0.6 * h - 12),
  // The left side is a point at mid-height, so its inset grows evenly with the distance from the
  // middle: for a height of 40, it is 6 at an offset of 10 and 12 at the corners. This matches the
  // 0.3 * h in the drawing.
  inset(_w, h, side, offset) {
    if (!isLeftOrRightSide(side)) return 0
    return side === RIGHT_SIDE_INDEX ? roundedSideInsetAt(0.3 * h, h, offset) : 0.6 * Math.abs(offset)
  },
  draw(w, h, attrs) {
    const [x, y, end] = [w / 2, h / 2, 0.3 * h]
    const data = formatSvgNumbers`M${-x + end},${-y}H${x - end}A${end},${y} 0 0 1 ${x - end},${y}H${-x + end}L${-x},0Z`
    return pathElement(data, attrs)
  },
}

export const curvedSidesRectShape: ShapeEntry = {
  size(labelWidth, labelHeight) {
    const h = labelHeight + TOTAL_LABEL_PADDING_Y
    return { w: labelWidth + TOTAL_LABEL_PADDING_X + 0.4 * h, h, dy: 0 }
  },
  span: (w, h, vertical) => (vertical ? 0.6 * h : w - 0.4 * h - 12),
  // The left side bulges out and the right side bends in by the same depth. For a height of 40,
  // the left inset is 0 in the middle and 8 at the corners, and the right one is the reverse.
  inset(_w, h, side, offset) {
    if (!isLeftOrRightSide(side)) return 0
    const bow = roundedSideInsetAt(0.2 * h, h, offset)
    return side === RIGHT_SIDE_INDEX ? 0.2 * h - bow : bow
  },
  draw(w, h, attrs) {
    const [x, y, end] = [w / 2, h / 2, 0.2 * h]
    // The arc runs downwards with a sweep flag of 0, so it bends into the shape. The left arc runs
    // upwards with a flag of 1 and bulges out.
    const right = formatSvgNumbers`M${-x + end},${-y}H${x}A${end},${y} 0 0 0 ${x},${y}`
    return pathElement(right + formatSvgNumbers`H${-x + end}A${end},${y} 0 0 1 ${-x + end},${-y}Z`, attrs)
  },
}
