// Collects the labels and notes of each set and union, and finds a position for them.
import type { TextMeasurer } from '../../contract/options.ts'
import { fontStyleBits, type SplitStyle, splitStyle } from '../../svg/shapeAndTextStyles.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import {
  distanceToCenter,
  findSmallestCircle,
  isTooCrowdedForLabel,
  type VennLabelSpot,
  vennLabelSpot,
} from './labelSpots.ts'
import type { VennCircle } from './layoutVennCircles.ts'
import { setKey, type VennModel } from './vennModel.ts'

interface LabelLine {
  /** Id of a note. Undefined for the label of the set itself. */
  id?: string
  text: string
  size: number
  bits: number
  block: LabelBlock
}

export interface LabeledVennRegion {
  sets: string[]
  inside: VennCircle[]
  /** Circles that the labels have to avoid. Circles that contain the complete region aren't included. */
  outside: VennCircle[]
  lines: LabelLine[]
  style: SplitStyle
  spot: VennLabelSpot
  /** Whether the labels lie across other circles, because there is too little free space for them. */
  hasLabelsAcrossCircles: boolean
}

/** Minimum distance from a label's position to the nearest circle, as a share of the radius. */
const MIN_LABEL_MARGIN = 0.2
/** How far a circle may extend beyond another one and still count as being inside it, as a share of the radius. */
const CONTAINMENT_TOLERANCE = 0.02

export function createVennRegions(
  model: VennModel,
  circles: readonly VennCircle[],
  resolveStyle: (key: string) => SplitStyle,
  fontSize: number,
  measurer: TextMeasurer,
): LabeledVennRegion[] {
  const neighborsOf = createNeighborFinder(circles)
  const byId = new Map(circles.map(circle => [circle.id, circle]))
  const labeledSubsets = new Map<string, { sets: string[]; label: string | undefined }>()
  for (const { sets, label } of model.subsets) labeledSubsets.set(setKey(sets), { sets, label })

  const layoutLine = (text: string, size: number, bits: number): LabelLine => ({
    text,
    size,
    bits,
    block: layoutLabel(text, false, measurer, size, 4000, bits),
  })
  const regions = new Map<string, LabeledVennRegion>()
  for (const [key, { sets: listedSets, label }] of labeledSubsets) {
    const sets = [...new Set(listedSets)]
    const inside = sets.map(id => byId.get(id)!)
    const style = resolveStyle(key)
    const isSet = listedSets.length === 1
    const text = label ?? (isSet ? sets[0] : undefined)
    const bits = fontStyleBits(style)
    const lines = text ? [layoutLine(text, isSet ? fontSize : Math.round(0.875 * fontSize), bits)] : []
    regions.set(key, { sets, inside, lines, style, ...findSpot(inside, neighborsOf) })
  }
  for (const { sets, id, label } of model.textNodes) {
    const line = layoutLine(label ?? id, Math.round(0.8125 * fontSize), 0)
    regions.get(setKey(sets))?.lines.push({ ...line, id })
  }
  return [...regions.values()]
}

/**
 * Returns a function that finds all circles that overlap a given circle, including that circle. Circles are sorted by
 * x, because comparing all of them would be slow with thousands of sets.
 */
function createNeighborFinder(circles: readonly VennCircle[]): (circle: VennCircle) => VennCircle[] {
  const sorted = circles.slice().sort((a, b) => a.x - b.x)
  const largest = circles.reduce((max, { r }) => Math.max(max, r), 0)
  return ({ x, y, r }) => {
    let [from, to] = [0, sorted.length]
    while (from < to) {
      const middle = (from + to) >> 1
      if (sorted[middle]!.x < x - r - largest) from = middle + 1
      else to = middle
    }
    const neighbors: VennCircle[] = []
    for (let at = from; at < sorted.length && sorted[at]!.x <= x + r + largest; at++)
      if (distanceToCenter(sorted[at]!, x, y) < sorted[at]!.r + r) neighbors.push(sorted[at]!)
    return neighbors
  }
}

function findSpot(
  inside: readonly VennCircle[],
  neighborsOf: (circle: VennCircle) => readonly VennCircle[],
): Pick<LabeledVennRegion, 'outside' | 'spot' | 'hasLabelsAcrossCircles'> {
  const smallest = findSmallestCircle(inside)
  const insideCircles = new Set(inside)
  const containsSmallest = ({ x, y, r }: VennCircle) =>
    distanceToCenter(smallest, x, y) + smallest.r <= r * (1 + CONTAINMENT_TOLERANCE)
  const outside = neighborsOf(smallest).filter(
    circle => !insideCircles.has(circle) && !containsSmallest(circle),
  )
  const minMargin = MIN_LABEL_MARGIN * smallest.r
  if (outside.length === 0 || !isTooCrowdedForLabel(inside, outside, minMargin)) {
    const spot = vennLabelSpot(inside, outside)
    if (outside.length === 0 || spot.margin >= minMargin)
      return { outside, spot, hasLabelsAcrossCircles: false }
  }
  return { outside: [], spot: vennLabelSpot(inside, []), hasLabelsAcrossCircles: true }
}

/**
 * Returns a function that finds the style of a set, union or note. If the text contains several style statements for
 * the same target, they are merged.
 */
export function createVennStyleResolver({ styles }: VennModel): (key: string) => SplitStyle {
  const merged = new Map<string, Map<string, string>>()
  for (const { targets, styles: declarations } of styles) {
    const key = setKey(targets)
    const all = merged.get(key) ?? new Map<string, string>()
    for (const [property, value] of declarations) all.set(property, value)
    merged.set(key, all)
  }
  // The parser separates a number from its unit, as in "2 px". Browsers wouldn't accept that as a length.
  const withUnits = (value: string) => value.replace(/^([\d.]+) (?=(?:px|em|rem|pt)$)/, '$1')
  return key =>
    splitStyle([...(merged.get(key) ?? [])].map(([property, value]) => `${property}:${withUnits(value)}`))
}
