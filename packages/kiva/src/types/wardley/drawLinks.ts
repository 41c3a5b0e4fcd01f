// Draws the links between components, and arrows to the positions that components will evolve to.
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { rectAroundCenter } from '../../scene/diagramBackgrounds.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { markerLength, writeMarker } from '../../svg/edgeMarkersAndLabels.ts'
import { findCurveControlPoint } from './findCurveControlPoint.ts'
import type { WardleyMapCanvas } from './mapCanvas.ts'
import { centerToOutlineDistance, type PlacedWardleyNode, WARDLEY_NODE_RADIUS } from './placeWardleyNodes.ts'
import type { MapPoint, WardleyEvolutionTrend, WardleyLink, WardleyModel } from './wardleyModel.ts'

const ARROW_LENGTH = markerLength('arrow_point')
const TREND_GAP = 8
const LABEL_WIDTH = 200
const SAMPLE_FRACTIONS = [0, 0.125, 0.25, 0.375, 0.5, 0.625, 0.75, 0.875, 1]

/**
 * If the number of lines times the number of components is greater than this, lines don't curve around components. Such
 * large maps have no free space for curves.
 */
const MAX_OVERLAP_CHECKS = 100_000

/**
 * Draws the links. Also records in which quadrants around each node its links run, so that the node's name can avoid
 * them.
 */
export function drawLinks(
  { links, pipelines, trends }: WardleyModel,
  nodes: ReadonlyMap<string, PlacedWardleyNode>,
  canvas: WardleyMapCanvas,
): string {
  const members = new Map(pipelines.map(({ nodeId, componentIds }) => [nodeId, new Set(componentIds)]))
  const obstacles = obstaclesFor(links.length, nodes, placeEvolvedNodes(trends, nodes, canvas).values())
  const linkWriters = links.map(link => {
    const source = nodes.get(link.source)
    const target = nodes.get(link.target)
    // Don't draw links from components to their own pipeline: the pipeline's box already shows that they belong to it.
    if (!source || !target || members.get(link.target)?.has(link.source)) return undefined
    return drawLink(link, source, target, obstacles, canvas)
  })
  // Labels are written after all links have been placed, because they avoid the links.
  const linksSvg = linkWriters.map(write => write?.()).join('')
  return linksSvg && `<g class="kiva-edges" fill="none">${linksSvg}</g>`
}

/** Returns the components that lines curve around. */
const obstaclesFor = (
  lineCount: number,
  nodes: ReadonlyMap<string, PlacedWardleyNode>,
  evolvedNodes: Iterable<PlacedWardleyNode>,
): PlacedWardleyNode[] =>
  lineCount * nodes.size <= MAX_OVERLAP_CHECKS ? [...nodes.values(), ...evolvedNodes] : []

function drawLink(
  { source: from, target: to, dashed, label: text, flow }: WardleyLink,
  source: PlacedWardleyNode,
  target: PlacedWardleyNode,
  obstacles: readonly PlacedWardleyNode[],
  canvas: WardleyMapCanvas,
): (() => string) | undefined {
  const distance = Math.hypot(target.x - source.x, target.y - source.y)
  if (distance < 0.01) return undefined
  const controlPoint = findCurveControlPoint(source, target, obstacles)
  const [ux, uy] = directionTo(source, controlPoint ?? target)
  const [vx, vy] = directionTo(controlPoint ?? source, target)
  const start = centerToOutlineDistance(source, ux, uy, canvas.labelSize)
  const end = centerToOutlineDistance(target, vx, vy, canvas.labelSize)
  if (start + end >= distance) return undefined
  source.usedQuadrants |= quadrantOf(ux, uy)
  target.usedQuadrants |= quadrantOf(-vx, -vy)

  let [x1, y1] = [source.x + ux * start, source.y + uy * start]
  let [x2, y2] = [target.x - vx * end, target.y - vy * end]
  reserveLine({ x: x1, y: y1 }, controlPoint, { x: x2, y: y2 }, canvas)
  let markers = ''
  if (flow === 'forward' || flow === 'bidirectional') {
    markers += writeMarker('arrow_point', x2, y2, vx, vy, 'var(--_l)')
    x2 -= vx * ARROW_LENGTH
    y2 -= vy * ARROW_LENGTH
  }
  if (flow === 'backward' || flow === 'bidirectional') {
    markers += writeMarker('arrow_point', x1, y1, -ux, -uy, 'var(--_l)')
    x1 += ux * ARROW_LENGTH
    y1 += uy * ARROW_LENGTH
  }
  const data = linePathData({ x: x1, y: y1 }, controlPoint, { x: x2, y: y2 })
  const line = `<path d="${data}" stroke="var(--_l)"${dashed ? ' stroke-dasharray="6 6"' : ''}/>`
  const id = `${decodeAndEscape(from)}-${decodeAndEscape(to)}`
  const label = () => (text ? writeLinkLabel(text, source, controlPoint, target, canvas) : '')
  return () =>
    `<g class="kiva-edge${dashed ? ' kiva-wardley-dashed' : ''}" data-id="${id}">${line}${markers}${label()}</g>`
}

