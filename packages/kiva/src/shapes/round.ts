// Circles, cylinders, waves and clouds.
import { parsePathData } from '../svg/polyline.ts'
import {
  BOTTOM,
  curvedShapeInset,
  cylinderInset,
  fixedSize,
  insetOfOutline,
  isLeftOrRight,
  ROOM_X,
  ROOM_Y,
  rimOf,
  roomy,
  roomyInside,
  roundInset,
  roundSpan,
  type ShapeEntry,
  spanWithin,
  waveRise,
} from './entry.ts'
import { circle, documentOutline, linePath, outlinePath, path } from './outlines.ts'

/**
 * Measures and draws outlines made of arcs and waves. An entry's `size` turns the label into a
 * box, and its `inset` has to follow the curve that its `draw` puts out, or edges would end off
 * the line. Circles and the ellipse take `span` and `inset` from this object by spreading it;
 * cylinders, pages and the cloud bring their own `inset`. Inner strokes come after the filled
 * outline, so the fill doesn't cover them.
 */
const ROUND = { span: roundSpan, inset: curvedShapeInset }

const circleSize =
  (room: number, least: number): ShapeEntry['size'] =>
  (labelWidth, labelHeight) => {
    // The circle goes around the label's diagonal: 40 by 30 with a room of 16 gives 50 + 16 = 66.
    // An empty label falls back to `least`.
    const across = Math.max(Math.sqrt(labelWidth ** 2 + labelHeight ** 2) + room, least)
    return { w: across, h: across, dy: 0 }
  }

const plainCircle: ShapeEntry['draw'] = (w, _h, attrs) => circle(w / 2, attrs)

export const circleShape: ShapeEntry = { ...ROUND, size: circleSize(16, 44), draw: plainCircle }
export const smallCircle: ShapeEntry = { ...ROUND, size: fixedSize(14, 14), draw: plainCircle, noLabel: true }

export const doubleCircle: ShapeEntry = {
  ...ROUND,
  size: circleSize(26, 54),
  // The inner ring's radius is 5 smaller. The 10 more of `room` and `least` than in `circleShape`
  // make up for it.
  draw: (w, _h, attrs, lineAttrs) => circle(w / 2, attrs) + circle(w / 2 - 5, ` fill="none"${lineAttrs}`),
}

export const filledCircle: ShapeEntry = {
  ...ROUND,
  size: fixedSize(14, 14),
  draw: (w, _h, _attrs, lineAttrs) => circle(w / 2, ` fill="var(--_l)"${lineAttrs}`),
  noLabel: true,
}

export const framedCircle: ShapeEntry = {
  ...ROUND,
  size: fixedSize(18, 18),
  draw: (w, _h, attrs, lineAttrs) =>
    circle(w / 2, attrs) + circle(w / 2 - 4, ` fill="var(--_l)"${lineAttrs}`),
  noLabel: true,
}

export const crossedCircle: ShapeEntry = {
  ...ROUND,
  size: fixedSize(44, 44),
  draw(w, _h, attrs, lineAttrs) {
    const reach = (w / 2) * Math.SQRT1_2
    const cross = path`M${-reach},${-reach}L${reach},${reach}M${reach},${-reach}L${-reach},${reach}`
    return circle(w / 2, attrs) + linePath(cross, lineAttrs)
  },
  noLabel: true,
}

export const ellipse: ShapeEntry = {
  ...ROUND,
  size: (labelWidth, labelHeight) => ({ w: 1.3 * labelWidth + ROOM_X, h: 1.2 * labelHeight + ROOM_Y, dy: 0 }),
  draw: (w, h, attrs) => `<ellipse ${path`rx="${w / 2}" ry="${h / 2}"`}${attrs}/>`,
}

// ---- Cylinders

/** With a band of this height below the lid. */
const cylinderWith = (band: number): ShapeEntry => ({
  size(labelWidth, labelHeight) {
    const w = Math.max(labelWidth + ROOM_X, 56)
    const rim = rimOf(w)
    // With a label of 104 by 16, w is 140 and the rim 10, so without a band h = 16 + 24 + 20 = 60
    // and the label moves down 5, away from the lid.
    return { w, h: labelHeight + ROOM_Y + 2 * rim + band, dy: rim / 2 + band / 2 }
  },
  // The straight wall is h - 2 * rim long. At the greatest rim of 12 this span leaves 6 free at
  // either end, and a band's height goes off as well.
  span: (w, h, vertical) => (vertical ? h - 36 - band : 0.6 * w),
  inset: cylinderInset,
  draw(w, h, attrs, lineAttrs) {
    const [x, rim] = [w / 2, rimOf(w)]
    const [lid, base] = [-h / 2 + rim, h / 2 - rim]
    const body = path`M${-x},${lid}A${x},${rim} 0 0 1 ${x},${lid}V${base}A${x},${rim} 0 0 1 ${-x},${base}Z`
    const front = (y: number) => path`M${-x},${y}A${x},${rim} 0 0 0 ${x},${y}`
    // `body` has only the far edge of the lid; the near edge is a stroke of its own. A band of 0
    // would draw that stroke twice, so it is left out.
    return outlinePath(body, attrs) + linePath(front(lid) + (band ? front(lid + band) : ''), lineAttrs)
  },
})

export const cylinder = cylinderWith(0)
export const linedCylinder = cylinderWith(8)

const sideRim = (h: number) => Math.min(12, h / 4)

