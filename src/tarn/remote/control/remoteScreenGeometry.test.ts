/*
 * Checks the conversions between touches on the phone, pixels of the remote picture and points of
 * the desktop, using sizes whose results can be worked out by hand. Mapping to the remote screen
 * and projecting back must undo each other, so several tests run one through the other. The rest
 * covers the limits for panning, the choice of the captured area and the delays between
 * screenshots.
 */
import { expect, test } from 'vitest'
import {
  clampPan,
  computeFittedFrame,
  computePinchTransform,
  DEFAULT_CAPTURE_RECT,
  denormalizePoint,
  elasticClampPan,
  mapDesktopPoint,
  mapPointToRemote,
  nextDesktopPollDelayMs,
  projectCursorToStage,
  resolveDesktopCaptureRect,
} from './remoteScreenGeometry'

const PHONE = { width: 390, height: 700 }
const SCREEN = { width: 1280, height: 800 }

test('fits the complete remote picture into the stage, and maps its far edge to its last pixel', () => {
  // The width limits the scale: 390 / 1280 is less than 700 / 800. The height becomes 243.75, and
  // half of the remaining 456.25 goes above the picture.
  expect(computeFittedFrame(PHONE, SCREEN)).toEqual({
    width: 390,
    height: 243.75,
    offsetX: 0,
    offsetY: 228.125,
  })
  expect(denormalizePoint({ normX: 1, normY: 1 }, SCREEN)).toEqual({ x: 1279, y: 799 })
  expect(denormalizePoint({ normX: 0.5, normY: Number.NaN }, { width: 3, height: 0 })).toEqual({ x: 2, y: 0 })
  // The picture ends at 228.125 + 243.75 = 471.875, so a touch at 650 is moved to its lower edge.
  expect(mapPointToRemote(195, 650, PHONE, SCREEN)).toMatchObject({ y: 799, normY: 1, inside: false })
  expect(mapPointToRemote(9, 9, PHONE, { width: 0, height: 0 })).toMatchObject({ x: 0, y: 0, inside: false })
})

test('maps points from the stage to the remote screen and back, at every zoom and position', () => {
  for (const view of [undefined, { zoom: 1.7, panX: -31, panY: 12 }, { zoom: 4, panX: 500, panY: -300 }]) {
    const { normX, normY, inside } = mapPointToRemote(201.5, 340.25, PHONE, SCREEN, view)
    const back = projectCursorToStage({ x: normX, y: normY }, PHONE, SCREEN, view)
    // A point outside the picture has been moved to its edge, so it can't lead back to the touch.
    if (!inside) continue
    expect(back.x).toBeCloseTo(201.5, 6)
    expect(back.y).toBeCloseTo(340.25, 6)
  }
})

test('during a pinch, the same point of the picture stays between the fingers', () => {
  const [from, to] = [
    { x: 120, y: 320 },
    { x: 140, y: 300 },
  ]
  const startPan = { x: 10, y: -5 }
  const pinched = mapPointToRemote(from.x, from.y, PHONE, SCREEN, { zoom: 1.5, panX: 10, panY: -5 })
  const { zoom, pan } = computePinchTransform(
    { startZoom: 1.5, nextZoom: 2.6, startPan, startMidpoint: from, currentMidpoint: to },
    PHONE,
  )
  const now = projectCursorToStage({ x: pinched.normX, y: pinched.normY }, PHONE, SCREEN, {
    zoom,
    panX: pan.x,
    panY: pan.y,
  })
  // The new pan is about (92, -7), well within the bounds of 312 and 560. Beyond them, damping
  // would let the point slip away from the fingers.
  expect(Math.hypot(now.x - to.x, now.y - to.y)).toBeLessThan(0.001)
})

test('a finger can move the picture slightly beyond its edge, but it never stays there', () => {
  const stage = { width: 400, height: 800 }
  expect(clampPan({ x: 300, y: -500 }, stage, 2)).toEqual({ x: 200, y: -400 })
  // At zoom 2 the bound is 400 / 2 = 200. The 100 beyond it count as 35. In the next case, 200
  // beyond would count as 70, but 44 is the maximum.
  expect(elasticClampPan({ x: 300, y: 0 }, stage, 2)).toEqual({ x: 235, y: 0 })
  expect(elasticClampPan({ x: -400, y: 0 }, stage, 2)).toEqual({ x: -244, y: 0 })
  expect(elasticClampPan({ x: 300, y: 9 }, stage, 1.01)).toEqual({ x: 0, y: 0 })
})

test('maps a touch on a window or on a high-resolution display to a point of the desktop', () => {
  const screenSize = { ...SCREEN, scale: 2 }
  const sharp = { width: 2880, height: 1800 }
  expect(resolveDesktopCaptureRect({ screenshot: { ...sharp, scale: 2 } })).toMatchObject({
    width: 1440,
    height: 900,
  })
  expect(resolveDesktopCaptureRect({ screenshot: sharp, screenSize })).toMatchObject({
    width: 1440,
    height: 900,
  })
  const region = { x: 1920, y: 40, width: 640, height: 512 }
  const capture = resolveDesktopCaptureRect({ screenshot: { ...sharp, scale: 2, region }, screenSize })
  // The region is already in desktop points, so the scale of 2 isn't applied: 40 + 512 / 2 = 296.
  expect(mapDesktopPoint({ normX: 0, normY: 0.5 }, capture)).toEqual({ x: 1920, y: 296 })
  expect(resolveDesktopCaptureRect({ screenSize: { width: 0, height: 0 } })).toBe(DEFAULT_CAPTURE_RECT)
})

test.each([
  [0, 280],
  [-1, 280],
  [Number.NaN, 280],
  [1.9, 1000],
  [2, 2500],
  [7, 5000],
])('after %d failures, the next screenshot is requested after %d ms', (failures, delay) => {
  // Fractions are rounded down, so 1.9 counts as one failure. Negative and invalid counts are
  // treated as 0, and high ones as 3.
  expect(nextDesktopPollDelayMs(failures)).toBe(delay)
})
