// What the rows of a diagram are drawn into, and the colours behind them.
import { contrastInk, splitStyle } from '../../../svg/style.ts'
import { type BlockFrame, countUpTo, type SequenceScene, spanExtent } from '../layout/scene.ts'

/** SVG by what lies over what. */
export interface Layers {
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
  ground?: string
}

/** A rect block where no line of the drawing's own colour may be seen. */
export interface ColouredGround extends Pick<BlockFrame, 'x0' | 'x1' | 'top'> {
  bottom: number
  ink: string
}

export interface Stage {
  scene: SequenceScene
  layers: Layers
  /** The blocks around the current row, innermost last. */
  open: OpenFrame[]
  /** Last written first, as in `Layers.rects`. */
  grounds: ColouredGround[]
  /** The x of every lifeline. */
  lifelines: readonly number[]
  /** The left edges of the boxes. */
  boxEdges: readonly number[]
  inkForFill(fill: string): string | undefined
  icons?: (name: string) => string | null | undefined
}

export function createStage(scene: SequenceScene, icons: Stage['icons']): Stage {
  const inks = new Map<string, string | undefined>()
  return {
    scene,
    layers: { rects: [], activations: [], frames: '', edges: '', destroys: '', edgeLabels: '', notes: '' },
    open: [],
    grounds: [],
    lifelines: scene.columns.map(({ x }) => x),
    boxEdges: scene.spans.map(span => spanExtent(scene, span)[0]),
    inkForFill(fill) {
      if (!inks.has(fill)) inks.set(fill, fill ? contrastInk(splitStyle([`fill:${fill}`]).shape) : undefined)
      return inks.get(fill)
    },
    icons,
  }
}

/** The ink that can be read on what lies behind this part of the row, when the user coloured it. */
export function inkBehind(stage: Stage, left: number, right: number): string | undefined {
  return stage.inkForFill(enclosingFill(stage, left, right))
}

function enclosingFill({ scene, open, boxEdges }: Stage, left: number, right: number): string {
  const ground = open.at(-1)?.ground
  if (ground !== undefined) return ground
  const span = scene.spans[countUpTo(boxEdges, left) - 1]
  return span && right <= spanExtent(scene, span)[1] ? span.box.fill : ''
}

/** A stretch of a row that lies on a coloured box. */
interface ColouredStretch {
  from: number
  to: number
  ink: string
}

/** Nothing where a rect block covers the boxes, and no more than `most`, which are the last ones. */
export function colouredStretches(
  { scene, open, boxEdges, inkForFill }: Stage,
  left: number,
  right: number,
  most: number,
): ColouredStretch[] {
  const stretches: ColouredStretch[] = []
  if (open.at(-1)?.ground !== undefined) return stretches
  for (let at = countUpTo(boxEdges, right) - 1; at >= 0 && stretches.length < most; at--) {
    const span = scene.spans[at]!
    const [boxLeft, boxRight] = spanExtent(scene, span)
    if (boxRight <= left) break
    const ink = inkForFill(span.box.fill)
    if (ink) stretches.push({ from: Math.max(left, boxLeft), to: Math.min(right, boxRight), ink })
  }
  return stretches
}

/** Half of it lies on a colour of the user's, and no ink can be read on both halves. */
export const crossesBoxEdge = (stage: Stage, left: number, right: number): boolean =>
  colouredStretches(stage, left, right, 2).some(({ from, to }) => from > left || to < right)
