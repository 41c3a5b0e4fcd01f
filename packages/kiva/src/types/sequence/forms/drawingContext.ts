// What the rows of a diagram are drawn into, and the colours behind them.
import { contrastInk, splitStyle } from '../../../svg/style.ts'
import { type BlockFrame, countValuesUpTo, type SequenceScene, spanExtent } from '../layout/scene.ts'

/** SVG by what lies over what. */
export interface SequenceSvgLayers {
  /** Last written first: what encloses is closed later, and lies below. */
  rects: string[]
  activations: string[]
  frames: string
  edges: string
  destroys: string
  edgeLabels: string
  notes: string
}

interface OpenFrame {
  frame: BlockFrame
  /** The colour of the innermost rect block around what is drawn now; nothing without one. */
  background?: string
}

/** A rect block where no line of the drawing's own colour may be seen. */
export interface ColouredBackgroundBlock extends Pick<BlockFrame, 'x0' | 'x1' | 'top'> {
  bottom: number
  ink: string
}

export interface SequenceDrawingContext {
  scene: SequenceScene
  layers: SequenceSvgLayers
  /** The blocks around the current row, innermost last. */
  openFrames: OpenFrame[]
  /** Last written first, as in `SequenceSvgLayers.rects`. */
  colouredRects: ColouredBackgroundBlock[]
  /** The x of every lifeline. */
  lifelineXs: readonly number[]
  /** The left edges of the boxes. */
  boxLeftEdges: readonly number[]
  inkForFill(fill: string): string | undefined
  icons?: (name: string) => string | null | undefined
}

export function createDrawingContext(
  scene: SequenceScene,
  icons: SequenceDrawingContext['icons'],
): SequenceDrawingContext {
  const inks = new Map<string, string | undefined>()
  return {
    scene,
    layers: { rects: [], activations: [], frames: '', edges: '', destroys: '', edgeLabels: '', notes: '' },
    openFrames: [],
    colouredRects: [],
    lifelineXs: scene.columns.map(({ x }) => x),
    boxLeftEdges: scene.spans.map(span => spanExtent(scene, span)[0]),
    inkForFill(fill) {
      if (!inks.has(fill)) inks.set(fill, fill ? contrastInk(splitStyle([`fill:${fill}`]).shape) : undefined)
      return inks.get(fill)
    },
    icons,
  }
}

/** The ink that can be read on what lies behind this part of the row, when the user coloured it. */
export function readableInkBetween(
  context: SequenceDrawingContext,
  left: number,
  right: number,
): string | undefined {
  return context.inkForFill(enclosingFill(context, left, right))
}

function enclosingFill(
  { scene, openFrames, boxLeftEdges }: SequenceDrawingContext,
  left: number,
  right: number,
): string {
  const background = openFrames.at(-1)?.background
  if (background !== undefined) return background
  const span = scene.spans[countValuesUpTo(boxLeftEdges, left) - 1]
  return span && right <= spanExtent(scene, span)[1] ? span.box.fill : ''
}

/** A stretch of a row that lies on a coloured box. */
interface ColouredSegment {
  from: number
  to: number
  ink: string
}

/** Nothing where a rect block covers the boxes, and no more than `maxCount`, which are the last ones. */
export function findColouredSegments(
  { scene, openFrames, boxLeftEdges, inkForFill }: SequenceDrawingContext,
  left: number,
  right: number,
  maxCount: number,
): ColouredSegment[] {
  const segments: ColouredSegment[] = []
  if (openFrames.at(-1)?.background !== undefined) return segments
  for (
    let index = countValuesUpTo(boxLeftEdges, right) - 1;
    index >= 0 && segments.length < maxCount;
    index--
  ) {
    const span = scene.spans[index]!
    const [boxLeft, boxRight] = spanExtent(scene, span)
    if (boxRight <= left) break
    const ink = inkForFill(span.box.fill)
    if (ink) segments.push({ from: Math.max(left, boxLeft), to: Math.min(right, boxRight), ink })
  }
  return segments
}

/** Half of it lies on a colour of the user's, and no ink can be read on both halves. */
export const crossesColouredBoxEdge = (
  context: SequenceDrawingContext,
  left: number,
  right: number,
): boolean => findColouredSegments(context, left, right, 2).some(({ from, to }) => from > left || to < right)
