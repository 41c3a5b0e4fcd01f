// Reads a finished drawing: where its boxes, lines and labels are, as far as its text says so.
import type { TextMeasurer } from '../contract/options.ts'
import { BOLD, MONOSPACE } from '../drawing/styleBits.ts'
import { parsePathData } from '../svg/polyline.ts'

export interface Area {
  left: number
  top: number
  right: number
  bottom: number
}

interface Element {
  id: string
  /** When it is painted. */
  order: number
}

export interface Item extends Element {
  /** All of it: name and figure. Of a group, its frame. */
  area: Area
  /** x and y in turn. */
  outline: readonly number[]
  names: Area[]
  isGroup: boolean
}

export interface Mark extends Area {
  /** The same for all that look the same. */
  kind: string
}

export interface Line extends Element {
  points: readonly number[]
  marks: Mark[]
  /** It is painted above all nodes, on a halo. */
  isAbove: boolean
}

export interface Label extends Element {
  letters: Area[]
  plate: Area
}

export interface Drawn {
  width: number
  height: number
  items: Item[]
  lines: Line[]
  labels: Label[]
  /** Names that are written once more, above the lines. */
  passed: Area[]
}

/** An open element, with what it hands on to those in it. */
interface Open {
  kinds: string
  id: string
  order: number
  size: number
  isBold: boolean
  isMono: boolean
  x: number
  y: number
  /** In quarters of a turn. */
  turns: number
  anchor: string
  /** Where it begins among shapes and letters. */
  shapes: number
  letters: number
}

const TAG = /<(\/?)([a-z]+)([^>]*?)(\/?)>([^<]*)/gi
/** Letters without accents and tails reach so far over and below the line on which they stand, as a share of their size. */
const OVER_LINE = 0.72
const BELOW_LINE = 0.03

