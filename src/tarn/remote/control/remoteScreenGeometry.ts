// Converts between points on the phone and points on the remote screen. The stage is the area of the phone that shows
// the remote picture. Invalid numbers still lead to a valid point.

export interface Size {
  readonly width: number
  readonly height: number
}

export interface Point {
  readonly x: number
  readonly y: number
}

/** Size and position of the complete remote picture in the stage, before any zoom. */
export interface FittedFrame extends Size {
  readonly offsetX: number
  readonly offsetY: number
}

/** A point on the remote screen, in pixels and as fractions of the width and height. */
export interface RemotePoint extends Point {
  readonly normX: number
  readonly normY: number
  /** False for a touch outside the picture. The point is then the nearest one on the picture's edge. */
  readonly inside: boolean
}

export interface ViewTransform {
  readonly zoom: number
  readonly panX: number
  readonly panY: number
}

/** The part of the desktop that a screenshot shows, in the desktop's own points. */
export interface CaptureRect extends Point, Size {}

export const MIN_ZOOM = 1
export const MAX_ZOOM = 4
export const ELASTIC_OVERSCROLL_MAX_PX = 44
export const ELASTIC_OVERSCROLL_FACTOR = 0.35
export const DEFAULT_CAPTURE_RECT: CaptureRect = { x: 0, y: 0, width: 1280, height: 800 }

/** Up to this zoom, the picture counts as unzoomed and can't be moved. */
const UNZOOMED_LIMIT = 1.01
const UNZOOMED: ViewTransform = { zoom: 1, panX: 0, panY: 0 }
const NO_FRAME: FittedFrame = { width: 0, height: 0, offsetX: 0, offsetY: 0 }

export function clampUnit(fraction: number): number {
  return Number.isFinite(fraction) ? clamp(fraction, 0, 1) : 0
}

/**
 * Converts fractions of a rectangle's width and height to a pixel. The fraction 1 stands for the last pixel: in a width
 * of 100, that is pixel 99.
 */
export function denormalizePoint(
  { normX, normY }: { normX: number; normY: number },
  { x = 0, y = 0, width, height }: Partial<Point> & Size,
): Point {
  return { x: pixelAt(normX, x, width), y: pixelAt(normY, y, height) }
}

function pixelAt(share: number, origin: number, length: number): number {
  const size = isPositive(length) ? length : 1
  const last = Math.max(0, Math.round(size) - 1)
  const start = Number.isFinite(origin) ? Math.round(origin) : 0
  return Math.max(0, start + clamp(Math.round(clampUnit(share) * size), 0, last))
}

export function computeFittedFrame(container: Size, content: Size): FittedFrame {
  if (![container.width, container.height, content.width, content.height].every(isPositive)) return NO_FRAME
  const scale = Math.min(container.width / content.width, container.height / content.height)
  const [width, height] = [content.width * scale, content.height * scale]
  return { width, height, offsetX: (container.width - width) / 2, offsetY: (container.height - height) / 2 }
}

/**
 * Returns how far the zoomed picture can move until its edge meets the edge of the stage. Empty space around the
 * picture counts as part of it.
 */
export function panBounds({ width, height }: Size, zoom: number): { maxX: number; maxY: number } {
  const spare = zoom > UNZOOMED_LIMIT && isPositive(width) && isPositive(height) ? (zoom - 1) / 2 : 0
  return { maxX: width * spare || 0, maxY: height * spare || 0 }
}

export function clampPan(pan: Point, stage: Size, zoom: number): Point {
  return elasticClampPan(pan, stage, zoom, 0)
}

/**
 * Limits how far the picture can be dragged. Beyond its bounds, it follows the finger more slowly, and moves at most
 * `overscroll` further.
 */
export function elasticClampPan(
  pan: Point,
  stage: Size,
  zoom: number,
  overscroll = ELASTIC_OVERSCROLL_MAX_PX,
): Point {
  const { maxX, maxY } = panBounds(stage, zoom)
  if (maxX === 0 && maxY === 0) return { x: 0, y: 0 }
  return { x: dampOverscroll(pan.x, maxX, overscroll), y: dampOverscroll(pan.y, maxY, overscroll) }
}

function dampOverscroll(value: number, limit: number, overscroll: number): number {
  const beyond = Math.abs(value) - limit
  if (beyond <= 0) return value
  return Math.sign(value) * (limit + Math.min(overscroll, beyond * ELASTIC_OVERSCROLL_FACTOR))
}

export interface PinchGesture {
  startZoom: number
  nextZoom: number
  startPan: Point
  startMidpoint: Point
  currentMidpoint: Point
}

/**
 * Calculates zoom and position during a pinch. The point of the picture that was between the fingers at the start stays
 * between them.
 */
