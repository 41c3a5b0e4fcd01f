// The state while the rows of a sequence diagram are drawn: the SVG so far, and the colors behind the current row.
import { contrastInk, splitStyle } from '../../../svg/shapeAndTextStyles.ts'
import {
  type BlockFrame,
  countValuesAtMost,
  type SequenceDiagramLayout,
  spanExtent,
} from '../layout/sequenceDiagramLayout.ts'

/** SVG of each layer. Later layers cover earlier ones. */
export interface SequenceSvgLayers {
  /**
   * Rectangles of "rect" blocks (`rects`) and activations (`activations`), in the order in which they end. Both lists
   * are reversed before they are written, because outer rectangles end last but must be below inner ones.
   */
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
  /** Color of the innermost "rect" block with a solid fill around the current row. Undefined if there is none. */
  background?: string
}

/**
 * A "rect" block, which is a colored rectangle behind several rows. Lines on it need the color `ink` to be visible.
 */
export interface ColoredBackgroundBlock extends Pick<BlockFrame, 'x0' | 'x1' | 'top'> {
  bottom: number
  ink: string
}

export interface SequenceDrawingContext {
  layout: SequenceDiagramLayout
  layers: SequenceSvgLayers
  /** The blocks around the current row, innermost last. */
  openFrames: OpenFrame[]
  /** The colored "rect" blocks, in the order in which they end. `SequenceSvgLayers.rects` has the same order. */
  coloredBlocks: ColoredBackgroundBlock[]
  /** The x coordinates of all lifelines, in ascending order. */
  lifelineXs: readonly number[]
  /** The x coordinates of the left edges of all boxes, in ascending order. */
  boxLeftEdges: readonly number[]
  inkForFill(fill: string): string | undefined
  icons?: (name: string) => string | null | undefined
}

export function createDrawingContext(
  layout: SequenceDiagramLayout,
  icons: SequenceDrawingContext['icons'],
): SequenceDrawingContext {
  const inks = new Map<string, string | undefined>()
  return {
    layout,
    layers: { rects: [], activations: [], frames: '', edges: '', destroys: '', edgeLabels: '', notes: '' },
    openFrames: [],
    coloredBlocks: [],
    lifelineXs: layout.columns.map(({ x }) => x),
    boxLeftEdges: layout.spans.map(span => spanExtent(layout, span)[0]),
    inkForFill(fill) {
      if (!inks.has(fill)) inks.set(fill, fill ? contrastInk(splitStyle([`fill:${fill}`]).shape) : undefined)
      return inks.get(fill)
    },
    icons,
  }
}

/**
 * Returns a readable color for texts and lines in this part of the row, or undefined if the default color is
 * readable.
 */
export function readableInkBetween(
  context: SequenceDrawingContext,
  left: number,
  right: number,
): string | undefined {
  return context.inkForFill(enclosingFill(context, left, right))
}

function enclosingFill(
  { layout, openFrames, boxLeftEdges }: SequenceDrawingContext,
  left: number,
  right: number,
): string {
  const background = openFrames.at(-1)?.background
  if (background !== undefined) return background
  const span = layout.spans[countValuesAtMost(boxLeftEdges, left) - 1]
  return span && right <= spanExtent(layout, span)[1] ? span.box.fill : ''
}

/** Part of a row that lies on a colored box. */
interface ColoredSegment {
  from: number
  to: number
  ink: string
}

/**
 * Returns up to `maxCount` parts of a row that lie on colored boxes, from right to left. Returns none inside a "rect"
 * block with a solid fill, because the block covers the boxes.
 */
export function findColoredSegments(
  { layout, openFrames, boxLeftEdges, inkForFill }: SequenceDrawingContext,
  left: number,
  right: number,
  maxCount: number,
): ColoredSegment[] {
  const segments: ColoredSegment[] = []
  if (openFrames.at(-1)?.background !== undefined) return segments
  for (
    let index = countValuesAtMost(boxLeftEdges, right) - 1;
    index >= 0 && segments.length < maxCount;
    index--
  ) {
    const span = layout.spans[index]!
    const [boxLeft, boxRight] = spanExtent(layout, span)
    if (boxRight <= left) break
    const ink = inkForFill(span.box.fill)
    if (ink) segments.push({ from: Math.max(left, boxLeft), to: Math.min(right, boxRight), ink })
  }
  return segments
}

/** Whether the range lies only partly on a colored box. No single text color would then be readable on all of it. */
export const crossesColoredBoxEdge = (
  context: SequenceDrawingContext,
  left: number,
  right: number,
): boolean => findColoredSegments(context, left, right, 2).some(({ from, to }) => from > left || to < right)

/** Whether the border of a box runs through the range. A "rect" block with a solid fill covers the boxes. */
export function crossesBoxBorder(
  { layout, openFrames, boxLeftEdges }: SequenceDrawingContext,
  left: number,
  right: number,
): boolean {
  const span = layout.spans[countValuesAtMost(boxLeftEdges, right) - 1]
  if (!span || openFrames.at(-1)?.background !== undefined) return false
  return spanExtent(layout, span).some(border => border > left && border < right)
}
