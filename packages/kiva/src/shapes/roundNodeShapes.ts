// Node shapes with curved outlines: circles, cylinders, waves and clouds.
import { parsePathData } from '../svg/polyline.ts'
import {
  BOTTOM_SIDE_INDEX,
  createPolygonSideInsetCalculator,
  createRoundShapeSizeCalculator,
  createShapeSizeCalculator,
  createStraightSideLengthCalculator,
  curvedShapeInset,
  cylinderInset,
  cylinderLidRadius,
  fixedSize,
  isLeftOrRightSide,
  roundedSideInsetAt,
  roundSpan,
  type ShapeEntry,
  TOTAL_LABEL_PADDING_X,
  TOTAL_LABEL_PADDING_Y,
  waveHeightAt,
} from './shapeGeometry.ts'
import {
  circleOutline,
  documentOutline,
  formatSvgNumbers,
  pathElement,
  unfilledPathElement,
} from './shapeSvgElements.ts'

/**
 * Builds the entries whose outlines bend, keeping the formulas for size, attachment span, inset
 * and SVG outline side by side. `size` turns a label into a box, and the other functions work from
 * the width and height passed to them, with (0, 0) at the center and y pointing down. Nothing is
 * stored between calls. Except for the cloud, `inset` computes the curve separately from `draw`,
 * so a literal rim or wave constant changed in one must change in the other.
 */
const ROUND = { span: roundSpan, inset: curvedShapeInset }

const circleSize =
  (extraSpace: number, minSize: number): ShapeEntry['size'] =>
  (labelWidth, labelHeight) => {
    // The label's diagonal is the smallest diameter that encloses its corners. A 30 by 40 label
    // has a diagonal of 50, so `circleShape` gets 66.
    const diameter = Math.max(Math.sqrt(labelWidth ** 2 + labelHeight ** 2) + extraSpace, minSize)
    return { w: diameter, h: diameter, dy: 0 }
  }

const plainCircle: ShapeEntry['draw'] = (w, _h, attrs) => circleOutline(w / 2, attrs)

export const circleShape: ShapeEntry = { ...ROUND, size: circleSize(16, 44), draw: plainCircle }
export const smallCircleShape: ShapeEntry = {
  ...ROUND,
  size: fixedSize(14, 14),
  draw: plainCircle,
  noLabel: true,
}

export const doubleCircleShape: ShapeEntry = {
  ...ROUND,
  size: circleSize(26, 54),
  // The inner circle is 10 narrower than the outer one. The size arguments 26 and 54 are also 10
  // above those of `circleShape`, so the inner circle leaves the label the same room.
  draw: (w, _h, attrs, lineAttrs) =>
    circleOutline(w / 2, attrs) + circleOutline(w / 2 - 5, ` fill="none"${lineAttrs}`),
}

export const filledCircleShape: ShapeEntry = {
  ...ROUND,
  size: fixedSize(14, 14),
  draw: (w, _h, _attrs, lineAttrs) => circleOutline(w / 2, ` fill="var(--_l)"${lineAttrs}`),
  noLabel: true,
}

export const framedCircleShape: ShapeEntry = {
  ...ROUND,
  size: fixedSize(18, 18),
  draw: (w, _h, attrs, lineAttrs) =>
    circleOutline(w / 2, attrs) + circleOutline(w / 2 - 4, ` fill="var(--_l)"${lineAttrs}`),
  noLabel: true,
}

export const crossedCircleShape: ShapeEntry = {
  ...ROUND,
  size: fixedSize(44, 44),
  draw(w, _h, attrs, lineAttrs) {
    // Half the diagonal of the square inscribed in the circle is its radius, so the strokes end
    // exactly on the outline: 22 gives about 15.56.
    const reach = (w / 2) * Math.SQRT1_2
    const cross = formatSvgNumbers`M${-reach},${-reach}L${reach},${reach}M${reach},${-reach}L${-reach},${reach}`
    return circleOutline(w / 2, attrs) + unfilledPathElement(cross, lineAttrs)
  },
  noLabel: true,
}

export const ellipseShape: ShapeEntry = {
  ...ROUND,
  size: (labelWidth, labelHeight) => ({
    w: 1.3 * labelWidth + TOTAL_LABEL_PADDING_X,
    h: 1.2 * labelHeight + TOTAL_LABEL_PADDING_Y,
    dy: 0,
  }),
  draw: (w, h, attrs) => `<ellipse ${formatSvgNumbers`rx="${w / 2}" ry="${h / 2}"`}${attrs}/>`,
}

// ---- Cylinders

/**
 * Creates a cylinder with a second line below its lid. `bandHeight` is the distance between the lid and this line, or 0
 * for a cylinder without the line.
 */
