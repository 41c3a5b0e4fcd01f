// What components need, and where they are going.
import { decodeAndEscape } from '../../drawing/escape.ts'
import { boxEdges } from '../../scene/grounds.ts'
import { path } from '../../shapes/outlines.ts'
import { markerLength, writeMarker } from '../../svg/edges.ts'
import { bowAround } from './bowAround.ts'
import type { MapCanvas } from './mapCanvas.ts'
import type { Point, WardleyLink, WardleyModel } from './model.ts'
import { NODE_RADIUS, type PlacedNode, rimDistance } from './placeNodes.ts'

const ARROW = markerLength('arrow_point')
const TREND_GAP = 8
const LABEL_WIDTH = 200
const CURVE_PARTS = [0, 0.125, 0.25, 0.375, 0.5, 0.625, 0.75, 0.875, 1]

/** With more links times components than that, no way around would be free. */
const MOST_PASSED = 100_000

/** Marks on each node the quadrants that its links take. */
export function drawLinks(
  { links, pipelines }: WardleyModel,
  nodes: ReadonlyMap<string, PlacedNode>,
  canvas: MapCanvas,
): string {
  const members = new Map(pipelines.map(({ nodeId, componentIds }) => [nodeId, new Set(componentIds)]))
  const passed = links.length * nodes.size <= MOST_PASSED ? [...nodes.values()] : []
  const drawn = links.map(link => {
    const source = nodes.get(link.source)
    const target = nodes.get(link.target)
    // The box of a pipeline already says what its parts belong to.
    if (!source || !target || members.get(link.target)?.has(link.source)) return undefined
    return drawLink(link, source, target, passed, canvas)
  })
  // Labels keep off all links.
  const written = drawn.map(write => write?.()).join('')
  return written && `<g class="kiva-edges" fill="none">${written}</g>`
}

function drawLink(
  { source: from, target: to, dashed, label: text, flow }: WardleyLink,
  source: PlacedNode,
  target: PlacedNode,
  passed: readonly PlacedNode[],
  canvas: MapCanvas,
): (() => string) | undefined {
  const distance = Math.hypot(target.x - source.x, target.y - source.y)
  if (distance < 0.01) return undefined
  const bend = bowAround(source, target, passed)
  const [ux, uy] = directionTo(source, bend ?? target)
  const [vx, vy] = directionTo(bend ?? source, target)
  const start = rimDistance(source, ux, uy, canvas.labelSize)
  const end = rimDistance(target, vx, vy, canvas.labelSize)
  if (start + end >= distance) return undefined
  source.taken |= quadrantOf(ux, uy)
  target.taken |= quadrantOf(-vx, -vy)

  let [x1, y1] = [source.x + ux * start, source.y + uy * start]
  let [x2, y2] = [target.x - vx * end, target.y - vy * end]
  const samples = bend ? samplesOf({ x: x1, y: y1 }, bend, { x: x2, y: y2 }) : [x1, y1, x2, y2]
  canvas.lines.push(samples)
  // A bow may leave the map.
  if (bend)
    for (let at = 0; at < samples.length; at += 2)
      canvas.cover(samples[at]!, samples[at + 1]!, samples[at]!, samples[at + 1]!)
  let markers = ''
  if (flow === 'forward' || flow === 'bidirectional') {
    markers += writeMarker('arrow_point', x2, y2, vx, vy, 'var(--_l)')
    x2 -= vx * ARROW
    y2 -= vy * ARROW
  }
  if (flow === 'backward' || flow === 'bidirectional') {
    markers += writeMarker('arrow_point', x1, y1, -ux, -uy, 'var(--_l)')
    x1 += ux * ARROW
    y1 += uy * ARROW
  }
  const data = path`M${x1},${y1}` + (bend ? path`Q${bend.x},${bend.y} ${x2},${y2}` : path`L${x2},${y2}`)
  const line = `<path d="${data}" stroke="var(--_l)"${dashed ? ' stroke-dasharray="6 6"' : ''}/>`
  const id = `${decodeAndEscape(from)}-${decodeAndEscape(to)}`
  const label = () => (text ? writeLinkLabel(text, source, bend, target, canvas) : '')
  return () =>
    `<g class="kiva-edge${dashed ? ' kiva-wardley-dashed' : ''}" data-id="${id}">${line}${markers}${label()}</g>`
}

function directionTo(from: Point, to: Point): [x: number, y: number] {
  const distance = Math.hypot(to.x - from.x, to.y - from.y)
  return [(to.x - from.x) / distance, (to.y - from.y) / distance]
}

