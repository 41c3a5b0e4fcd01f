// Names of components and anchors, off each other and off what stands on the map already.
import { clampToRange } from '../../reading/config.ts'
import { boxEdges } from '../../scene/grounds.ts'
import { haloAttrs } from '../../svg/regions.ts'
import type { LabelBlock } from '../../text/label.ts'
import { type MapCanvas, NAME_GAP } from './mapCanvas.ts'
import type { Point, WardleyNode } from './model.ts'
import { inertiaLeft, markRadius, PIPELINE_HEIGHT, type PlacedNode } from './placeNodes.ts'

/** Of names that find no place in one line, in letters. */
const WRAPPED_WIDTH = 8

const offsetOf = (value: number | undefined) =>
  value === undefined ? undefined : clampToRange(value, -5000, 5000)

/** Anchors, marks and what the user placed stand where they are. Other names look for a place that is left. */
export function takeFixedPlaces(nodes: Iterable<PlacedNode>, canvas: MapCanvas): void {
  for (const placed of nodes) {
    const { node, name, isAnchor, x, y } = placed
    const mark = 2 * markRadius(placed)
    if (!isAnchor) canvas.places.take(x, y, mark, mark)
    if (node.inertia) canvas.places.take(inertiaLeft(placed) + 2, y, 4, 12)
    const wanted = wantedPlace(placed)
    const anchored = anchorPlace(placed)
    if (isAnchor) canvas.places.take(anchored.x, anchored.y, name.width, name.height)
    else if (wanted) canvas.takeFromLeft(name, wanted.x, wanted.y)
  }
}

const anchorPlace = ({ node, x, y }: PlacedNode): Point => ({
  x: x + (offsetOf(node.labelOffsetX) ?? 0),
  y: y + (offsetOf(node.labelOffsetY) ?? -3),
})

const gapOf = ({ sourceStrategy }: WardleyNode) => (sourceStrategy ? 18 : 8)

/** Where the user wants the name of a component: its left end on the baseline. */
function wantedPlace({ node, x, y }: PlacedNode): Point | undefined {
  const [dx, dy] = [offsetOf(node.labelOffsetX), offsetOf(node.labelOffsetY)]
  if (dx === undefined && dy === undefined) return undefined
  return { x: x + (dx ?? gapOf(node)), y: y + (dy ?? -gapOf(node)) }
}

interface NamePlace {
  label: LabelBlock
  left: number
  baseline: number
  isCrossed: boolean
}

/** Where the user wants it, else in a corner that no link and no name takes, or right beside its component. */
export function writeNodeName(placed: PlacedNode, canvas: MapCanvas): string {
  const { node, name, isAnchor, x } = placed
  const { labelSize } = canvas
  const attrs = ` class="kiva-label" font-size="${labelSize}"`
  if (isAnchor) {
    const place = anchorPlace(placed)
    const bold = ' font-weight="var(--_hw)"'
    const halo = canvas.isCrossed(boxEdges({ ...place, w: name.width, h: labelSize }))
      ? canvas.write(name, place.x, place.y, `${haloAttrs('var(--_bg)')} font-size="${labelSize}"${bold}`)
      : ''
    return halo + canvas.write(name, place.x, place.y, attrs + bold)
  }
  const wanted = wantedPlace(placed)
  if (wanted) return canvas.writeFromLeft(name, wanted.x, wanted.y, attrs)
  if (node.inPipeline) {
    const { label, middle } = placeAtPipeline(placed, canvas)
    canvas.places.take(x, middle, label.width + 2 * NAME_GAP, label.height)
    return canvas.write(label, x, middle, attrs)
  }
  const { label, left, baseline, isCrossed } = findNamePlace(placed, canvas)
  canvas.takeFromLeft(label, left, baseline)
  const halo = isCrossed
    ? canvas.writeFromLeft(label, left, baseline, `${haloAttrs('var(--_bg)')} font-size="${labelSize}"`)
    : ''
  return halo + canvas.writeFromLeft(label, left, baseline, attrs)
}

const MOST_ROWS = 4

/** Neighbours may stand too near for their names to share a row. */
function placeAtPipeline({ node, name, x, y }: PlacedNode, canvas: MapCanvas) {
  const away = PIPELINE_HEIGHT / 2 + 4
  const wrapped = canvas.layout(node.label, canvas.labelSize, WRAPPED_WIDTH * canvas.labelSize)
  const find = (side: 1 | -1, from: number, to: number, isOpen: (down: number) => boolean) => {
    for (let row = from; row < to; row++)
      for (const label of [name, wrapped]) {
        const down = row * name.lineHeight
        const middle = y + side * (away + down + label.height / 2)
        if (canvas.places.isFree(x, middle, label.width, label.height) && isOpen(down))
          return { label, middle }
      }
    return undefined
  }
  const always = () => true
  // Below another component, a name would be taken for that one's.
  const seesIt = (down: number) => canvas.places.isFree(x, y + away + down / 2, 4, down)
  return (
    find(1, 0, 1, always) ??
    find(1, 1, MOST_ROWS, seesIt) ??
    find(-1, 0, 1, always) ??
    find(1, 1, MOST_ROWS, always) ?? { label: name, middle: y + away + name.height / 2 }
  )
}

function findNamePlace({ node, name, taken, x, y }: PlacedNode, canvas: MapCanvas): NamePlace {
  const { labelSize } = canvas
  const gap = gapOf(node)
  // A long name may fit in more lines, or a little farther away.
  for (const limit of [0, WRAPPED_WIDTH * labelSize]) {
    const label = limit === 0 ? name : canvas.layout(node.label, labelSize, limit)
    const rows = label.height - label.lineHeight
    const [before, behind, middle] = [x - gap - label.width, x + gap, x - label.width / 2]
    const [above, below] = [y - gap, y + gap + 0.75 * labelSize]
    const beside = y + 0.35 * labelSize - rows / 2
    const corners = [
      [behind, above],
      [behind, below],
      [before, above],
      [before, below],
    ] as const
    const isTaken = (corner: number) => (taken & (1 << corner)) > 0
    const places = [
      ...corners.filter((_, corner) => !isTaken(corner)),
      ...corners.filter((_, corner) => isTaken(corner)),
      ...([
        [behind, beside],
        [before, beside],
        [middle, below],
        [middle, above - rows],
      ] as const),
    ]
    let readable: NamePlace | undefined
    for (const [left, baseline] of places) {
      if (!canvas.isFreeFromLeft(label, left, baseline)) continue
      const isCrossed = canvas.isCrossedFromLeft(label, left, baseline)
      if (!isCrossed) return { label, left, baseline, isCrossed }
      readable ??= { label, left, baseline, isCrossed }
    }
    if (readable) return readable
    for (const down of [labelSize, 2 * labelSize])
      for (const left of [behind, before])
        for (const baseline of [below + down, above - rows - down])
          if (canvas.isFreeFromLeft(label, left, baseline))
            return { label, left, baseline, isCrossed: canvas.isCrossedFromLeft(label, left, baseline) }
  }
  return { label: name, left: x + gap, baseline: y - gap, isCrossed: true }
}
