// Finds text in a drawing that can't be read because it is covered, crossed by a line, or outside of the drawing.
import type { TextMeasurer } from '../contract/options.ts'
import { BOLD_BIT, MONOSPACE_BIT } from '../drawing/styleBits.ts'
import { shapePoints } from './readDrawing.ts'

/** The values a to f of an SVG transformation matrix. */
type Matrix = readonly [number, number, number, number, number, number]

interface OpenElement {
  tag: string
  matrix: Matrix
  fill: string
  stroke: string
  opacity: number
  size: number
  isBold: boolean
  isMono: boolean
  anchor: string
}

interface Shape {
  order: number
  /** The x and y coordinates of all points in turn. A closed shape ends with its first point. */
  points: readonly number[]
  isOpaque: boolean
  isLine: boolean
  bounds: Bounds
}

type Bounds = readonly [left: number, top: number, right: number, bottom: number]

interface Text {
  order: number
  text: string
  /** The four corners of the text, which may be rotated. */
  points: readonly number[]
  bounds: Bounds
}

const TAG = /<(\/?)([a-z]+)((?:[^>"]|"[^"]*")*?)(\/?)>([^<]*)/gi
/**
 * How far letters extend above and below the baseline, as a fraction of the font size. Accents and descenders don't
 * count.
 */
const [LETTER_HEIGHT, LETTER_DEPTH] = [0.7, 0]
/** How far texts may overlap on each side, in pixels. */
const TOUCH_TOLERANCE = 1
const HALO_WIDTH = 2
/** Text is still readable on top of lines in these colors, such as borders and grid lines. */
const FAINT_STROKES = new Set(['none', 'transparent', 'var(--_bg)', 'var(--_b)'])

/** `measurer` has to be the one that was used to create the drawing. */
export function textFaults(svg: string, measurer: TextMeasurer): string[] {
  const { texts, shapes, width, height } = readTexts(svg, measurer)
  const faults: string[] = []
  for (const [index, text] of texts.entries()) {
    const [left, top, right, bottom] = text.bounds
    if (
      left < -TOUCH_TOLERANCE ||
      top < -TOUCH_TOLERANCE ||
      right > width + TOUCH_TOLERANCE ||
      bottom > height + TOUCH_TOLERANCE
    )
      faults.push(`outside: ${text.text}`)
    for (const other of texts.slice(index + 1))
      if (isNear(text.bounds, other.bounds) && rectsOverlap(text.points, other.points))
        faults.push(`text on text: ${text.text}, ${other.text}`)
    const near = shapes.filter(shape => isNear(shape.bounds, text.bounds))
    const isHidden = (x: number, y: number, from: number, to: number) =>
      near.some(
        ({ order, isOpaque, points }) => isOpaque && order > from && order < to && isInside(points, x, y),
      )
    const [x, y] = [(left + right) / 2, (top + bottom) / 2]
    if (isHidden(x, y, text.order, Infinity)) faults.push(`covered: ${text.text}`)
    for (const { order, points, isLine } of near) {
      const crossing = isLine ? findCrossing(points, text.points) : undefined
      // A line that is drawn above this text may be hidden below the background of another text.
      const upTo = order < text.order ? text.order : Infinity
      if (crossing && !isHidden(...crossing, order, upTo)) {
        faults.push(`line through text: ${text.text} at ${crossing.map(Math.round)}`)
        break
      }
    }
  }
  return faults
}

function readTexts(svg: string, measurer: TextMeasurer) {
  const texts: Text[] = []
  const shapes: Shape[] = []
  const open: OpenElement[] = []
  /** The line of text that is being read, with its start position and its width so far. */
  let line = { x: 0, y: 0, width: 0, text: '', anchor: '', size: 16 }
  let [width, height, order] = [0, 0, 0]
  const endLine = ({ matrix, fill, stroke }: OpenElement) => {
    const { x, y, size, text } = line
    if (!text.trim()) return
    const left = x - (line.anchor === 'middle' ? line.width / 2 : line.anchor === 'end' ? line.width : 0)
    const isHalo = fill === 'none' && stroke !== 'none'
    const more = isHalo ? HALO_WIDTH : -TOUCH_TOLERANCE
    const [right, top, bottom] = [
      left + line.width + more,
      y - LETTER_HEIGHT * size - more,
      y + LETTER_DEPTH * size + more,
    ]
    const points = transformPoints([left - more, top, right, top, right, bottom, left - more, bottom], matrix)
    const bounds = boundsOf(points)
    if (isHalo) shapes.push({ order, points, bounds, isOpaque: true, isLine: false })
    else texts.push({ order, text, points, bounds })
    order++
    line = { ...line, text: '', width: 0 }
  }
  for (const [, closing, tag, attributes, isEmpty, content] of svg.matchAll(TAG)) {
    const attributeValues = new Map(
      Array.from(attributes!.matchAll(/([\w-]+)="([^"]*)"/g), ([, name, value]) => [name, value]),
    )
    for (const [, name, value] of (attributeValues.get('style') ?? '').matchAll(/([\w-]+):([^;]*)/g))
      attributeValues.set(name, value)
    const read = (name: string) =>
      name === 'd' ? toAbsolutePath(attributeValues.get(name) ?? '') : attributeValues.get(name)
    const number = (name: string) => Number(read(name) ?? 0)
    if (closing) {
      const closed = open.pop()!
      if (tag === 'text') endLine(closed)
    } else {
      const parent = open.at(-1)
      if (!parent) [width, height] = [number('width'), number('height')]
      const element: OpenElement = {
        tag: tag!,
        matrix: multiplyMatrices(parent?.matrix ?? [1, 0, 0, 1, 0, 0], matrixOf(read('transform') ?? '')),
        fill: read('fill') ?? parent?.fill ?? 'black',
        stroke: read('stroke') ?? parent?.stroke ?? 'none',
        opacity: Number(read('opacity') ?? 1) * Number(read('fill-opacity') ?? 1) * (parent?.opacity ?? 1),
        size: Number.parseFloat(read('font-size') ?? '') || (parent?.size ?? 16),
        isBold: (read('font-weight') ?? (parent?.isBold ? 'bold' : 'normal')) !== 'normal',
        isMono: (read('font-family') ?? (parent?.isMono ? '_fm' : '')).includes('_fm'),
        anchor: read('text-anchor') ?? parent?.anchor ?? 'start',
      }
      const isIcon = (tag === 'svg' && parent) || parent?.tag === 'icon'
      if (isIcon) element.tag = 'icon'
      const points = isIcon ? undefined : shapePoints(tag!, read, number)
      const isClosed = tag !== 'line' && tag !== 'polyline' && (tag !== 'path' || /z/i.test(read('d') ?? ''))
      const isOpaque = element.fill !== 'none' && element.fill !== 'transparent' && element.opacity > 0.6
      for (const piece of splitPieces(points ?? [])) {
        const all = transformPoints(isClosed ? [...piece, piece[0]!, piece[1]!] : piece, element.matrix)
        shapes.push({
          order,
          points: all,
          bounds: boundsOf(all),
          isOpaque,
          isLine: !FAINT_STROKES.has(element.stroke),
        })
      }
      order++
      if (read('x') !== undefined && (tag === 'text' || tag === 'tspan')) {
        if (tag === 'tspan') endLine(element)
        line = { ...line, x: number('x'), y: number('y'), anchor: element.anchor, size: element.size }
      }
      if (!isEmpty) open.push(element)
    }
    const currentElement = open.at(-1)
    if (content && (currentElement?.tag === 'text' || currentElement?.tag === 'tspan')) {
      const plainText = content.replace(/&#?\w+;/g, '&')
      line.text += plainText
      line.width += measurer.width(
        plainText,
        currentElement.size,
        (currentElement.isBold ? BOLD_BIT : 0) | (currentElement.isMono ? MONOSPACE_BIT : 0),
      )
    }
  }
  return { texts, shapes, width, height }
}

/** Splits points into connected lines. Between two lines, the coordinates are NaN. */
function splitPieces(points: readonly number[]): number[][] {
  const pieces: number[][] = [[]]
  for (const each of points) {
    if (!Number.isNaN(each)) pieces.at(-1)!.push(each)
    else if (pieces.at(-1)!.length > 0) pieces.push([])
  }
  return pieces.filter(piece => piece.length > 2)
}

/** Converts relative commands in path data to absolute ones. */
function toAbsolutePath(d: string): string {
  if (!/[a-df-y]/.test(d)) return d
  let [x, y, startX, startY] = [0, 0, 0, 0]
  let path = ''
  for (const [, command, inside] of d.matchAll(/([A-DF-Z])([^A-DF-Z]*)/gi)) {
    const numbers = Array.from(inside!.matchAll(/-?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?/gi), Number)
    const kind = command!.toUpperCase()
    const size = { H: 1, V: 1, C: 6, Q: 4, A: 7, Z: 1 }[kind] ?? 2
    for (let at = 0; at < numbers.length; at += size) {
      const [fromX, fromY] = command === kind ? [0, 0] : [x, y]
      for (let i = at; i < at + size; i++) {
        const isAcross = kind === 'A' ? i === at + 5 : kind !== 'V' && (i - at) % 2 === 0
        if (kind !== 'A' || i >= at + 5) numbers[i]! += isAcross ? fromX : fromY
      }
      if (kind !== 'V') x = numbers[at + size - (kind === 'H' ? 1 : 2)]!
      if (kind !== 'H') y = numbers[at + size - 1]!
      if (kind === 'M' && at === 0) [startX, startY] = [x, y]
    }
    if (kind === 'Z') [x, y] = [startX, startY]
    path += kind + numbers.join(' ')
  }
  return path
}

function matrixOf(transform: string): Matrix {
  let matrix: Matrix = [1, 0, 0, 1, 0, 0]
  for (const [, name, inside] of transform.matchAll(/(\w+)\(([^)]*)\)/g)) {
    const [a = 0, b = 0, c = 0] = inside!.split(/[ ,]+/).map(Number)
    if (name === 'translate') matrix = multiplyMatrices(matrix, [1, 0, 0, 1, a, b])
    else if (name === 'scale') matrix = multiplyMatrices(matrix, [a, 0, 0, b || a, 0, 0])
    else if (name === 'rotate') {
      const [cos, sin] = [Math.cos((a * Math.PI) / 180), Math.sin((a * Math.PI) / 180)]
      const turned: Matrix = [cos, sin, -sin, cos, b - b * cos + c * sin, c - b * sin - c * cos]
      matrix = multiplyMatrices(matrix, turned)
    }
  }
  return matrix
}

function multiplyMatrices([a, b, c, d, e, f]: Matrix, [a2, b2, c2, d2, e2, f2]: Matrix): Matrix {
  return [
    ...([a * a2 + c * b2, b * a2 + d * b2, a * c2 + c * d2, b * c2 + d * d2] as const),
    ...([a * e2 + c * f2 + e, b * e2 + d * f2 + f] as const),
  ]
}

function transformPoints(points: readonly number[], [a, b, c, d, e, f]: Matrix): number[] {
  const transformed: number[] = []
  for (let at = 0; at + 1 < points.length; at += 2)
    transformed.push(a * points[at]! + c * points[at + 1]! + e, b * points[at]! + d * points[at + 1]! + f)
  return transformed
}

function boundsOf(points: readonly number[]): Bounds {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  for (let at = 0; at < points.length; at += 2) {
    const [x, y] = [points[at]!, points[at + 1]!]
    if (x < left) left = x
    if (x > right) right = x
    if (y < top) top = y
    if (y > bottom) bottom = y
  }
  return [left, top, right, bottom]
}

const isNear = (a: Bounds, b: Bounds) => a[0] <= b[2] && b[0] <= a[2] && a[1] <= b[3] && b[1] <= a[3]

/** Whether two rectangles overlap, even if they are rotated. They don't if a side of one of them separates them. */
function rectsOverlap(a: readonly number[], b: readonly number[]): boolean {
  return [a, b].every(box =>
    [0, 2].every(at => {
      const [x, y] = [box[at + 2]! - box[at]!, box[at + 3]! - box[at + 1]!]
      const along = (points: readonly number[]) =>
        [0, 2, 4, 6].map(corner => points[corner]! * x + points[corner + 1]! * y)
      const [first, second] = [along(a), along(b)]
      return Math.max(...first) > Math.min(...second) && Math.max(...second) > Math.min(...first)
    }),
  )
}

function isInside(points: readonly number[], x: number, y: number): boolean {
  let inside = false
  for (let at = 0; at + 3 < points.length; at += 2) {
    const [x1, y1, x2, y2] = [points[at]!, points[at + 1]!, points[at + 2]!, points[at + 3]!]
    if (y1 > y !== y2 > y && x < x1 + ((x2 - x1) * (y - y1)) / (y2 - y1)) inside = !inside
  }
  return inside
}

/**
 * Returns the middle of the part of a line that is inside a rectangle, or undefined if the line doesn't cross the
 * rectangle.
 */
function findCrossing(line: readonly number[], box: readonly number[]): [number, number] | undefined {
  const [ux, uy] = [box[2]! - box[0]!, box[3]! - box[1]!]
  const [vx, vy] = [box[6]! - box[0]!, box[7]! - box[1]!]
  const [u, v] = [ux * ux + uy * uy, vx * vx + vy * vy]
  for (let at = 0; at + 3 < line.length; at += 2) {
    const [x1, y1, x2, y2] = [line[at]!, line[at + 1]!, line[at + 2]!, line[at + 3]!]
    let [from, to] = [0, 1]
    for (const [x, y, size] of [
      [ux, uy, u],
      [vx, vy, v],
    ] as const) {
      const [start, end] = [x1, x2].map(
        (each, i) => ((each - box[0]!) * x + ([y1, y2][i]! - box[1]!) * y) / size,
      )
      const [near, far] = [(0 - start!) / (end! - start!), (1 - start!) / (end! - start!)]
      if (end === start) {
        if (start! <= 0 || start! >= 1) to = -1
      } else {
        from = Math.max(from, Math.min(near, far))
        to = Math.min(to, Math.max(near, far))
      }
    }
    const middle = (from + to) / 2
    if (to > from) return [x1 + (x2 - x1) * middle, y1 + (y2 - y1) * middle]
  }
  return undefined
}
