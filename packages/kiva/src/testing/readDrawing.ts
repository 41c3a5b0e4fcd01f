// Finds the positions of boxes, lines and labels in the SVG of a finished drawing.
import type { TextMeasurer } from '../contract/options.ts'
import { BOLD_BIT, MONOSPACE_BIT } from '../drawing/styleBits.ts'
import { parsePathData } from '../svg/polyline.ts'

export interface Area {
  left: number
  top: number
  right: number
  bottom: number
}

interface Element {
  id: string
  /** Position in the order in which elements are painted. */
  order: number
}

export interface Item extends Element {
  /** Bounds of the shape and the name together. For a group, the bounds of its frame. */
  area: Area
  /** The x and y coordinates of all corners in turn. */
  outline: readonly number[]
  names: Area[]
  isGroup: boolean
}

export interface Marker extends Area {
  /** Markers that look the same have the same `kind`. */
  kind: string
}

export interface Line extends Element {
  points: readonly number[]
  markers: Marker[]
  /** Whether the line is painted on top of all nodes, with a halo. */
  isAbove: boolean
}

export interface Label extends Element {
  letters: Area[]
  plate: Area
}

export interface ParsedDrawing {
  width: number
  height: number
  items: Item[]
  lines: Line[]
  labels: Label[]
  /** Copies of names that are painted on top of the lines. */
  namesAboveLines: Area[]
}

/** An element that hasn't been closed yet, with the attributes that its children inherit. */
interface OpenElement {
  classNames: string
  id: string
  order: number
  size: number
  isBold: boolean
  isMono: boolean
  x: number
  y: number
  /** Rotation in quarter turns. */
  turns: number
  anchor: string
  /** Number of shapes and letters before this element. All later ones belong to it when it is closed. */
  shapes: number
  letters: number
}

const TAG = /<(\/?)([a-z]+)([^>]*?)(\/?)>([^<]*)/gi
/**
 * How far letters extend above and below the baseline, as a fraction of the font size. Accents and descenders don't
 * count.
 */
const LETTER_HEIGHT = 0.72
const LETTER_DEPTH = 0.03

