// Calculates where lines meet boxes and the outlines inside them.
import { cylinderLidRadius } from '../../shapes/shapeGeometry.ts'
import type { C4Box } from './boxes.ts'
import { horizontalCylinderCapWidth, PERSON_HEAD_HEIGHT } from './measureC4Elements.ts'

/**
 * Returns where a line enters a box, as a fraction from 0 (start of the line) to 1 (end). Returns Infinity if it misses
 * the box.
 */
export function segmentBoxHit(
  minX: number,
  minY: number,
  maxX: number,
  maxY: number,
  x: number,
  y: number,
  dx: number,
  dy: number,
): number {
  let enter = 0
  let leave = 1
  if (dx === 0) {
    if (x < minX || x > maxX) return Number.POSITIVE_INFINITY
  } else {
    const a = (minX - x) / dx
    const b = (maxX - x) / dx
    enter = Math.max(enter, Math.min(a, b))
    leave = Math.min(leave, Math.max(a, b))
  }
  if (dy === 0) {
    if (y < minY || y > maxY) return Number.POSITIVE_INFINITY
  } else {
    const a = (minY - y) / dy
    const b = (maxY - y) / dy
    enter = Math.max(enter, Math.min(a, b))
    leave = Math.min(leave, Math.max(a, b))
  }
  return enter <= leave ? enter : Number.POSITIVE_INFINITY
}

function ellipseHit(
  cx: number,
  cy: number,
  rx: number,
  ry: number,
  [x0, y0, x1, y1]: readonly [number, number, number, number],
): number {
  const px = (x0 - cx) / rx
  const py = (y0 - cy) / ry
  const dx = (x1 - x0) / rx
  const dy = (y1 - y0) / ry
  const a = dx * dx + dy * dy
  const b = 2 * (px * dx + py * dy)
  const c = px * px + py * py - 1
  const root = b * b - 4 * a * c
  if (a === 0 || root < 0) return Number.POSITIVE_INFINITY
  const hit = (-b - Math.sqrt(root)) / (2 * a)
  if (hit >= 0 && hit <= 1) return hit
  return c <= 0 ? 0 : Number.POSITIVE_INFINITY
}

/**
 * Like `segmentBoxHit`, but for the outline that is drawn inside the box. Returns 0 for a line that starts inside the
 * outline.
 */
export function c4OutlineHit(box: C4Box, startX: number, startY: number, endX: number, endY: number): number {
  const { form, x, y, w, h } = box
  const line = [startX, startY, endX, endY] as const
  const boxHit = (left: number, top: number, right: number, bottom: number) =>
    segmentBoxHit(left, top, right, bottom, startX, startY, endX - startX, endY - startY)
  if (form === 'person')
    return Math.min(
      boxHit(x, y + PERSON_HEAD_HEIGHT, x + w, y + h),
      ellipseHit(x + w / 2, y + 14, 13, 13, line),
    )
  if (form === 'cyl') {
    const rim = cylinderLidRadius(w)
    return Math.min(
      boxHit(x, y + rim, x + w, y + h - rim),
      ellipseHit(x + w / 2, y + rim, w / 2, rim, line),
      ellipseHit(x + w / 2, y + h - rim, w / 2, rim, line),
    )
  }
  if (form === 'h-cyl') {
    const cap = horizontalCylinderCapWidth(h)
    return Math.min(
      boxHit(x + cap, y, x + w - cap, y + h),
      ellipseHit(x + cap, y + h / 2, cap, h / 2, line),
      ellipseHit(x + w - cap, y + h / 2, cap, h / 2, line),
    )
  }
  return boxHit(x, y, x + w, y + h)
}

/** Whether a line crosses or touches a box. */
export function polylineHitsBox(
  points: readonly number[],
  minX: number,
  minY: number,
  maxX: number,
  maxY: number,
): boolean {
  for (let at = 0; at + 4 <= points.length; at += 2) {
    const x0 = points[at]!
    const y0 = points[at + 1]!
    const x1 = points[at + 2]!
    const y1 = points[at + 3]!
    // Most segments are far away, so exclude them first.
    if ((x0 < minX && x1 < minX) || (x0 > maxX && x1 > maxX)) continue
    if ((y0 < minY && y1 < minY) || (y0 > maxY && y1 > maxY)) continue
    if (segmentBoxHit(minX, minY, maxX, maxY, x0, y0, x1 - x0, y1 - y0) <= 1) return true
  }
  return false
}

export function boxContains(outerBox: C4Box, innerBox: C4Box): boolean {
  return (
    outerBox.x <= innerBox.x &&
    outerBox.y <= innerBox.y &&
    outerBox.x + outerBox.w >= innerBox.x + innerBox.w &&
    outerBox.y + outerBox.h >= innerBox.y + innerBox.h
  )
}
