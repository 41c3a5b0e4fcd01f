// The stroke that the user is drawing. It is split into pieces, so that a new point redraws only the last piece.
import type { Stop } from '../../clock'
import { ListenerSet } from '../../listeners'
import { createSvgLineTo, createSvgPathStart, type MaskPoint, type MaskStroke } from './maskStrokes'

const POINTS_PER_PIECE = 40

/**
 * The stroke as SVG paths. `pieces` contains the finished pieces, and `tip` is the last piece, which still grows.
 * `pieces` stays the same array until another piece is finished.
 */
interface StrokeInProgress {
  size: number
  pieces: readonly string[]
  tip: string
}

export class MaskBrush {
  private strokeCount = 0
  private points: MaskPoint[] = []
  private stroke: StrokeInProgress | null = null
  private readonly listeners = new ListenerSet()

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)
  /** Null while the user isn't drawing. */
  readonly snapshot = (): StrokeInProgress | null => this.stroke

  startStroke(size: number, point: MaskPoint): void {
    this.points = [point]
    this.setCurrentStroke({ size, pieces: [], tip: createSvgPathStart(point) })
  }

  extendStroke(point: MaskPoint): void {
    if (!this.stroke) return
    const { size, pieces, tip } = this.stroke
    this.points.push(point)
    const longerTip = tip + createSvgLineTo(point)
    const isFull = this.points.length % POINTS_PER_PIECE === 0
    this.setCurrentStroke(
      isFull
        ? { size, pieces: [...pieces, longerTip], tip: createSvgPathStart(point) }
        : { size, pieces, tip: longerTip },
    )
  }

  /** Ends the stroke and returns it. Returns null if no stroke was started. */
  finishStroke(): MaskStroke | null {
    if (!this.stroke) return null
    const { size } = this.stroke
    this.setCurrentStroke(null)
    return { id: ++this.strokeCount, size, points: this.points }
  }

  private setCurrentStroke(stroke: StrokeInProgress | null): void {
    this.stroke = stroke
    this.listeners.notify()
  }
}