function directionTo(from: MapPoint, to: MapPoint): [x: number, y: number] {
  const distance = Math.hypot(to.x - from.x, to.y - from.y)
  return [(to.x - from.x) / distance, (to.y - from.y) / distance]
}

/** Makes names and labels avoid a line. */
function reserveLine(
  from: MapPoint,
  controlPoint: MapPoint | undefined,
  to: MapPoint,
  canvas: WardleyMapCanvas,
): void {
  const samples = controlPoint ? sampleCurve(from, controlPoint, to) : [from.x, from.y, to.x, to.y]
  canvas.lines.push(samples)
  // Enlarge the bounds of the drawing, because a curve can extend beyond the map.
  if (controlPoint)
    for (let at = 0; at < samples.length; at += 2)
      canvas.extendDrawingBounds(samples[at]!, samples[at + 1]!, samples[at]!, samples[at + 1]!)
}

const linePathData = (from: MapPoint, controlPoint: MapPoint | undefined, to: MapPoint) =>
  formatSvgNumbers`M${from.x},${from.y}` +
  (controlPoint
    ? formatSvgNumbers`Q${controlPoint.x},${controlPoint.y} ${to.x},${to.y}`
    : formatSvgNumbers`L${to.x},${to.y}`)

function sampleCurve(from: MapPoint, controlPoint: MapPoint, to: MapPoint): number[] {
  return SAMPLE_FRACTIONS.flatMap(fraction => {
    const { x, y } = pointOnCurve(from, controlPoint, to, fraction)
    return [x, y]
  })
}

function pointOnCurve(
  from: MapPoint,
  controlPoint: MapPoint | undefined,
  to: MapPoint,
  fraction: number,
): MapPoint {
  const { x, y } = controlPoint ?? { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 }
  const [startWeight, controlWeight, endWeight] = [
    (1 - fraction) ** 2,
    2 * fraction * (1 - fraction),
    fraction ** 2,
  ]
  return {
    x: startWeight * from.x + controlWeight * x + endWeight * to.x,
    y: startWeight * from.y + controlWeight * y + endWeight * to.y,
  }
}

/**
 * Returns the bit of the quadrant into which a link leads, or 0 if the link is almost horizontal or vertical. Such
 * links leave space for a name on both sides. `findNamePosition` relies on the order of the bits.
 */
function quadrantOf(dx: number, dy: number): number {
  if (Math.abs(dx) < 0.25 || Math.abs(dy) < 0.25) return 0
  if (dx > 0) return dy < 0 ? 1 : 2
  return dy < 0 ? 4 : 8
}

/** Possible positions of a label along its link, from 0 to 1. */
const LABEL_FRACTIONS = [0.5, 0.4, 0.6, 0.3, 0.7, 0.2, 0.8]

/**
 * Places the label above the middle of the link if possible. Otherwise, looks for a position without other texts or
 * links.
 */
function writeLinkLabel(
  text: string,
  source: PlacedWardleyNode,
  controlPoint: MapPoint | undefined,
  target: PlacedWardleyNode,
  canvas: WardleyMapCanvas,
): string {
  const [ux, uy] = directionTo(source, target)
  const size = canvas.smallSize + 1
  const label = canvas.layoutText(text, size, LABEL_WIDTH)
  const side = ux >= 0 ? 1 : -1
  const [nx, ny] = [side * uy, -side * ux]
  const distanceFromLine = 5 + (Math.abs(nx) * label.width) / 2 + (Math.abs(ny) * label.height) / 2
  const positions = [
    distanceFromLine,
    -distanceFromLine,
    distanceFromLine + size,
    -distanceFromLine - size,
  ].flatMap(distance =>
    LABEL_FRACTIONS.map(fraction => {
      const { x, y } = pointOnCurve(source, controlPoint, target, fraction)
      return { x: x + nx * distance, y: y + ny * distance }
    }),
  )
  const isFree = ({ x, y }: MapPoint) => canvas.occupiedAreas.isAreaFree(x, y, label.width, canvas.smallSize)
  const isClear = (position: MapPoint) =>
    isFree(position) &&
    !canvas.isAreaCrossedByLine(rectAroundCenter({ ...position, w: label.width, h: canvas.smallSize }))
  const { x, y } = positions.find(isClear) ?? positions.find(isFree) ?? positions[0]!
  canvas.occupiedAreas.add(x, y, label.width, canvas.smallSize)
  return canvas.centeredTextToSvg(
    label,
    x,
    y,
    ` class="kiva-edge-label" font-size="${size}" fill="var(--_m)"`,
  )
}

