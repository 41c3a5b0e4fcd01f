// What the user painted over a picture, in the picture's own measure: it marks the same place however large the
// picture is shown, and wherever it stands on the screen.

export interface Place {
  /** 0 to 1 across the picture; a finger may begin or end beside it. */
  x: number
  /** 0 to 1 down the picture. */
  y: number
}

export interface MaskStroke {
  id: string
  /** The brush's diameter as a part of the picture's width. */
  size: number
  points: readonly Place[]
}

/** A history stays the same object until something in it changes. */
export interface MaskHistory {
  /** Oldest first. */
  strokes: readonly MaskStroke[]
  /** The one that was taken back last comes first. */
  undone: readonly MaskStroke[]
}

export const NO_STROKES: MaskHistory = { strokes: [], undone: [] }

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
