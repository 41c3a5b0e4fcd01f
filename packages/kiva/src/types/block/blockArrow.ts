// Blocks in the form of an arrow, which may point to several sides at once.
import { polygonOutline } from '../../shapes/outlines.ts'

export const RIGHT = 1
export const LEFT = 2
export const UP = 4
export const DOWN = 8
const LEVEL = RIGHT + LEFT
const UPRIGHT = UP + DOWN

const BITS = new Map([
  ['right', RIGHT],
  ['left', LEFT],
  ['up', UP],
  ['down', DOWN],
  ['x', LEVEL],
  ['y', UPRIGHT],
])

const LONGEST_HEAD = 20
/** How much thinner the shaft is than the head, on each side. */
export const SHAFT_INSET = 7
/** The small heads of an arrow that points along both axes. */
const NOTCH = 12
const NOTCH_HALF = 10

export function blockArrowDirections(words: readonly string[] = []): number {
  return words.reduce((mask, word) => mask | (BITS.get(word.trim()) ?? 0), 0)
}

/** An arrow along both axes, or along none, is a box. */
export function arrowAxis(mask: number): 'level' | 'upright' | 'box' {
  if (mask && !(mask & UPRIGHT)) return 'level'
  return mask && !(mask & LEVEL) ? 'upright' : 'box'
}

const has = (mask: number, bit: number) => (mask & bit ? 1 : 0)

/** Its size around a label, and how far the label moves away from the heads. */
export function blockArrowShape(mask: number, labelWidth: number, labelHeight: number) {
  const [right, left, up, down] = [has(mask, RIGHT), has(mask, LEFT), has(mask, UP), has(mask, DOWN)]
  const axis = arrowAxis(mask)
  if (axis === 'level') {
    const h = Math.max(labelHeight + 8, 14) + 2 * SHAFT_INSET
    const head = Math.min(h / 2, LONGEST_HEAD)
    const w = Math.max(labelWidth + 12, 16) + head * (left + right)
    return { w, h, dx: ((left - right) * head) / 2, dy: 0 }
  }
  if (axis === 'upright') {
    const w = Math.max(labelWidth + 16, 14) + 2 * SHAFT_INSET
    const head = Math.min(w / 2, LONGEST_HEAD)
    const h = Math.max(labelHeight + 8, 16) + head * (up + down)
    return { w, h, dx: 0, dy: ((up - down) * head) / 2 }
  }
  return {
    w: Math.max(labelWidth + 16, 24) + NOTCH * (left + right),
    h: Math.max(labelHeight + 8, 24) + NOTCH * (up + down),
    dx: ((left - right) * NOTCH) / 2,
    dy: ((up - down) * NOTCH) / 2,
  }
}

export function blockArrowPolygon(mask: number, w: number, h: number, attrs: string): string {
  return polygonOutline(arrowCorners(mask, w / 2, h / 2), ` stroke-linejoin="round"${attrs}`)
}

function arrowCorners(mask: number, x: number, y: number): number[] {
  const axis = arrowAxis(mask)
  const when = (bit: number, ...corners: number[]) => (mask & bit ? corners : [])
  const head = axis === 'box' ? NOTCH : Math.min(axis === 'level' ? y : x, LONGEST_HEAD)
  const left = -x + (mask & LEFT ? head : 0)
  const right = x - (mask & RIGHT ? head : 0)
  const top = -y + (mask & UP ? head : 0)
  const bottom = y - (mask & DOWN ? head : 0)
  if (axis === 'level') {
    const half = y - SHAFT_INSET
    return [
      ...[left, -half, right, -half],
      ...when(RIGHT, right, -y, x, 0, right, y),
      ...[right, half, left, half],
      ...when(LEFT, left, y, -x, 0, left, -y),
    ]
  }
  if (axis === 'upright') {
    const half = x - SHAFT_INSET
    return [
      ...[half, top, half, bottom],
      ...when(DOWN, x, bottom, 0, y, -x, bottom),
      ...[-half, bottom, -half, top],
      ...when(UP, -x, top, 0, -y, x, top),
    ]
  }
  const [middleX, middleY] = [(left + right) / 2, (top + bottom) / 2]
  const [halfX, halfY] = [Math.min(NOTCH_HALF, (right - left) / 2), Math.min(NOTCH_HALF, (bottom - top) / 2)]
  return [
    ...[left, top],
    ...when(UP, middleX - halfX, top, middleX, -y, middleX + halfX, top),
    ...[right, top],
    ...when(RIGHT, right, middleY - halfY, x, middleY, right, middleY + halfY),
    ...[right, bottom],
    ...when(DOWN, middleX + halfX, bottom, middleX, y, middleX - halfX, bottom),
    ...[left, bottom],
    ...when(LEFT, left, middleY + halfY, -x, middleY, left, middleY - halfY),
  ]
}
