// Combines a frame of the remote screen with the user's annotations into one picture that can be attached to a chat.
import { bytesToBase64 } from '../../bytesToBase64'
import {
  computeFittedFrame,
  mapPointToRemote,
  type Point,
  type Size,
  type ViewTransform,
} from './remoteScreenGeometry'

export const ANNOTATION_STROKE_COLOR = '#E05A47'

/** In points on the phone's screen, not in pixels of the frame. */
const STROKE_WIDTH = 4

/**
 * Draws the user's strokes on the frame. Their points are positions on the phone, in the area (`stage`) that showed the
 * frame with the zoom and position in `view`.
 */
export function buildAnnotatedFrameUri(
  frameUri: string,
  strokes: readonly { readonly points: readonly Point[] }[],
  stage: Size,
  remoteSize: Size,
  view: ViewTransform,
  strokeColor = ANNOTATION_STROKE_COLOR,
): string {
  const nonEmptyStrokes = strokes.filter(({ points }) => points.length > 0)
  if (nonEmptyStrokes.length === 0) return frameUri
  const width = Math.max(1, Math.round(remoteSize.width || stage.width || 1280))
  const height = Math.max(1, Math.round(remoteSize.height || stage.height || 800))
  const picture = { width, height }
  const frame = computeFittedFrame(stage, picture)
  const scale = frame.width > 0 ? width / frame.width : 1
  const toSvgPoint = ({ x, y }: Point) => {
    if (frame.width === 0) return `${x.toFixed(1)},${y.toFixed(1)}`
    const { normX, normY } = mapPointToRemote(x, y, stage, picture, view)
    return `${(normX * width).toFixed(1)},${(normY * height).toFixed(1)}`
  }
  const strokeAttributes = [
    'fill="none"',
    `stroke="${escapeXml(strokeColor)}"`,
    `stroke-width="${Math.max(3, Math.round(STROKE_WIDTH * scale * 10) / 10)}"`,
    'stroke-linecap="round"',
    'stroke-linejoin="round"',
  ].join(' ')
  const lines = nonEmptyStrokes.map(({ points }) => {
    const svgPoints = points.map(toSvgPoint)
    // Repeat a single point, because a polyline with only one point wouldn't be drawn.
    if (svgPoints.length === 1) svgPoints.push(svgPoints[0]!)
    return `<polyline points="${svgPoints.join(' ')}" ${strokeAttributes} />`
  })
  const size = `width="${width}" height="${height}"`
  const svg = [
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" ${size}>`,
    `<image href="${escapeXml(frameUri)}" ${size} preserveAspectRatio="xMidYMid meet" />`,
    ...lines,
    '</svg>',
  ]
  return `data:image/svg+xml;base64,${bytesToBase64(new TextEncoder().encode(svg.join('')))}`
}

const escapeXml = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('"', '&quot;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
