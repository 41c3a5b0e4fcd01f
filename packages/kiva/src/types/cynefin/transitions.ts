// Draws the transitions between domains as arrows, which are bent around the ellipse in the middle and around each
// other.
import type { IconResolver } from '../../contract/options.ts'
import type { Rect } from '../../layout/routes.ts'
import { rectAroundCenter } from '../../scene/diagramBackgrounds.ts'
import { LabelObstacles } from '../../scene/labelObstacles.ts'
import { type PlacedLabel, placeLabels } from '../../scene/placeLabels.ts'
import { formatSvgNumbers, rectElement } from '../../shapes/shapeSvgElements.ts'
import type { DrawingSettings } from '../../svg/drawingSettings.ts'
import { markerLength, writeMarker } from '../../svg/edgeMarkersAndLabels.ts'
import { polylineCrossesBox } from '../../svg/polyline.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import {
  type CynefinDomainLayout,
  descriptionFontSize,
  domainContentRects,
  MAX_DOMAIN_ITEM_WIDTH,
} from './cynefinDomains.ts'
import type { CynefinLayout } from './layoutCynefin.ts'
import type { CynefinTransition } from './parseCynefin.ts'

const SEARCH_SAMPLES = 48
const BISECTIONS = 16
/** Additional bend of each further arrow between the same two domains. */
const EXTRA_BEND = 56
const LABEL_GAP = 6
/**
 * Distance between an arrow and the domains that it connects. Short arrows use the smaller distance, so that their line
 * is visible.
 */
const DOMAIN_GAP = 8
const MIN_DOMAIN_GAP = 1
const SHORT_ARROW_LENGTH = 22
/**
 * Distance between an arrow and the ellipse that it runs around. The smaller distance is used if the arrow would
 * otherwise cross a text.
 */
const ELLIPSE_GAP = 16
const MIN_ELLIPSE_GAP = 4
/** Size of the area around each end of an arrow that labels and other arrows avoid. */
const ARROW_END_SIZE = 10

interface Point {
  x: number
  y: number
}

interface DrawnTransition {
  id: string
  curve: Curve
}

interface PlacedTransitions {
  drawnTransitions: DrawnTransition[]
  labels: TransitionLabel[]
  /** Number of labels that overlap something, because no free position was found. */
  overlappingLabelCount: number
}

export function placeTransitions(
  transitions: readonly CynefinTransition[],
  framework: CynefinLayout,
  settings: DrawingSettings,
): PlacedTransitions {
  const blocks = new Map(framework.blocks.map(block => [block.name, block]))
  const areas = new Map(framework.blocks.map(block => [block, domainContentRects(block)]))
  const counts = new Map<string, number>()
  const curves = new Map<CynefinTransition, Curve>()
  const addCurves = (transitions: readonly CynefinTransition[], occupiedEnds: readonly Rect[]) => {
    for (const transition of transitions) {
      const { from, to } = transition
      const pair = [from, to].sort().join(' ')
      const earlierArrows = counts.get(pair) ?? 0
      counts.set(pair, earlierArrows + 1)
      const [fromBlock, toBlock] = [blocks.get(from)!, blocks.get(to)!]
      const curve = findCurve(fromBlock, toBlock, earlierArrows, framework, areas, occupiedEnds)
      if (curve) curves.set(transition, curve)
    }
  }
  // The arrows to and from the middle are short, and the others run around the middle. So the others have to avoid the
  // ends of the short ones.
  const isShort = ({ from, to }: CynefinTransition) => from === 'confusion' || to === 'confusion'
  addCurves(transitions.filter(isShort), [])
  addCurves(
    transitions.filter(transition => !isShort(transition)),
    [...curves.values()].flatMap(arrowEndRects),
  )
  const drawnTransitions = transitions.flatMap(transition => {
    const { from, to, label } = transition
    const curve = curves.get(transition)
    return curve ? [{ id: `${from}-${to}`, label, curve }] : []
  })
  // Labels must not cover the ends of arrows or each other.
  const ends = drawnTransitions.flatMap(({ curve }) => arrowEndRects(curve))
  const lines = drawnTransitions.map(({ curve }) => samplePoints(curve))
  const labels = drawnTransitions.flatMap(({ id, label, curve }, index) =>
    label ? [{ id, ...createTransitionLabel(label, curve, lines[index]!, framework, settings) }] : [],
  )
  const overlappingLabels = placeLabels(
    labels,
    new LabelObstacles([...[...areas.values()].flat(), ...ends], lines),
  )
  return { drawnTransitions, labels, overlappingLabelCount: overlappingLabels.length }
}

const arrowEndRects = ({ start, end }: Curve): Rect[] =>
  [start, end].map(({ x, y }) => rectAroundCenter({ x, y, w: ARROW_END_SIZE, h: ARROW_END_SIZE }))

