// Components, anchors and pipelines.
import { decodeAndEscape } from '../../drawing/escape.ts'
import { clampToRange } from '../../reading/config.ts'
import { path, polygonOutline, rectAt } from '../../shapes/outlines.ts'
import { haloAttrs } from '../../svg/regions.ts'
import type { MapCanvas } from './mapCanvas.ts'
import type { WardleyModel } from './model.ts'
import { NODE_RADIUS, PARENT_SIDE, type PlacedNode, STRATEGY_RADIUS } from './placeNodes.ts'

const PIPELINE_REACH = 15
const PIPELINE_HEIGHT = 24
const MARKET_TRIANGLE = 0.6 * STRATEGY_RADIUS
const MARKET_CORNER = 0.35 * STRATEGY_RADIUS
const PAPER = ' fill="var(--_bg)" stroke="var(--_l)"'
const STRATEGY_FILLS = { outsource: 'm', buy: 'a', build: 's', market: 'bg' }

/** Moves the parent of each pipeline onto its box. */
export function drawPipelines(
  { pipelines }: WardleyModel,
  nodes: ReadonlyMap<string, PlacedNode>,
  canvas: MapCanvas,
): string {
  const drawn = pipelines.map(({ nodeId, componentIds }) => {
    const members = componentIds.flatMap(id => nodes.get(id) ?? []).sort((a, b) => a.x - b.x)
    const [first, last] = [members[0], members.at(-1)]
    if (!first || !last) return ''
    const top = first.y - PIPELINE_HEIGHT / 2
    const parent = nodes.get(nodeId)
    if (parent) Object.assign(parent, { x: (first.x + last.x) / 2, y: top - PARENT_SIDE / 6 })
    const left = first.x - PIPELINE_REACH
    const width = last.x - first.x + 2 * PIPELINE_REACH
    canvas.cover(left, top, left + width, top + PIPELINE_HEIGHT)
    const attrs = ' fill="var(--_s)" stroke="var(--_b)" style="rx:var(--_r)"'
    const box = rectAt(left, top, width, PIPELINE_HEIGHT, attrs)
    const line =
      members.length > 1
        ? `<path d="${path`M${first.x},${first.y}H${last.x}`}" stroke="var(--_l)" stroke-dasharray="4 4"/>`
        : ''
    return `<g class="kiva-wardley-pipeline" data-id="${decodeAndEscape(nodeId)}">${box}${line}</g>`
  })
  return drawn.join('')
}

export function drawNode(placed: PlacedNode, canvas: MapCanvas): string {
  const { node, x, y } = placed
  const { sourceStrategy: strategy } = node
  const kind = placed.name
    ? 'anchor'
    : node.isPipelineParent
      ? 'pipeline-parent'
      : node.inPipeline
        ? 'pipeline-component'
        : 'component'
  const centre = path`cx="${x}" cy="${y}"`
  const ring = strategy
    ? `<circle class="kiva-wardley-${strategy}" ${centre} r="${STRATEGY_RADIUS}" fill="var(--_${STRATEGY_FILLS[strategy]})" stroke="var(--_l)"/>`
    : ''
  const inertiaX = x + (node.isPipelineParent ? PARENT_SIDE / 2 : NODE_RADIUS) + 10 + (strategy ? 10 : 0)
  const inertia = node.inertia
    ? rectAt(inertiaX, y - 6, 4, 12, ' class="kiva-wardley-inertia" fill="var(--_l)"')
    : ''
  canvas.cover(x - 12, y - 12, x + 32, y + 12)
  const label = writeNodeLabel(placed, canvas)
  return `<g class="kiva-node kiva-wardley-${kind}" data-id="${decodeAndEscape(node.id)}">${ring}${markOf(placed)}${inertia}${label}</g>`
}

