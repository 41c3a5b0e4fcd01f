// The stroke under the finger. It is drawn in pieces: only the last one is drawn again with each point, so that a long
// stroke follows the finger as closely as it began.
import type { Stop } from '../../clock'
import { Listeners } from '../../listeners'
import { lineFrom, lineTo, type MaskStroke, type Place } from './maskStrokes'

const PIECE = 40

/** Lines to draw; `pieces` stays the same object while only `tip` grows. */
interface GrowingStroke {
  size: number
  pieces: readonly string[]
  tip: string
}

export class Brush {
  private strokes = 0
  private points: Place[] = []
  private stroke: GrowingStroke | null = null
  private readonly listeners = new Listeners()

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)
  /** Null while no finger paints. */
  readonly snapshot = (): GrowingStroke | null => this.stroke

  putDown(size: number, place: Place): void {
    this.points = [place]
    this.show({ size, pieces: [], tip: lineFrom(place) })
  }

  moveTo(place: Place): void {
    if (!this.stroke) return
    const { size, pieces, tip } = this.stroke
    this.points.push(place)
    const grown = tip + lineTo(place)
    const isFull = this.points.length % PIECE === 0
    this.show(
      isFull ? { size, pieces: [...pieces, grown], tip: lineFrom(place) } : { size, pieces, tip: grown },
    )
  }

  /** The whole stroke, unless no finger was down. */
  lift(): MaskStroke | null {
    if (!this.stroke) return null
    const { size } = this.stroke
    this.show(null)
    return { id: ++this.strokes, size, points: this.points }
  }

  private show(stroke: GrowingStroke | null): void {
    this.stroke = stroke
    this.listeners.tell()
  }
}