/** Draws the labels on top of all arrows. */
export function writeTransitions(
  { drawnTransitions, labels }: PlacedTransitions,
  { fontSize }: DrawingSettings,
  icons?: IconResolver,
): string {
  if (drawnTransitions.length === 0) return ''
  const arrows = drawnTransitions.map(
    ({ id, curve }) => `<g class="kiva-edge" data-id="${id}">${writeArrow(curve)}</g>`,
  )
  const texts = labels.map(({ id, text, x, y, w, h }) => {
    // The label needs a background, because the boundary between the two domains may run behind it.
    const backgroundRect = rectElement(x - w / 2, y - h / 2, w, h, ' rx="3" fill="var(--_bg)"')
    const labelSvg = writeLabelText(text, x, y, ` font-size="${descriptionFontSize(fontSize)}"`, icons)
    return `<g class="kiva-edge-label" data-id="${id}">${backgroundRect}${labelSvg}</g>`
  })
  return `<g class="kiva-edges">${arrows.join('')}</g>${texts.join('')}`
}

function samplePoints({ pointAt }: Curve): number[] {
  const samples: number[] = []
  for (const part of SAMPLE_FRACTIONS) {
    const { x, y } = pointAt(part)
    samples.push(x, y)
  }
  return samples
}

interface Curve {
  start: Point
  control: Point
  end: Point
  /** Returns the point at a fraction of the arrow, from 0 to 1. */
  pointAt: (part: number) => Point
  /** Unit vector across the arrow, towards the side to which the arrow bends. */
  normal: Point
}

/**
 * Tries both sides of the ellipse, and returns the first curve that crosses no text of another domain and none of the
 * `occupiedEnds` of other arrows. Crossing a text is worse. If all curves do, returns the preferred curve.
 */
function findCurve(
  from: CynefinDomainLayout,
  to: CynefinDomainLayout,
  earlierArrows: number,
  framework: CynefinLayout,
  areas: ReadonlyMap<CynefinDomainLayout, readonly Rect[]>,
  occupiedEnds: readonly Rect[],
): Curve | undefined {
  const otherTexts = [...areas].flatMap(([block, texts]) => (block === from || block === to ? [] : texts))
  let preferred: Curve | undefined
  let withoutTexts: Curve | undefined
  for (const ellipseGap of [ELLIPSE_GAP, MIN_ELLIPSE_GAP])
    for (const turn of [1, -1]) {
      const curve = curveBetween(from, to, earlierArrows, framework, turn, ellipseGap)
      preferred ??= curve
      if (!preferred) return undefined
      if (!curve) continue
      const line = samplePoints(curve)
      const isCrossed = ([left, top, right, bottom]: Rect) =>
        polylineCrossesBox(line, left, top, right, bottom)
      if (otherTexts.some(isCrossed)) continue
      if (!occupiedEnds.some(isCrossed)) return curve
      withoutTexts ??= curve
    }
  return withoutTexts ?? preferred
}

/**
 * `turn` is 1 for the side to which the arrow bends by default, and -1 for the other side. `ellipseGap` is the
 * distance from the ellipse.
 */
function curveBetween(
  from: CynefinDomainLayout,
  to: CynefinDomainLayout,
  earlierArrows: number,
  framework: CynefinLayout,
  turn: number,
  ellipseGap: number,
): Curve | undefined {
  const { cx, cy, rx, ry, confusion } = framework
  const [a, b] = [
    { x: from.cx, y: from.cy },
    { x: to.cx, y: to.cy },
  ]
  const [dx, dy] = [b.x - a.x, b.y - a.y]
  const distance = Math.hypot(dx, dy) || 1
  const [midX, midY] = [(a.x + b.x) / 2, (a.y + b.y) / 2]
  const side = turn * (-dy * (midX - cx) + dx * (midY - cy) >= 0 ? 1 : -1)
  const normal = { x: (-dy / distance) * side, y: (dx / distance) * side }
  const isDiagonal = from !== confusion && to !== confusion && Math.abs(dx) > 1 && Math.abs(dy) > 1
  const aroundEllipse = 2 * (Math.hypot(rx * normal.x, ry * normal.y) + ellipseGap)
  const bend = (isDiagonal ? aroundEllipse : 0.15 * distance) + EXTRA_BEND * earlierArrows
  const control = { x: midX + normal.x * bend, y: midY + normal.y * bend }

  const blendPoints = (ofA: number, ofControl: number, ofB: number): Point => ({
    x: ofA * a.x + ofControl * control.x + ofB * b.x,
    y: ofA * a.y + ofControl * control.y + ofB * b.y,
  })
  const pointAt = (t: number) => blendPoints((1 - t) ** 2, 2 * (1 - t) * t, t * t)
  let domainGap = DOMAIN_GAP
  const isInside = (block: CynefinDomainLayout, t: number) => {
    // Don't create point objects here, because this function is called about a hundred times for each arrow.
    const ofA = (1 - t) ** 2
    const ofControl = 2 * (1 - t) * t
    const ofB = t * t
    const x = ofA * a.x + ofControl * control.x + ofB * b.x
    const y = ofA * a.y + ofControl * control.y + ofB * b.y
    if (block === confusion)
      return ((x - cx) / (rx + domainGap / 2)) ** 2 + ((y - cy) / (ry + domainGap / 2)) ** 2 <= 1
    return (
      Math.abs(x - block.cx) <= block.w / 2 + domainGap && Math.abs(y - block.cy) <= block.h / 2 + domainGap
    )
  }
  /** Returns the fraction of the curve at which it enters or leaves a domain, just before `sample`. */
  const findBorder = (block: CynefinDomainLayout, sample: number, startsInside: boolean) => {
    let low = (sample - 1) / SEARCH_SAMPLES
    let high = sample / SEARCH_SAMPLES
    for (let step = 0; step < BISECTIONS; step++) {
      const middle = (low + high) / 2
      if (isInside(block, middle) === startsInside) low = middle
      else high = middle
    }
    return (low + high) / 2
  }
  const findEnds = () => {
    let sample = 1
    while (sample <= SEARCH_SAMPLES && isInside(from, sample / SEARCH_SAMPLES)) sample++
    if (sample > SEARCH_SAMPLES) return undefined
    const start = findBorder(from, sample, true)
    while (sample < SEARCH_SAMPLES && !isInside(to, sample / SEARCH_SAMPLES)) sample++
    return [start, findBorder(to, sample, false)] as const
  }
  const lengthOf = ([start, end]: readonly [number, number]) => {
    const [first, last] = [pointAt(start), pointAt(end)]
    return Math.hypot(last.x - first.x, last.y - first.y)
  }
  let ends = findEnds()
  if (!ends || lengthOf(ends) < SHORT_ARROW_LENGTH) {
    domainGap = MIN_DOMAIN_GAP
    ends = findEnds()
  }
  if (!ends) return undefined
  const [t0, t1] = ends
  return {
    start: pointAt(t0),
    control: blendPoints((1 - t0) * (1 - t1), (1 - t0) * t1 + t0 * (1 - t1), t0 * t1),
    end: pointAt(t1),
    pointAt: part => pointAt(t0 + (t1 - t0) * part),
    normal,
  }
}