export function readDrawing(svg: string, measurer: TextMeasurer): ParsedDrawing {
  const drawing: ParsedDrawing = {
    width: 0,
    height: 0,
    items: [],
    lines: [],
    labels: [],
    namesAboveLines: [],
  }
  const open: OpenElement[] = []
  const shapes: { points: number[]; mark: string }[] = []
  const letters: Area[] = []
  let order = 0
  for (const [, closing, tag, attributes, isEmpty, text] of svg.matchAll(TAG)) {
    if (closing) close(open.pop()!)
    else {
      const read = (name: string) => attributes!.match(` ${name}="([^"]*)"`)?.[1]
      const number = (name: string) => Number(read(name) ?? 0)
      const parent = open.at(-1)
      const element = enter(parent, read)
      if (!parent) [drawing.width, drawing.height] = [number('width'), number('height')]
      // Skip the shapes of an icon: they have their own coordinate system, and the icon is inside its box anyway.
      const points = parent?.classNames === 'kiva-icon' ? undefined : shapePoints(tag!, read, number)
      if (points) {
        const isMark = element.classNames.includes('kiva-marker')
        const mark = isMark ? `${tag} ${points.length} ${read('fill') ?? ''}` : ''
        shapes.push({ points: transformPoints(points, element), mark })
      }
      const content = text!.replace(/&#?\w+;/g, '&')
      if ((tag === 'text' || tag === 'tspan') && content.trim()) {
        const [x, y] = [number('x'), number('y')]
        const style = (element.isBold ? BOLD_BIT : 0) | (element.isMono ? MONOSPACE_BIT : 0)
        const width = measurer.width(content, element.size, style)
        const left = x - (element.anchor === 'middle' ? width / 2 : element.anchor === 'end' ? width : 0)
        const corners = [
          left + 1,
          y - LETTER_HEIGHT * element.size,
          left + width - 1,
          y + LETTER_DEPTH * element.size,
        ]
        letters.push(areaOf(transformPoints(corners, element)))
      }
      if (isEmpty) close(element)
      else open.push(element)
    }
  }
  return drawing

  function enter(parent: OpenElement | undefined, read: (name: string) => string | undefined): OpenElement {
    const { x = 0, y = 0, turns = 0 } = parent ?? {}
    const transform = read('transform') ?? ''
    const [moveX = 0, moveY = 0] = (transform.match(/translate\(([^)]*)/)?.[1] ?? '')
      .split(/[ ,]/)
      .map(Number)
    const [angle = 0, aroundX = 0, aroundY = 0] = (transform.match(/rotate\(([^)]*)/)?.[1] ?? '')
      .split(/[ ,]/)
      .map(Number)
    const quarters = Math.round(angle / 90)
    const back = rotate(aroundX, aroundY, quarters)
    const moved = rotate(moveX + aroundX - back[0], moveY + aroundY - back[1], turns)
    return {
      classNames: read('class') ?? '',
      id: read('data-id') ?? '',
      order: order++,
      size: Number(read('font-size') ?? parent?.size ?? 16),
      isBold: (read('font-weight') ?? (parent?.isBold ? 'bold' : '')) !== '',
      isMono: (read('font-family') ?? (parent?.isMono ? '_fm' : '')).includes('_fm'),
      x: x + moved[0],
      y: y + moved[1],
      turns: turns + quarters,
      anchor: read('text-anchor') ?? parent?.anchor ?? '',
      shapes: shapes.length,
      letters: letters.length,
    }
  }
  function close(element: OpenElement): void {
    const { classNames, id, order } = element
    const inside = shapes.slice(element.shapes)
    const names = letters.slice(element.letters)
    const has = (kind: string) => classNames.split(' ').includes(kind)
    const isGroup = has('kiva-cluster')
    if (has('kiva-node') || has('kiva-note') || (isGroup && !has('kiva-lane') && !has('kiva-em-lane'))) {
      const outline = inside[0]?.points ?? []
      const all = isGroup ? outline : [...inside.flatMap(({ points }) => points), ...names.flatMap(corners)]
      drawing.items.push({ id, order, area: areaOf(all), outline, names, isGroup })
    } else if (has('kiva-edge') && inside.length > 0) {
      const markers = inside.flatMap(({ points, mark }) => (mark ? [{ ...areaOf(points), kind: mark }] : []))
      const isAbove = open.some(({ classNames }) => classNames.includes('kiva-passing'))
      drawing.lines.push({ id, order, points: inside[0]!.points, markers, isAbove })
    } else if (has('kiva-edge-label') && names.length > 0) {
      const all = [...inside.flatMap(({ points }) => points), ...names.flatMap(corners)]
      drawing.labels.push({ id, order, letters: names, plate: areaOf(all) })
    } else if (has('kiva-passed')) drawing.namesAboveLines.push(...names)
  }
}

const corners = ({ left, top, right, bottom }: Area) => [left, top, right, bottom]

function rotate(x: number, y: number, quarters: number): readonly [number, number] {
  const [cos, sin] = [
    Math.round(Math.cos((quarters * Math.PI) / 2)),
    Math.round(Math.sin((quarters * Math.PI) / 2)),
  ]
  return [x * cos - y * sin, x * sin + y * cos]
}

function transformPoints(points: readonly number[], { x, y, turns }: OpenElement): number[] {
  const transformed: number[] = []
  for (let at = 0; at + 1 < points.length; at += 2) {
    if (Number.isNaN(points[at]!)) continue
    const [toX, toY] = rotate(points[at]!, points[at + 1]!, turns)
    transformed.push(x + toX, y + toY)
  }
  return transformed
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

export function shapePoints(
  tag: string,
  readAttribute: (name: string) => string | undefined,
  readNumber: (name: string) => number,
): number[] | undefined {
  if (tag === 'path') return parsePathData(readAttribute('d') ?? '')
  if (tag === 'polygon' || tag === 'polyline')
    return (readAttribute('points') ?? '').split(/[ ,]+/).map(Number)
  if (tag === 'line') return [readNumber('x1'), readNumber('y1'), readNumber('x2'), readNumber('y2')]
  if (tag === 'rect') {
    const [x, y, w, h] = [readNumber('x'), readNumber('y'), readNumber('width'), readNumber('height')]
    return [x, y, x + w, y, x + w, y + h, x, y + h]
  }
  if (tag === 'circle' || tag === 'ellipse') {
    const [x, y] = [readNumber('cx'), readNumber('cy')]
    const [rx, ry] = [readNumber(tag === 'circle' ? 'r' : 'rx'), readNumber(tag === 'circle' ? 'r' : 'ry')]
    return Array.from({ length: 24 }, (_, at) => (at * Math.PI) / 12).flatMap(angle => [
      x + rx * Math.cos(angle),
      y + ry * Math.sin(angle),
    ])
  }
  return undefined
}