function samplesOf(from: Point, bend: Point, to: Point): number[] {
  return CURVE_PARTS.flatMap(part => {
    const { x, y } = pointOn(from, bend, to, part)
    return [x, y]
  })
}

function pointOn(from: Point, bend: Point | undefined, to: Point, part: number): Point {
  const { x, y } = bend ?? { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 }
  const [before, between, behind] = [(1 - part) ** 2, 2 * part * (1 - part), part ** 2]
  return {
    x: before * from.x + between * x + behind * to.x,
    y: before * from.y + between * y + behind * to.y,
  }
}

/** Level and upright links leave room on both sides. */
function quadrantOf(dx: number, dy: number): number {
  if (Math.abs(dx) < 0.25 || Math.abs(dy) < 0.25) return 0
  if (dx > 0) return dy < 0 ? 1 : 2
  return dy < 0 ? 4 : 8
}

/** The middle of a link first, then towards its ends. */
const PARTS = [0.5, 0.4, 0.6, 0.3, 0.7, 0.2, 0.8]

/** Above the middle of the line, or where no other link runs through it. */
function writeLinkLabel(
  text: string,
  source: PlacedNode,
  bend: Point | undefined,
  target: PlacedNode,
  canvas: MapCanvas,
): string {
  const [ux, uy] = directionTo(source, target)
  const size = canvas.smallSize + 1
  const label = canvas.layout(text, size, LABEL_WIDTH)
  const side = ux >= 0 ? 1 : -1
  const [nx, ny] = [side * uy, -side * ux]
  const away = 5 + (Math.abs(nx) * label.width) / 2 + (Math.abs(ny) * label.height) / 2
  const places = [away, -away, away + size, -away - size].flatMap(distance =>
    PARTS.map(part => {
      const { x, y } = pointOn(source, bend, target, part)
      return { x: x + nx * distance, y: y + ny * distance }
    }),
  )
  const isFree = ({ x, y }: Point) => canvas.places.isFree(x, y, label.width, canvas.smallSize)
  const isClear = (place: Point) =>
    isFree(place) && !canvas.isCrossed(boxEdges({ ...place, w: label.width, h: canvas.smallSize }))
  const { x, y } = places.find(isClear) ?? places.find(isFree) ?? places[0]!
  canvas.places.take(x, y, label.width, canvas.smallSize)
  return canvas.write(label, x, y, ` class="kiva-edge-label" font-size="${size}" fill="var(--_m)"`)
}

export function drawTrends(
  { trends }: WardleyModel,
  nodes: ReadonlyMap<string, PlacedNode>,
  canvas: MapCanvas,
): string {
  const drawn = trends.map(({ nodeId, targetX, targetY }) => {
    const node = nodes.get(nodeId)
    if (!node) return ''
    const target = canvas.at({ x: targetX, y: targetY })
    canvas.cover(
      target.x - NODE_RADIUS,
      target.y - NODE_RADIUS,
      target.x + NODE_RADIUS,
      target.y + NODE_RADIUS,
    )
    const distance = Math.hypot(target.x - node.x, target.y - node.y)
    const [ux, uy] = [(target.x - node.x) / distance, (target.y - node.y) / distance]
    const start = distance > 0 ? rimDistance(node, ux, uy, canvas.labelSize) : 0
    canvas.places.take(target.x, target.y, 2 * NODE_RADIUS, 2 * NODE_RADIUS)
    let arrow = ''
    if (distance > start + NODE_RADIUS + 4) {
      const [x, y] = [target.x - ux * TREND_GAP, target.y - uy * TREND_GAP]
      const data = path`M${node.x + ux * start},${node.y + uy * start}L${x - ux * ARROW},${y - uy * ARROW}`
      canvas.lines.push([node.x + ux * start, node.y + uy * start, x, y])
      arrow =
        `<path d="${data}" stroke="var(--_c)" stroke-dasharray="4 4"/>` +
        writeMarker('arrow_point', x, y, ux, uy, 'var(--_c)')
    }
    const place = path`cx="${target.x}" cy="${target.y}"`
    const circle = `<circle ${place} r="${NODE_RADIUS}" fill="var(--_bg)" stroke="var(--_c)"/>`
    return `<g class="kiva-wardley-trend" data-id="${decodeAndEscape(nodeId)}">${arrow}${circle}</g>`
  })
  const written = drawn.join('')
  return written && `<g class="kiva-wardley-trends" fill="none">${written}</g>`
}
