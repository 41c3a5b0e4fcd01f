// Components, anchors and pipelines.
import { decodeAndEscape } from '../../drawing/escape.ts'
import { path, polygonOutline, rectAt } from '../../shapes/outlines.ts'
import type { MapCanvas } from './mapCanvas.ts'
import type { WardleyModel } from './model.ts'
import { writeNodeName } from './nodeNames.ts'
import {
  inertiaLeft,
  NODE_RADIUS,
  PARENT_SIDE,
  PIPELINE_HEIGHT,
  type PlacedNode,
  STRATEGY_RADIUS,
} from './placeNodes.ts'

const PIPELINE_REACH = 15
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
    canvas.places.take(left + width / 2, first.y, width, PIPELINE_HEIGHT)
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
  const kind = placed.isAnchor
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
  const inertia = node.inertia
    ? rectAt(inertiaLeft(placed), y - 6, 4, 12, ' class="kiva-wardley-inertia" fill="var(--_l)"')
    : ''
  canvas.cover(x - 12, y - 12, x + 32, y + 12)
  const label = writeNodeName(placed, canvas)
  return `<g class="kiva-node kiva-wardley-${kind}" data-id="${decodeAndEscape(node.id)}">${ring}${markOf(placed)}${inertia}${label}</g>`
}

function markOf({ node, isAnchor, x, y }: PlacedNode): string {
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
  return isAnchor ? '' : `<circle ${path`cx="${x}" cy="${y}"`} r="${NODE_RADIUS}"${PAPER}/>`
}
