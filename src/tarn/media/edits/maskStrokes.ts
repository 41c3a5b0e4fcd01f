// What the user painted over a picture. All lengths are fractions of the picture's width, so that the strokes fit at
// any size.

/**
 * Distances from the picture's top left corner, as fractions of its width. The point can be outside of the picture,
 * because the finger may leave it.
 */
export interface MaskPoint {
  x: number
  y: number
}

export interface MaskStroke {
  id: number
  /** The brush's diameter, as a fraction of the picture's width. */
  size: number
  points: readonly MaskPoint[]
}

/** Stays the same object until something in it changes. */
export interface MaskHistory {
  /** Oldest first. */
  strokes: readonly MaskStroke[]
  /** The stroke that was undone last comes first. */
  undone: readonly MaskStroke[]
}

export const EMPTY_MASK_HISTORY: MaskHistory = { strokes: [], undone: [] }

/** Adds a stroke. Strokes that were undone before can no longer be redone. */
export function addStroke({ strokes }: MaskHistory, stroke: MaskStroke): MaskHistory {
  return { strokes: [...strokes, stroke], undone: [] }
}

export function undo(history: MaskHistory): MaskHistory {
  const last = history.strokes.at(-1)
  return last ? { strokes: history.strokes.slice(0, -1), undone: [last, ...history.undone] } : history
}

export function redo(history: MaskHistory): MaskHistory {
  const [first, ...undone] = history.undone
  return first ? { strokes: [...history.strokes, first], undone } : history
}

/** The picture's width in the coordinates of the SVG that shows the strokes. */
export const MASK_VIEWBOX_WIDTH = 1000

const toViewBox = (part: number) => Math.round(part * MASK_VIEWBOX_WIDTH * 10) / 10

/** The path starts with a very short line, because some phones don't draw a line without length. */
export const createSvgPathStart = ({ x, y }: MaskPoint) => `M${toViewBox(x)} ${toViewBox(y)}h.1`
export const createSvgLineTo = ({ x, y }: MaskPoint) => `L${toViewBox(x)} ${toViewBox(y)}`

export function strokeToSvgPath({ points: [first, ...rest] }: MaskStroke): string {
  return first ? createSvgPathStart(first) + rest.map(createSvgLineTo).join('') : ''
}
