// Draws the components, anchors and pipelines of a Wardley map.
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { formatSvgNumbers, polygonOutline, rectElement } from '../../shapes/shapeSvgElements.ts'
import type { WardleyMapCanvas } from './mapCanvas.ts'
import {
  inertiaBarX,
  PIPELINE_BOX_HEIGHT,
  PIPELINE_PARENT_SQUARE_SIZE,
  type PlacedWardleyNode,
  SOURCING_STRATEGY_CIRCLE_RADIUS,
  WARDLEY_NODE_RADIUS,
} from './placeWardleyNodes.ts'
import type { WardleyModel } from './wardleyModel.ts'
import { nodeNameToSvg } from './writeNodeName.ts'

/**
 * Turns placed nodes into SVG, with pipeline boxes apart from the nodes themselves.
 * `drawPipelines` has to run before anything that reads the position of a pipeline's parent,
 * because it changes that position in the shared `nodes` map. `wardleyNodeToSvg` then draws one
 * node at its current position, with the ring, symbol, inertia bar and name in that order.
 */
const PIPELINE_MARGIN = 15
const MARKET_TRIANGLE_RADIUS = 0.6 * SOURCING_STRATEGY_CIRCLE_RADIUS
const MARKET_CORNER_RADIUS = 0.35 * SOURCING_STRATEGY_CIRCLE_RADIUS
const SYMBOL_ATTRS = ' fill="var(--_bg)" stroke="var(--_l)"'
/**
 * Ends of the CSS variable names, so `buy` is filled with `var(--_a)`.
 */
const STRATEGY_FILLS = { outsource: 'm', buy: 'a', build: 's', market: 'bg' }

/** Draws the box of each pipeline, and moves the pipeline's parent component to the top of the box. */
export function drawPipelines(
  { pipelines }: WardleyModel,
  nodes: ReadonlyMap<string, PlacedWardleyNode>,
  canvas: WardleyMapCanvas,
): string {
  const elements = pipelines.map(({ nodeId, componentIds }) => {
    // Ids without a placed node are dropped. Sorting works on the new array, so the model keeps
    // its order.
    const members = componentIds.flatMap(id => nodes.get(id) ?? []).sort((a, b) => a.x - b.x)
    const [first, last] = [members[0], members.at(-1)]
    // Without placed members there is no box, and the parent stays where it was.
    if (!first || !last) return ''
    const top = first.y - PIPELINE_BOX_HEIGHT / 2
    const parent = nodes.get(nodeId)
    // Changes the placed node in place, so that later drawing sees the new position. Members at x
    // 100 and 300 put the parent at 200, above a box from 85 to 315. A third of the parent's
    // square reaches into the box.
    if (parent) Object.assign(parent, { x: (first.x + last.x) / 2, y: top - PIPELINE_PARENT_SQUARE_SIZE / 6 })
    const left = first.x - PIPELINE_MARGIN
    const width = last.x - first.x + 2 * PIPELINE_MARGIN
    canvas.extendDrawingBounds(left, top, left + width, top + PIPELINE_BOX_HEIGHT)
    canvas.occupiedAreas.add(left + width / 2, first.y, width, PIPELINE_BOX_HEIGHT)
    const attrs = ' fill="var(--_s)" stroke="var(--_b)" style="rx:var(--_r)"'
    const box = rectElement(left, top, width, PIPELINE_BOX_HEIGHT, attrs)
    const line =
      members.length > 1
        ? `<path d="${formatSvgNumbers`M${first.x},${first.y}H${last.x}`}" stroke="var(--_l)" stroke-dasharray="4 4"/>`
        : ''
    return `<g class="kiva-wardley-pipeline" data-id="${decodeAndEscape(nodeId)}">${box}${line}</g>`
  })
  return elements.join('')
}

/**
 * The first matching flag decides the class, so an anchor stays an anchor whatever else is set.
 * SVG paints in document order, which is why the ring is written before the symbol that stands on
 * it.
 */
export function wardleyNodeToSvg(placedNode: PlacedWardleyNode, canvas: WardleyMapCanvas): string {
  const { node, x, y } = placedNode
  const { sourceStrategy: strategy } = node
  const kind = placedNode.isAnchor
    ? 'anchor'
    : node.isPipelineParent
      ? 'pipeline-parent'
      : node.inPipeline
        ? 'pipeline-component'
        : 'component'
  const centerAttrs = formatSvgNumbers`cx="${x}" cy="${y}"`
  const ring = strategy
    ? `<circle class="kiva-wardley-${strategy}" ${centerAttrs} r="${SOURCING_STRATEGY_CIRCLE_RADIUS}" fill="var(--_${STRATEGY_FILLS[strategy]})" stroke="var(--_l)"/>`
    : ''
  const inertia = node.inertia
    ? rectElement(inertiaBarX(placedNode), y - 6, 4, 12, ' class="kiva-wardley-inertia" fill="var(--_l)"')
    : ''
  canvas.extendDrawingBounds(x - 12, y - 12, x + 32, y + 12)
  const label = nodeNameToSvg(placedNode, canvas)
  return `<g class="kiva-node kiva-wardley-${kind}" data-id="${decodeAndEscape(node.id)}">${ring}${writeNodeSymbol(placedNode)}${inertia}${label}</g>`
}

function writeNodeSymbol({ node, isAnchor, x, y }: PlacedWardleyNode): string {
  if (node.sourceStrategy === 'market') {
    // Corners of an equilateral triangle around the node's centre: one straight up, two at 30
    // degrees below the horizontal. `corners` is a flat list, so x values are at 0, 2 and 4.
    const [across, down] = [MARKET_TRIANGLE_RADIUS * Math.cos(Math.PI / 6), MARKET_TRIANGLE_RADIUS / 2]
    const corners = [x, y - MARKET_TRIANGLE_RADIUS, x + across, y + down, x - across, y + down]
    const circles = [0, 2, 4].map(
      at =>
        `<circle ${formatSvgNumbers`cx="${corners[at]!}" cy="${corners[at + 1]!}" r="${MARKET_CORNER_RADIUS}"`}${SYMBOL_ATTRS}/>`,
    )
    return polygonOutline(corners, ' fill="none" stroke="var(--_l)"') + circles.join('')
  }
  // Checked after the market strategy, so a pipeline's parent with that strategy gets the triangle
  // instead of the square.
  if (node.isPipelineParent)
    return rectElement(
      x - PIPELINE_PARENT_SQUARE_SIZE / 2,
      y - PIPELINE_PARENT_SQUARE_SIZE / 2,
      PIPELINE_PARENT_SQUARE_SIZE,
      PIPELINE_PARENT_SQUARE_SIZE,
      SYMBOL_ATTRS,
    )
  return isAnchor
    ? ''
    : `<circle ${formatSvgNumbers`cx="${x}" cy="${y}"`} r="${WARDLEY_NODE_RADIUS}"${SYMBOL_ATTRS}/>`
}