export const lyingCylinder: ShapeEntry = {
  size(labelWidth, labelHeight) {
    const h = labelHeight + ROOM_Y
    // The near curve of the right lid reaches 2 * rim into the box, while the label ends 18 + rim
    // from the edge. As the rim is at most 12, at least 6 stays between them.
    return { w: labelWidth + ROOM_X + 2 * sideRim(h), h, dy: 0 }
  },
  span: (w, h, vertical) => (vertical ? 0.6 * h : w - 24 - 2 * sideRim(h)),
  inset: (_w, h, side, offset) => (isLeftOrRight(side) ? roundInset(sideRim(h), h, offset) : 0),
  draw(w, h, attrs, lineAttrs) {
    const [y, rim] = [h / 2, sideRim(h)]
    const [left, right] = [-w / 2 + rim, w / 2 - rim]
    const body = path`M${left},${-y}H${right}A${rim},${y} 0 0 1 ${right},${y}H${left}A${rim},${y} 0 0 1 ${left},${-y}Z`
    return (
      outlinePath(body, attrs) + linePath(path`M${right},${-y}A${rim},${y} 0 0 0 ${right},${y}`, lineAttrs)
    )
  },
}

export const bucket: ShapeEntry = {
  size: roomy(20, 10, 3),
  span: (w, h, vertical) => (vertical ? h - 34 : w - 24 - h / 3),
  inset(w, h, side, offset) {
    // Each side leans in by h / 6 on its way down. For h = 60 that is 0 at the top, 5 at the
    // middle and 10 at the bottom.
    if (isLeftOrRight(side)) return h / 12 + offset / 6
    return roundInset(5, side === BOTTOM ? w - h / 3 : w, offset)
  },
  draw(w, h, attrs, lineAttrs) {
    const [x, top, base] = [w / 2, -h / 2 + 5, h / 2 - 5]
    const foot = x - h / 6
    const body = path`M${-x},${top}A${x},5 0 0 1 ${x},${top}L${foot},${base}A${foot},5 0 0 1 ${-foot},${base}Z`
    return outlinePath(body, attrs) + linePath(path`M${-x},${top}A${x},5 0 0 0 ${x},${top}`, lineAttrs)
  },
}

// ---- Waves

export const flag: ShapeEntry = {
  size: roomy(0, 16),
  span: spanWithin(0, 16),
  // The 5 is half of the 10 in `draw`, because a quadratic curve rises half as far as its control
  // point. Both waves run in parallel: for w = 100 and an offset of -25 the inset is 3 at the top
  // and 13 at the bottom.
  inset: (w, _h, side, offset) =>
    isLeftOrRight(side) ? 0 : 8 + (side === BOTTOM ? -1 : 1) * waveRise(5, w, offset),
  draw(w, h, attrs) {
    const [x, y] = [w / 2, h / 2 - 8]
    const data = path`M${-x},${-y}q${w / 4},-10 ${x},0t${x},0V${y}q${-w / 4},10 ${-x},0t${-x},0Z`
    return outlinePath(data, attrs)
  },
}

/** The label stands above the wave. */
const PAGE: Pick<ShapeEntry, 'span' | 'inset'> = {
  span: spanWithin(0, 10),
  inset: (w, _h, side, offset) => (side === BOTTOM ? 10 + waveRise(6, w, offset) : 0),
}

export const document: ShapeEntry = { ...PAGE, size: roomy(0, 10, -5), draw: documentOutline }

export const documents: ShapeEntry = {
  span: spanWithin(8, 18),
  /** The page in front stands to the left. */
  inset: (w, _h, side, offset) => (side === BOTTOM ? 10 + waveRise(6, w - 8, offset + 4) : 0),
  size: roomy(8, 18, -1),
  // The last copy lies in front, with its middle 4 below the box's. Less 5 for the wave, this
  // gives the label's `dy` of -1.
  draw(w, h, attrs) {
    const page = documentOutline(w - 8, h - 8, attrs)
    return ['4,-4', '0,0', '-4,4'].map(at => `<g transform="translate(${at})">${page}</g>`).join('')
  },
}

const markedPage = (moreWidth: number, mark: (x: number, y: number) => string): ShapeEntry => ({
  ...PAGE,
  size: roomy(moreWidth, 10, -5),
  draw: (w, h, attrs, lineAttrs) => documentOutline(w, h, attrs) + linePath(mark(w / 2, h / 2), lineAttrs),
})

export const taggedDocument = markedPage(0, (x, y) => path`M${x - 12},${y - 14}L${x},${y - 26}`)
export const linedDocument = markedPage(8, (x, y) => path`M${-x + 8},${-y}V${y - 6}`)

/** The lobes of a high cloud reach so far beyond its box, and no farther. */
const MOST_OUTSIDE = 8

function cloudPath(w: number, h: number): string {
  // Up to a height of about 133 nothing is taken off. At h = 200 it is 12 - 8 = 4 on either side.
  const [x, y, r] = [w / 2 - Math.max(0, 0.06 * h - MOST_OUTSIDE), h / 2, 0.55 * (h / 2)]
  const left = path`M${-x + r},${y}A${r},${r} 0 0 1 ${-x + 0.6 * r},${-y * 0.1}`
  const top =
    path`A${x * 0.42},${y * 0.7} 0 0 1 ${-x * 0.1},${-y * 0.72}` +
    path`A${x * 0.4},${y * 0.62} 0 0 1 ${x * 0.62},${-y * 0.42}`
  return left + top + path`A${r * 1.05},${r * 1.05} 0 0 1 ${x - r},${y}Z`
}

export const cloud: ShapeEntry = {
  size: roomyInside(32, 24, 0.8, 0.7),
  span: roundSpan,
  inset: insetOfOutline((w, h) => parsePathData(cloudPath(w, h))),
  // `inset` parses the same path that is drawn here, so a change in `cloudPath` reaches both.
  // Where a lobe passes the box, the inset is negative.
  draw: (w, h, attrs) => outlinePath(cloudPath(w, h), attrs),
}