export function computePinchTransform(pinch: PinchGesture, stage: Size): { zoom: number; pan: Point } {
  const { startPan, startMidpoint: from, currentMidpoint: to } = pinch
  const zoom = clamp(pinch.nextZoom, MIN_ZOOM, MAX_ZOOM)
  if (zoom <= UNZOOMED_LIMIT) return { zoom: 1, pan: { x: 0, y: 0 } }
  const [centerX, centerY] = [stage.width / 2, stage.height / 2]
  const growth = zoom / clamp(pinch.startZoom, MIN_ZOOM, MAX_ZOOM)
  const pan = {
    x: to.x - centerX - (from.x - centerX - startPan.x) * growth,
    y: to.y - centerY - (from.y - centerY - startPan.y) * growth,
  }
  return { zoom, pan: elasticClampPan(pan, stage, zoom) }
}

export function normToRemotePoint(normalizedX: number, normalizedY: number, remoteSize: Size): RemotePoint {
  const norm = { normX: clampUnit(normalizedX), normY: clampUnit(normalizedY) }
  return { ...denormalizePoint(norm, remoteSize), ...norm, inside: true }
}

export function mapPointToRemote(
  x: number,
  y: number,
  stage: Size,
  remoteSize: Size,
  view = UNZOOMED,
): RemotePoint {
  const frame = computeFittedFrame(stage, remoteSize)
  if (frame.width === 0) return { x: 0, y: 0, normX: 0, normY: 0, inside: false }
  const zoom = Math.max(1, view.zoom)
  const [centerX, centerY] = [stage.width / 2, stage.height / 2]
  const shareX = (centerX + (x - centerX - view.panX) / zoom - frame.offsetX) / frame.width
  const shareY = (centerY + (y - centerY - view.panY) / zoom - frame.offsetY) / frame.height
  const inside = shareX >= 0 && shareX <= 1 && shareY >= 0 && shareY <= 1
  return { ...normToRemotePoint(shareX, shareY, remoteSize), inside }
}

/**
 * Returns where a point of the remote screen appears on the stage. The coordinates of `cursor` are fractions from 0 to
 * 1.
 */
export function projectCursorToStage(cursor: Point, stage: Size, remoteSize: Size, view = UNZOOMED): Point {
  const frame = computeFittedFrame(stage, remoteSize)
  const [centerX, centerY] = [stage.width / 2, stage.height / 2]
  if (frame.width === 0) return { x: centerX, y: centerY }
  const zoom = Math.max(1, view.zoom)
  return {
    x: centerX + view.panX + (frame.offsetX + clampUnit(cursor.x) * frame.width - centerX) * zoom,
    y: centerY + view.panY + (frame.offsetY + clampUnit(cursor.y) * frame.height - centerY) * zoom,
  }
}

/**
 * Converts a point in a screenshot to a point of the desktop. The screenshot may show a single window on any display.
 */
export function mapDesktopPoint(imagePoint: { normX: number; normY: number }, capture: CaptureRect): Point {
  return denormalizePoint(imagePoint, capture)
}

/**
 * Windows may extend this many pixels beyond their display. Touches there are accepted, and the computer clicks at the
 * edge of the display.
 */
const MAX_WINDOW_OVERHANG = 16

/**
 * True for points to the left of the main display or above it. The computer can't click there, and would click at the
 * edge of the display instead.
 */
export function isOffMainDisplay(point: { normX: number; normY: number }, { x, y, ...size }: CaptureRect) {
  const pixel = denormalizePoint(point, size)
  return x + pixel.x < -MAX_WINDOW_OVERHANG || y + pixel.y < -MAX_WINDOW_OVERHANG
}

/** What the computer reports about a screenshot: its size in pixels, and the part of the screen that it shows. */
interface DesktopCapture {
  screenshot?: Size & { scale?: number; region?: Point & Size }
  screenSize?: Size & { scale?: number }
}

export function resolveDesktopCaptureRect({ screenshot, screenSize }: DesktopCapture): CaptureRect {
  const region = screenshot?.region
  if (region && isPositive(region.width) && isPositive(region.height)) {
    return { ...region, x: finiteOrZero(region.x), y: finiteOrZero(region.y) }
  }
  if (screenshot && isPositive(screenshot.width) && isPositive(screenshot.height)) {
    // A display with a scale of 2 has two pixels per point, and clicks are sent in points.
    const scale = [screenshot.scale, screenSize?.scale].find(isPositive) ?? 1
    return {
      x: 0,
      y: 0,
      width: Math.max(1, Math.round(screenshot.width / scale)),
      height: Math.max(1, Math.round(screenshot.height / scale)),
    }
  }
  if (screenSize && isPositive(screenSize.width) && isPositive(screenSize.height)) {
    return { x: 0, y: 0, width: screenSize.width, height: screenSize.height }
  }
  return DEFAULT_CAPTURE_RECT
}

/** Delays before the next screenshot, by the number of failures since the last success: 0, 1, 2, and 3 or more. */
const DESKTOP_POLL_DELAYS_MS = [280, 1000, 2500, 5000] as const

export function nextDesktopPollDelayMs(failureCount: number): number {
  return DESKTOP_POLL_DELAYS_MS[clamp(Math.floor(finiteOrZero(failureCount)), 0, 3)]!
}

function isPositive(value: number | undefined): value is number {
  return value !== undefined && Number.isFinite(value) && value > 0
}

const finiteOrZero = (value: number) => (Number.isFinite(value) ? value : 0)

const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value))