function writeArrow({ start, control, end }: Curve): string {
  const [dx, dy] = [end.x - control.x, end.y - control.y]
  const length = Math.hypot(dx, dy) || 1
  const [ux, uy] = [dx / length, dy / length]
  const back = markerLength('arrow_point')
  const data = formatSvgNumbers`M${start.x},${start.y}Q${control.x},${control.y} ${end.x - back * ux},${end.y - back * uy}`
  const marker = writeMarker('arrow_point', end.x, end.y, ux, uy, 'var(--_l)')
  return `<path d="${data}" fill="none" stroke="var(--_l)"/>${marker}`
}

/** Positions for labels, as fractions of the arrow: first the middle, then closer to the ends. */
const LABEL_FRACTIONS = [0.5, 0.35, 0.65, 0.2, 0.8]
const SAMPLE_FRACTIONS = [0, 0.125, 0.25, 0.375, 0.5, 0.625, 0.75, 0.875, 1]
/** If a component of the direction is smaller than this, the arrow counts as horizontal or vertical. */
const AXIS_TOLERANCE = 0.1
/** A larger distance between a label and its arrow, which is tried last. The label is still next to its arrow. */
const LARGE_LABEL_GAP = 14
/**
 * Distances between a label and its arrow, in the order in which they are tried. Positive distances are on the side to
 * which the arrow bends.
 */
const LABEL_DISTANCES = [LABEL_GAP, 0, -LABEL_GAP, LARGE_LABEL_GAP, -LARGE_LABEL_GAP]

interface TransitionLabel extends PlacedLabel {
  id: string
  text: LabelBlock
}

/**
 * Lists possible positions for a label, starting on the outer side of its arrow. The label never extends beyond the
 * left or right edge of the framework.
 */
function createTransitionLabel(
  labelText: string,
  { pointAt, normal }: Curve,
  line: readonly number[],
  { left, right }: CynefinLayout,
  { measurer, fontSize }: DrawingSettings,
): Omit<TransitionLabel, 'id'> {
  const size = descriptionFontSize(fontSize)
  const positions = LABEL_FRACTIONS.map(part => pointAt(part))
  /**
   * Returns how far the center of a label has to be from the arrow on one axis. The gap between them is the same for
   * labels of all sizes.
   */
  const labelOffset = (distance: number, along: number, size: number) =>
    along * distance + (Math.abs(along) > AXIS_TOLERANCE ? Math.sign(along * distance) * size : 0) / 2
  const layoutInWidth = (width: number) => {
    const text = layoutLabel(labelText, false, measurer, size, width)
    const [w, h] = [text.width + 8, text.height]
    const [minX, maxX] = [left + w / 2, Math.max(right - w / 2, left + w / 2)]
    const spots = LABEL_DISTANCES.flatMap(distance => {
      const [dx, dy] = [labelOffset(distance, normal.x, text.width), labelOffset(distance, normal.y, h)]
      return positions.map(({ x, y }) => ({ x: Math.min(Math.max(x + dx, minX), maxX), y: y + dy }))
    })
    return { text, w, h, spots, ...spots[0]! }
  }
  return {
    ...layoutInWidth(MAX_DOMAIN_ITEM_WIDTH),
    line,
    narrow() {
      Object.assign(this, layoutInWidth(MAX_DOMAIN_ITEM_WIDTH / 2))
    },
  }
}
