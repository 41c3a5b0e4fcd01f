// What the user painted over a picture, in the picture's own measure: it marks the same place however large the
// picture is shown, and wherever it stands on the screen.

/** How far right and down from the picture's corner, both in widths of the picture. A finger may leave the picture. */
export interface MaskPoint {
  x: number
  y: number
}

export interface MaskStroke {
  id: number
  /** The brush's diameter in widths of the picture. */
  size: number
  points: readonly MaskPoint[]
}

/** A history stays the same object until something in it changes. */
export interface MaskHistory {
  /** Oldest first. */
  strokes: readonly MaskStroke[]
  /** The one that was taken back last comes first. */
  undone: readonly MaskStroke[]
}

export const EMPTY_MASK_HISTORY: MaskHistory = { strokes: [], undone: [] }

/** What was taken back before can't return after it. */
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

/** A picture's width in the drawing of its strokes. */
export const MASK_VIEWBOX_WIDTH = 1000

const toViewBox = (part: number) => Math.round(part * MASK_VIEWBOX_WIDTH * 10) / 10

/** A line without any length would be drawn by some phones only. */
export const createSvgPathStart = ({ x, y }: MaskPoint) => `M${toViewBox(x)} ${toViewBox(y)}h.1`
export const createSvgLineTo = ({ x, y }: MaskPoint) => `L${toViewBox(x)} ${toViewBox(y)}`

export function strokeToSvgPath({ points: [first, ...rest] }: MaskStroke): string {
  return first ? createSvgPathStart(first) + rest.map(createSvgLineTo).join('') : ''
}