export function readDrawing(svg: string, measurer: TextMeasurer): Drawn {
  const drawn: Drawn = { width: 0, height: 0, items: [], lines: [], labels: [], passed: [] }
  const open: Open[] = []
  const shapes: { points: number[]; mark: string }[] = []
  const letters: Area[] = []
  let order = 0
  for (const [, closing, tag, attributes, isEmpty, text] of svg.matchAll(TAG)) {
    if (closing) close(open.pop()!)
    else {
      const read = (name: string) => attributes!.match(` ${name}="([^"]*)"`)?.[1]
      const number = (name: string) => Number(read(name) ?? 0)
      const around = open.at(-1)
      const element = enter(around, read)
      if (!around) [drawn.width, drawn.height] = [number('width'), number('height')]
      // An icon lies within its box, and has coordinates of its own.
      const points = around?.kinds === 'kiva-icon' ? undefined : pointsOf(tag!, read, number)
      if (points) {
        const isMark = element.kinds.includes('kiva-marker')
        const mark = isMark ? `${tag} ${points.length} ${read('fill') ?? ''}` : ''
        shapes.push({ points: placed(points, element), mark })
      }
      const content = text!.replace(/&#?\w+;/g, '&')
      if ((tag === 'text' || tag === 'tspan') && content.trim()) {
        const [x, y] = [number('x'), number('y')]
        const style = (element.isBold ? BOLD : 0) | (element.isMono ? MONOSPACE : 0)
        const width = measurer.width(content, element.size, style)
        const left = x - (element.anchor === 'middle' ? width / 2 : element.anchor === 'end' ? width : 0)
        const corners = [
          left + 1,
          y - OVER_LINE * element.size,
          left + width - 1,
          y + BELOW_LINE * element.size,
        ]
        letters.push(areaOf(placed(corners, element)))
      }
      if (isEmpty) close(element)
      else open.push(element)
    }
  }
  return drawn

  function enter(around: Open | undefined, read: (name: string) => string | undefined): Open {
    const { x = 0, y = 0, turns = 0 } = around ?? {}
    const transform = read('transform') ?? ''
    const [moveX = 0, moveY = 0] = (transform.match(/translate\(([^)]*)/)?.[1] ?? '')
      .split(/[ ,]/)
      .map(Number)
    const [angle = 0, aroundX = 0, aroundY = 0] = (transform.match(/rotate\(([^)]*)/)?.[1] ?? '')
      .split(/[ ,]/)
      .map(Number)
    const quarters = Math.round(angle / 90)
    const back = turned(aroundX, aroundY, quarters)
    const moved = turned(moveX + aroundX - back[0], moveY + aroundY - back[1], turns)
    return {
      kinds: read('class') ?? '',
      id: read('data-id') ?? '',
      order: order++,
      size: Number(read('font-size') ?? around?.size ?? 16),
      isBold: (read('font-weight') ?? (around?.isBold ? 'bold' : '')) !== '',
      isMono: (read('font-family') ?? (around?.isMono ? '_fm' : '')).includes('_fm'),
      x: x + moved[0],
      y: y + moved[1],
      turns: turns + quarters,
      anchor: read('text-anchor') ?? around?.anchor ?? '',
      shapes: shapes.length,
      letters: letters.length,
    }
  }
  function close(element: Open): void {
    const { kinds, id, order } = element
    const inside = shapes.slice(element.shapes)
    const names = letters.slice(element.letters)
    const has = (kind: string) => kinds.split(' ').includes(kind)
    const isGroup = has('kiva-cluster')
    if (has('kiva-node') || has('kiva-note') || (isGroup && !has('kiva-lane') && !has('kiva-em-lane'))) {
      const outline = inside[0]?.points ?? []
      const all = isGroup ? outline : [...inside.flatMap(({ points }) => points), ...names.flatMap(corners)]
      drawn.items.push({ id, order, area: areaOf(all), outline, names, isGroup })
    } else if (has('kiva-edge') && inside.length > 0) {
      const marks = inside.flatMap(({ points, mark }) => (mark ? [{ ...areaOf(points), kind: mark }] : []))
      const isAbove = open.some(({ kinds }) => kinds.includes('kiva-passing'))
      drawn.lines.push({ id, order, points: inside[0]!.points, marks, isAbove })
    } else if (has('kiva-edge-label') && names.length > 0) {
      const all = [...inside.flatMap(({ points }) => points), ...names.flatMap(corners)]
      drawn.labels.push({ id, order, letters: names, plate: areaOf(all) })
    } else if (has('kiva-passed')) drawn.passed.push(...names)
  }
}

const corners = ({ left, top, right, bottom }: Area) => [left, top, right, bottom]

function turned(x: number, y: number, quarters: number): readonly [number, number] {
  const [cos, sin] = [
    Math.round(Math.cos((quarters * Math.PI) / 2)),
    Math.round(Math.sin((quarters * Math.PI) / 2)),
  ]
  return [x * cos - y * sin, x * sin + y * cos]
}

function placed(points: readonly number[], { x, y, turns }: Open): number[] {
  const found: number[] = []
  for (let at = 0; at + 1 < points.length; at += 2) {
    if (Number.isNaN(points[at]!)) continue
    const [toX, toY] = turned(points[at]!, points[at + 1]!, turns)
    found.push(x + toX, y + toY)
  }
  return found
}

export function areaOf(points: readonly number[]): Area {
  const area = { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity }
  for (let at = 0; at < points.length; at += 2) {
    area.left = Math.min(area.left, points[at]!)
    area.right = Math.max(area.right, points[at]!)
    area.top = Math.min(area.top, points[at + 1]!)
    area.bottom = Math.max(area.bottom, points[at + 1]!)
  }
  return area
}

export function pointsOf(
  tag: string,
  read: (name: string) => string | undefined,
  number: (name: string) => number,
): number[] | undefined {
  if (tag === 'path') return parsePathData(read('d') ?? '')
  if (tag === 'polygon' || tag === 'polyline') return (read('points') ?? '').split(/[ ,]+/).map(Number)
  if (tag === 'line') return [number('x1'), number('y1'), number('x2'), number('y2')]
  if (tag === 'rect') {
    const [x, y, w, h] = [number('x'), number('y'), number('width'), number('height')]
    return [x, y, x + w, y, x + w, y + h, x, y + h]
  }
  if (tag === 'circle' || tag === 'ellipse') {
    const [x, y] = [number('cx'), number('cy')]
    const [rx, ry] = [number(tag === 'circle' ? 'r' : 'rx'), number(tag === 'circle' ? 'r' : 'ry')]
    return Array.from({ length: 24 }, (_, at) => (at * Math.PI) / 12).flatMap(angle => [
      x + rx * Math.cos(angle),
      y + ry * Math.sin(angle),
    ])
  }
  return undefined
}