const cylinderWithBand = (bandHeight: number): ShapeEntry => ({
  size(labelWidth, labelHeight) {
    const w = Math.max(labelWidth + TOTAL_LABEL_PADDING_X, 56)
    const rim = cylinderLidRadius(w)
    // The label is centered between the lowest point of the lowest front arc and the ends of the
    // base curve. A 104 by 20 label gives w 140 and rim 10, so h is 64 and `dy` 5, or 72 and 9
    // with a band of 8.
    return { w, h: labelHeight + TOTAL_LABEL_PADDING_Y + 2 * rim + bandHeight, dy: rim / 2 + bandHeight / 2 }
  },
  // The 36 covers two rims of at most 12 and leaves 12 spare. With a height from `size`, the
  // result is at least the label's height, because a rim is at least 6.
  span: (w, h, vertical) => (vertical ? h - 36 - bandHeight : 0.6 * w),
  inset: cylinderInset,
  draw(w, h, attrs, lineAttrs) {
    const [x, rim] = [w / 2, cylinderLidRadius(w)]
    const [lid, base] = [-h / 2 + rim, h / 2 - rim]
    // Sweep flag 1 bends the first arc up and the second down, so the body touches the top and
    // bottom of the box in the middle, as `cylinderInset` assumes.
    const body = formatSvgNumbers`M${-x},${lid}A${x},${rim} 0 0 1 ${x},${lid}V${base}A${x},${rim} 0 0 1 ${-x},${base}Z`
    // Sweep flag 0 bends this arc down, which completes the lid's ellipse.
    const front = (y: number) => formatSvgNumbers`M${-x},${y}A${x},${rim} 0 0 0 ${x},${y}`
    return (
      pathElement(body, attrs) +
      unfilledPathElement(front(lid) + (bandHeight ? front(lid + bandHeight) : ''), lineAttrs)
    )
  },
})

export const cylinderShape = cylinderWithBand(0)
export const cylinderWithBandShape = cylinderWithBand(8)

/**
 * The depth of each round end: 11 for a height of 44, and 12 from a height of 48 on.
 */
const horizontalCylinderRim = (h: number) => Math.min(12, h / 4)

export const horizontalCylinderShape: ShapeEntry = {
  size(labelWidth, labelHeight) {
    const h = labelHeight + TOTAL_LABEL_PADDING_Y
    return { w: labelWidth + TOTAL_LABEL_PADDING_X + 2 * horizontalCylinderRim(h), h, dy: 0 }
  },
  span: (w, h, vertical) => (vertical ? 0.6 * h : w - 24 - 2 * horizontalCylinderRim(h)),
  inset: (_w, h, side, offset) =>
    isLeftOrRightSide(side) ? roundedSideInsetAt(horizontalCylinderRim(h), h, offset) : 0,
  draw(w, h, attrs, lineAttrs) {
    const [y, rim] = [h / 2, horizontalCylinderRim(h)]
    const [left, right] = [-w / 2 + rim, w / 2 - rim]
    const body = formatSvgNumbers`M${left},${-y}H${right}A${rim},${y} 0 0 1 ${right},${y}H${left}A${rim},${y} 0 0 1 ${left},${-y}Z`
    return (
      pathElement(body, attrs) +
      unfilledPathElement(formatSvgNumbers`M${right},${-y}A${rim},${y} 0 0 0 ${right},${y}`, lineAttrs)
    )
  },
}

export const bucketShape: ShapeEntry = {
  size: createShapeSizeCalculator(20, 10, 3),
  span: (w, h, vertical) => (vertical ? h - 34 : w - 24 - h / 3),
  inset(w, h, side, offset) {
    // Both sides lean inwards by h / 6 from top to bottom. At a height of 60 the inset is 0 at the
    // top, 5 in the middle and 10 at the bottom.
    if (isLeftOrRightSide(side)) return h / 12 + offset / 6
    return roundedSideInsetAt(5, side === BOTTOM_SIDE_INDEX ? w - h / 3 : w, offset)
  },
  draw(w, h, attrs, lineAttrs) {
    const [x, top, base] = [w / 2, -h / 2 + 5, h / 2 - 5]
    const foot = x - h / 6
    const body = formatSvgNumbers`M${-x},${top}A${x},5 0 0 1 ${x},${top}L${foot},${base}A${foot},5 0 0 1 ${-foot},${base}Z`
    return (
      pathElement(body, attrs) +
      unfilledPathElement(formatSvgNumbers`M${-x},${top}A${x},5 0 0 0 ${x},${top}`, lineAttrs)
    )
  },
}

// ---- Waves