/** Returns each trend with its component at the position that it will evolve to. */
function placeEvolvedNodes(
  trends: readonly WardleyEvolutionTrend[],
  nodes: ReadonlyMap<string, PlacedWardleyNode>,
  canvas: WardleyMapCanvas,
): Map<WardleyEvolutionTrend, PlacedWardleyNode> {
  const evolvedNodes = new Map<WardleyEvolutionTrend, PlacedWardleyNode>()
  for (const trend of trends) {
    const placed = nodes.get(trend.nodeId)
    if (!placed) continue
    // Evolved components are drawn without the circle of a sourcing strategy.
    const { sourceStrategy, ...node } = placed.node
    // Components evolve horizontally. A component with a pipeline isn't at the height that the text says.
    const { x } = canvas.toPixels({ x: trend.targetX, y: trend.targetY })
    evolvedNodes.set(trend, { ...placed, node, x })
  }
  return evolvedNodes
}

export function drawTrends(
  { trends }: WardleyModel,
  nodes: ReadonlyMap<string, PlacedWardleyNode>,
  canvas: WardleyMapCanvas,
): string {
  const evolvedNodes = placeEvolvedNodes(trends, nodes, canvas)
  const obstacles = obstaclesFor(trends.length, nodes, evolvedNodes.values())
  const elements = [...evolvedNodes].map(([{ nodeId }, target]) => {
    canvas.extendDrawingBounds(
      target.x - WARDLEY_NODE_RADIUS,
      target.y - WARDLEY_NODE_RADIUS,
      target.x + WARDLEY_NODE_RADIUS,
      target.y + WARDLEY_NODE_RADIUS,
    )
    canvas.occupiedAreas.add(target.x, target.y, 2 * WARDLEY_NODE_RADIUS, 2 * WARDLEY_NODE_RADIUS)
    const arrow = drawTrendArrow(nodes.get(nodeId)!, target, obstacles, canvas)
    const centerAttrs = formatSvgNumbers`cx="${target.x}" cy="${target.y}"`
    const circle = `<circle ${centerAttrs} r="${WARDLEY_NODE_RADIUS}" fill="var(--_bg)" stroke="var(--_c)"/>`
    return `<g class="kiva-wardley-trend" data-id="${decodeAndEscape(nodeId)}">${arrow}${circle}</g>`
  })
  const trendsSvg = elements.join('')
  return trendsSvg && `<g class="kiva-wardley-trends" fill="none">${trendsSvg}</g>`
}

/** Returns an empty string if the component hardly moves. */
function drawTrendArrow(
  node: PlacedWardleyNode,
  target: PlacedWardleyNode,
  obstacles: readonly PlacedWardleyNode[],
  canvas: WardleyMapCanvas,
): string {
  const distance = Math.abs(target.x - node.x)
  if (distance === 0) return ''
  const controlPoint = findCurveControlPoint(node, target, obstacles)
  const [ux, uy] = directionTo(node, controlPoint ?? target)
  const [vx, vy] = directionTo(controlPoint ?? node, target)
  const start = centerToOutlineDistance(node, ux, uy, canvas.labelSize)
  if (distance <= start + WARDLEY_NODE_RADIUS + 4) return ''
  const from = { x: node.x + ux * start, y: node.y + uy * start }
  const tip = { x: target.x - vx * TREND_GAP, y: target.y - vy * TREND_GAP }
  reserveLine(from, controlPoint, tip, canvas)
  const lineEnd = { x: tip.x - vx * ARROW_LENGTH, y: tip.y - vy * ARROW_LENGTH }
  const data = linePathData(from, controlPoint, lineEnd)
  return (
    `<path d="${data}" stroke="var(--_c)" stroke-dasharray="4 4"/>` +
    writeMarker('arrow_point', tip.x, tip.y, vx, vy, 'var(--_c)')
  )
}
