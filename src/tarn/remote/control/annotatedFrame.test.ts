/*
 * Builds annotated frames from fixed sizes and decodes the resulting data URI back to SVG text, so
 * that positions, stroke width and escaping can be compared literally.
 */
import { expect, test } from 'vitest'
import { buildAnnotatedFrameUri } from './annotatedFrame'

const STAGE = { width: 390, height: 844 }
const SCREEN = { width: 1280, height: 800 }
const UNZOOMED = { zoom: 1, panX: 0, panY: 0 }
const FRAME = 'data:image/jpeg;name="a&b";base64,AAAA'

function annotatedSvg(strokes: { points: { x: number; y: number }[] }[], view = UNZOOMED): string {
  const uri = buildAnnotatedFrameUri(FRAME, strokes, STAGE, SCREEN, view)
  return Buffer.from(uri.replace('data:image/svg+xml;base64,', ''), 'base64').toString()
}

test('places annotations where they were drawn, at every zoom', () => {
  // The middle of the stage lands on the middle of the screen, 640,400. The width is 4 × 1280 /
  // 390, rounded to 13.1. The empty stroke leaves no line.
  const svg = annotatedSvg([{ points: [{ x: 195, y: 422 }] }, { points: [] }])
  expect(svg).toBe(
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1280 800" width="1280" height="800">' +
      '<image href="data:image/jpeg;name=&quot;a&amp;b&quot;;base64,AAAA" width="1280" height="800" preserveAspectRatio="xMidYMid meet" />' +
      '<polyline points="640.0,400.0 640.0,400.0" fill="none" stroke="#E05A47" stroke-width="13.1" stroke-linecap="round" stroke-linejoin="round" /></svg>',
  )
  // The pan of 39 is halved by the zoom: 19.5 points × 1280 / 390 is 64 pixels, and 640 - 64 =
  // 576.
  expect(annotatedSvg([{ points: [{ x: 195, y: 422 }] }], { zoom: 2, panX: 39, panY: 0 })).toContain(
    '576.0,400.0',
  )
})

test('returns the frame itself if nothing was drawn', () => {
  expect(buildAnnotatedFrameUri(FRAME, [{ points: [] }], STAGE, SCREEN, UNZOOMED)).toBe(FRAME)
})