function markOf({ node, name, x, y }: PlacedNode): string {
  if (node.sourceStrategy === 'market') {
    const [across, down] = [MARKET_TRIANGLE * Math.cos(Math.PI / 6), MARKET_TRIANGLE / 2]
    const corners = [x, y - MARKET_TRIANGLE, x + across, y + down, x - across, y + down]
    const circles = [0, 2, 4].map(
      at => `<circle ${path`cx="${corners[at]!}" cy="${corners[at + 1]!}" r="${MARKET_CORNER}"`}${PAPER}/>`,
    )
    return polygonOutline(corners, ' fill="none" stroke="var(--_l)"') + circles.join('')
  }
  if (node.isPipelineParent)
    return rectAt(x - PARENT_SIDE / 2, y - PARENT_SIDE / 2, PARENT_SIDE, PARENT_SIDE, PAPER)
  return name ? '' : `<circle ${path`cx="${x}" cy="${y}"`} r="${NODE_RADIUS}"${PAPER}/>`
}

const offsetOf = (value: number | undefined) =>
  value === undefined ? undefined : clampToRange(value, -5000, 5000)

/** Names of anchors stand where they are, and so do marks. All other names look for a place that is left. */
export function takeFixedPlaces(nodes: Iterable<PlacedNode>, canvas: MapCanvas): void {
  for (const { node, name, x, y } of nodes) {
    const mark = 2 * (node.sourceStrategy ? STRATEGY_RADIUS : NODE_RADIUS)
    if (name)
      canvas.places.take(
        x + (offsetOf(node.labelOffsetX) ?? 0),
        y + (offsetOf(node.labelOffsetY) ?? -3),
        name.width,
        name.height,
      )
    else canvas.places.take(x, y, mark, mark)
  }
}

/** Where the user wants it, else in a corner that no link and no name takes, or right beside its component. */
function writeNodeLabel({ node, name, taken, x, y }: PlacedNode, canvas: MapCanvas): string {
  const { labelSize } = canvas
  const dx = offsetOf(node.labelOffsetX)
  const dy = offsetOf(node.labelOffsetY)
  const attrs = ` class="kiva-label" font-size="${labelSize}"`
  if (name) return canvas.write(name, x + (dx ?? 0), y + (dy ?? -3), `${attrs} font-weight="var(--_hw)"`)
  const label = canvas.layout(node.label, labelSize)
  const gap = node.sourceStrategy ? 18 : 8
  if (dx !== undefined || dy !== undefined)
    return canvas.writeFromLeft(label, x + (dx ?? gap), y + (dy ?? -gap), attrs)
  if (node.inPipeline) {
    const top = y + PIPELINE_HEIGHT / 2 + 4
    canvas.places.take(x, top + label.height / 2, label.width, label.height)
    return canvas.write(label, x, top + label.height / 2, attrs)
  }
  const size = [label.width, label.height - label.lineHeight + labelSize] as const
  const placeAt = (left: number, baseline: number, isTaken = false) => {
    const top = baseline - 0.75 * labelSize
    const isCrossed = canvas.isCrossed([left, top, left + label.width, baseline])
    const isCovering = !canvas.places.isFree(left + size[0] / 2, top + size[1] / 2, ...size)
    return { left, baseline, isTaken, isCrossed, isCovering }
  }
  const [before, behind, above, below] = [x - gap - label.width, x + gap, y - gap, y + gap + 0.75 * labelSize]
  const corners = [
    placeAt(behind, above, (taken & 1) > 0),
    placeAt(behind, below, (taken & 2) > 0),
    placeAt(before, above, (taken & 4) > 0),
    placeAt(before, below, (taken & 8) > 0),
  ]
  const beside = () => [
    placeAt(behind, y + 0.35 * labelSize),
    placeAt(before, y + 0.35 * labelSize),
    placeAt(x - label.width / 2, below),
    placeAt(x - label.width / 2, above),
  ]
  type Place = (typeof corners)[0]
  const isClear = ({ isCrossed, isCovering }: Place) => !isCrossed && !isCovering
  const isReadable = ({ isCovering }: Place) => !isCovering
  const { left, baseline, isCrossed } =
    corners.find(place => !place.isTaken && isClear(place)) ??
    corners.find(isClear) ??
    beside().find(isClear) ??
    [...corners, ...beside()].find(isReadable) ??
    corners[0]!
  canvas.places.take(left + size[0] / 2, baseline - 0.75 * labelSize + size[1] / 2, ...size)
  const halo = isCrossed
    ? canvas.writeFromLeft(label, left, baseline, `${haloAttrs('var(--_bg)')} font-size="${labelSize}"`)
    : ''
  return halo + canvas.writeFromLeft(label, left, baseline, attrs)
}
