// Draws blocks in the shape of an arrow, which may point in several directions.
import { polygonOutline } from '../../shapes/shapeSvgElements.ts'

export const ARROW_RIGHT_BIT = 1
export const ARROW_LEFT_BIT = 2
export const ARROW_UP_BIT = 4
export const ARROW_DOWN_BIT = 8
const HORIZONTAL = ARROW_RIGHT_BIT + ARROW_LEFT_BIT
const VERTICAL = ARROW_UP_BIT + ARROW_DOWN_BIT

const BITS_BY_WORD = new Map([
  ['right', ARROW_RIGHT_BIT],
  ['left', ARROW_LEFT_BIT],
  ['up', ARROW_UP_BIT],
  ['down', ARROW_DOWN_BIT],
  ['x', HORIZONTAL],
  ['y', VERTICAL],
])

const MAX_HEAD_LENGTH = 20
/** How much narrower the shaft is than the head, on each side. */
export const ARROW_SHAFT_INSET = 7
/**
 * An arrow that points both horizontally and vertically has small heads. These are their length and half of their
 * width.
 */
const SMALL_HEAD_LENGTH = 12
const SMALL_HEAD_HALF_WIDTH = 10

/** Combines words such as "left" to a bit mask. Ignores unknown words. */
export function blockArrowDirections(directionWords: readonly string[] = []): number {
  return directionWords.reduce((mask, word) => mask | (BITS_BY_WORD.get(word.trim()) ?? 0), 0)
}

/**
 * Returns "level" for an arrow that only points left or right, and "upright" for one that only points up or down. All
 * others, including those without a direction, are boxes.
 */
export function blockArrowOrientation(directionMask: number): 'level' | 'upright' | 'box' {
  if (directionMask && !(directionMask & VERTICAL)) return 'level'
  return directionMask && !(directionMask & HORIZONTAL) ? 'upright' : 'box'
}

const countBit = (mask: number, bit: number) => (mask & bit ? 1 : 0)

/** Returns the size of an arrow around this label, and how far the label moves away from the heads. */
export function blockArrowShape(directionMask: number, labelWidth: number, labelHeight: number) {
  const [right, left, up, down] = [
    countBit(directionMask, ARROW_RIGHT_BIT),
    countBit(directionMask, ARROW_LEFT_BIT),
    countBit(directionMask, ARROW_UP_BIT),
    countBit(directionMask, ARROW_DOWN_BIT),
  ]
  const orientation = blockArrowOrientation(directionMask)
  if (orientation === 'level') {
    const h = Math.max(labelHeight + 8, 14) + 2 * ARROW_SHAFT_INSET
    const head = Math.min(h / 2, MAX_HEAD_LENGTH)
    const w = Math.max(labelWidth + 12, 16) + head * (left + right)
    return { w, h, dx: ((left - right) * head) / 2, dy: 0 }
  }
  if (orientation === 'upright') {
    const w = Math.max(labelWidth + 16, 14) + 2 * ARROW_SHAFT_INSET
    const head = Math.min(w / 2, MAX_HEAD_LENGTH)
    const h = Math.max(labelHeight + 8, 16) + head * (up + down)
    return { w, h, dx: 0, dy: ((up - down) * head) / 2 }
  }
  return {
    w: Math.max(labelWidth + 16, 24) + SMALL_HEAD_LENGTH * (left + right),
    h: Math.max(labelHeight + 8, 24) + SMALL_HEAD_LENGTH * (up + down),
    dx: ((left - right) * SMALL_HEAD_LENGTH) / 2,
    dy: ((up - down) * SMALL_HEAD_LENGTH) / 2,
  }
}

export function blockArrowPolygon(directionMask: number, w: number, h: number, attrs: string): string {
  return polygonOutline(arrowCorners(directionMask, w / 2, h / 2), ` stroke-linejoin="round"${attrs}`)
}

function arrowCorners(mask: number, x: number, y: number): number[] {
  const orientation = blockArrowOrientation(mask)
  const cornersIf = (bit: number, ...corners: number[]) => (mask & bit ? corners : [])
  const head =
    orientation === 'box' ? SMALL_HEAD_LENGTH : Math.min(orientation === 'level' ? y : x, MAX_HEAD_LENGTH)
  const left = -x + (mask & ARROW_LEFT_BIT ? head : 0)
  const right = x - (mask & ARROW_RIGHT_BIT ? head : 0)
  const top = -y + (mask & ARROW_UP_BIT ? head : 0)
  const bottom = y - (mask & ARROW_DOWN_BIT ? head : 0)
  if (orientation === 'level') {
    const half = y - ARROW_SHAFT_INSET
    return [
      ...[left, -half, right, -half],
      ...cornersIf(ARROW_RIGHT_BIT, right, -y, x, 0, right, y),
      ...[right, half, left, half],
      ...cornersIf(ARROW_LEFT_BIT, left, y, -x, 0, left, -y),
    ]
  }
  if (orientation === 'upright') {
    const half = x - ARROW_SHAFT_INSET
    return [
      ...[half, top, half, bottom],
      ...cornersIf(ARROW_DOWN_BIT, x, bottom, 0, y, -x, bottom),
      ...[-half, bottom, -half, top],
      ...cornersIf(ARROW_UP_BIT, -x, top, 0, -y, x, top),
    ]
  }
  const [middleX, middleY] = [(left + right) / 2, (top + bottom) / 2]
  const [halfX, halfY] = [
    Math.min(SMALL_HEAD_HALF_WIDTH, (right - left) / 2),
    Math.min(SMALL_HEAD_HALF_WIDTH, (bottom - top) / 2),
  ]
  return [
    ...[left, top],
    ...cornersIf(ARROW_UP_BIT, middleX - halfX, top, middleX, -y, middleX + halfX, top),
    ...[right, top],
    ...cornersIf(ARROW_RIGHT_BIT, right, middleY - halfY, x, middleY, right, middleY + halfY),
    ...[right, bottom],
    ...cornersIf(ARROW_DOWN_BIT, middleX + halfX, bottom, middleX, y, middleX - halfX, bottom),
    ...[left, bottom],
    ...cornersIf(ARROW_LEFT_BIT, left, middleY + halfY, -x, middleY, left, middleY - halfY),
  ]
}