export const wavyFlagShape: ShapeEntry = {
  size: createShapeSizeCalculator(0, 16),
  span: createStraightSideLengthCalculator(0, 16),
  // Both edges rise on the left and fall on the right, hence the opposite signs. At a width of 100
  // and offset -25, the inset is 3 at the top and 13 at the bottom.
  inset: (w, _h, side, offset) =>
    isLeftOrRightSide(side) ? 0 : 8 + (side === BOTTOM_SIDE_INDEX ? -1 : 1) * waveHeightAt(5, w, offset),
  draw(w, h, attrs) {
    const [x, y] = [w / 2, h / 2 - 8]
    // A quadratic curve reaches half the height of its control point, so 10 here matches the
    // amplitude 5 in `inset`. `t` mirrors the curve for the second half.
    const data = formatSvgNumbers`M${-x},${-y}q${w / 4},-10 ${x},0t${x},0V${y}q${-w / 4},10 ${-x},0t${-x},0Z`
    return pathElement(data, attrs)
  },
}

/** `span` and `inset` for pages with a wavy bottom edge. */
const WAVY_PAGE: Pick<ShapeEntry, 'span' | 'inset'> = {
  span: createStraightSideLengthCalculator(0, 10),
  // Must match `documentOutline`, whose control offset of 12 gives a swing of 6: the inset is 16
  // at the lowest dent on the right and 4 at the bulge on the left.
  inset: (w, _h, side, offset) => (side === BOTTOM_SIDE_INDEX ? 10 + waveHeightAt(6, w, offset) : 0),
}

export const documentShape: ShapeEntry = {
  ...WAVY_PAGE,
  size: createShapeSizeCalculator(0, 10, -5),
  draw: documentOutline,
}

export const stackedDocumentsShape: ShapeEntry = {
  span: createStraightSideLengthCalculator(8, 18),
  /** Follows the wavy bottom edge of the front page. That page is 4 pixels to the left of the center. */
  inset: (w, _h, side, offset) => (side === BOTTOM_SIDE_INDEX ? 10 + waveHeightAt(6, w - 8, offset + 4) : 0),
  size: createShapeSizeCalculator(8, 18, -1),
  draw(w, h, attrs) {
    const page = documentOutline(w - 8, h - 8, attrs)
    // Later elements cover earlier ones, so the page at -4,4 is in front. The shifts of 4 both
    // ways use up the 8 taken off each dimension.
    return ['4,-4', '0,0', '-4,4'].map(at => `<g transform="translate(${at})">${page}</g>`).join('')
  },
}

/**
 * `line` receives half the width and height, so (x, y) is the bottom right corner of the bounding
 * box, not of the page, whose right side ends 10 higher.
 */
const pageWithLine = (extraWidth: number, line: (x: number, y: number) => string): ShapeEntry => ({
  ...WAVY_PAGE,
  size: createShapeSizeCalculator(extraWidth, 10, -5),
  draw: (w, h, attrs, lineAttrs) =>
    documentOutline(w, h, attrs) + unfilledPathElement(line(w / 2, h / 2), lineAttrs),
})

export const documentWithCornerLineShape = pageWithLine(
  0,
  (x, y) => formatSvgNumbers`M${x - 12},${y - 14}L${x},${y - 26}`,
)
export const documentWithLeftLineShape = pageWithLine(
  8,
  (x, y) => formatSvgNumbers`M${-x + 8},${-y}V${y - 6}`,
)

/** How far the round sides of a tall cloud may extend beyond its bounding box, in pixels. */
const MAX_OVERHANG = 8

function cloudPath(w: number, h: number): string {
  // The left arc's endpoints are slightly more than 2 * r apart, so SVG enlarges its radius and it
  // bulges about 0.06 * h past -x. At a height of 200 that is 12, so x is pulled in by 4 to leave
  // 8.
  const [x, y, r] = [w / 2 - Math.max(0, 0.06 * h - MAX_OVERHANG), h / 2, 0.55 * (h / 2)]
  const left = formatSvgNumbers`M${-x + r},${y}A${r},${r} 0 0 1 ${-x + 0.6 * r},${-y * 0.1}`
  const top =
    formatSvgNumbers`A${x * 0.42},${y * 0.7} 0 0 1 ${-x * 0.1},${-y * 0.72}` +
    formatSvgNumbers`A${x * 0.4},${y * 0.62} 0 0 1 ${x * 0.62},${-y * 0.42}`
  return left + top + formatSvgNumbers`A${r * 1.05},${r * 1.05} 0 0 1 ${x - r},${y}Z`
}

export const cloudShape: ShapeEntry = {
  size: createRoundShapeSizeCalculator(32, 24, 0.8, 0.7),
  span: roundSpan,
  inset: createPolygonSideInsetCalculator((w, h) => parsePathData(cloudPath(w, h))),
  // `inset` parses the same path, so attached edges follow any change to `cloudPath`.
  draw: (w, h, attrs) => pathElement(cloudPath(w, h), attrs),
}
