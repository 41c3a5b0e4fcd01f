// Finds labels a place on their lines, off all names and off each other.

import type { Area } from '../layout/ways.ts'
import { polylineCrossesBox } from '../svg/polyline.ts'

interface Size {
  width: number
  height: number
}

export interface Place {
  x: number
  y: number
  /** The stretch of the line that it stands on. */
  leg: readonly number[]
}

/** Along a stretch, the best place first. */
const SHARES = [0.5, 0.3, 0.7, 0.15, 0.85, 0.4, 0.6, 0.22, 0.78]
/** What of a label stays over an upright line that has no room for its middle. */
const OVER_LINE = 8
/** Between a line and a label that doesn't stand on it. */
const BESIDE = 2
const AROUND_TITLE = 4
const MOST_BANDS = 32
const NO_LINE: readonly number[] = []

/** The sides of some areas, one after the other, and the lines that run there. */
interface Band {
  sides: number[]
  lines: (readonly number[] | undefined)[]
}

/** Areas by their height, so that a place is only held against those beside it. */
class Bands {
  private readonly top: number
  private readonly height: number
  private readonly bands: Band[] = []

  constructor(top: number, bottom: number) {
    this.top = top
    this.height = (bottom - top) / MOST_BANDS || 1
  }

  private bandAt(y: number): number {
    return Math.max(0, Math.min(MOST_BANDS - 1, Math.floor((y - this.top) / this.height)))
  }

  /** `line` is the one that runs there. */
  add(left: number, top: number, right: number, bottom: number, line?: readonly number[]): void {
    const last = this.bandAt(bottom)
    for (let band = this.bandAt(top); band <= last; band++) {
      const known = this.bands[band]
      if (known) {
        known.sides.push(left, top, right, bottom)
        known.lines.push(line)
      } else this.bands[band] = { sides: [left, top, right, bottom], lines: [line] }
    }
  }

  /** Whether nothing is there, or only this line. To touch isn't enough. */
  isFree([left, top, right, bottom]: Area, line = NO_LINE): boolean {
    const last = this.bandAt(bottom)
    for (let band = this.bandAt(top); band <= last; band++) {
      const known = this.bands[band]
      if (!known) continue
      const { sides, lines } = known
      for (let at = 0; at < sides.length; at += 4) {
        if (sides[at]! >= right || sides[at + 2]! <= left) continue
        if (sides[at + 1]! >= bottom || sides[at + 3]! <= top) continue
        if (lines[at / 4] !== line) return false
      }
    }
    return true
  }
}

export class LabelPlaces {
  private readonly taken: Bands
  private readonly legs: Bands

  /** `boxes` are never covered. Lines are, where there is no other place. */
  constructor(boxes: readonly Area[], lines: readonly (readonly number[])[]) {
    let [top, bottom] = [0, 0]
    for (const box of boxes) {
      top = Math.min(top, box[1])
      bottom = Math.max(bottom, box[3])
    }
    this.taken = new Bands(top, bottom)
    this.legs = new Bands(top, bottom)
    for (const box of boxes) this.taken.add(...box)
    for (const line of lines)
      for (let at = 0; at + 3 < line.length; at += 2) {
        const [x1, y1, x2, y2] = [line[at]!, line[at + 1]!, line[at + 2]!, line[at + 3]!]
        this.legs.add(Math.min(x1, x2), Math.min(y1, y2), Math.max(x1, x2), Math.max(y1, y2), line)
      }
  }

  take(x: number, y: number, w: number, h: number): void {
    this.taken.add(...around(x, y, w, h))
  }

  isFree(x: number, y: number, w: number, h: number): boolean {
    return this.taken.isFree(around(x, y, w, h))
  }

  /** Whether no line runs there, either. */
  isClear(x: number, y: number, w: number, h: number): boolean {
    const area = around(x, y, w, h)
    return this.taken.isFree(area) && this.legs.isFree(area)
  }

  /** `line` is the very one that the places know. Nothing where there is no room on it or beside it. */
  find(line: readonly number[], w: number, h: number): Place | undefined {
    const fitting = legsOf(line).flatMap(leg => {
      const [dx, dy] = [Math.abs(leg[2]! - leg[0]!), Math.abs(leg[3]! - leg[1]!)]
      const length = Math.sqrt(dx ** 2 + dy ** 2)
      /** How much of it the label hides on each side of its middle. */
      const hidden = (length / 2) * Math.min(w / dx, h / dy)
      return length >= 2 * hidden ? [{ leg, length, hidden, isUpright: dx === 0 }] : []
    })
    // A level stretch shows more of itself beside a label.
    fitting.sort((a, b) => Number(a.isUpright) - Number(b.isUpright) || b.length - a.length)
    let crossing: Place | undefined
    for (const lean of [0, 1, -1])
      for (const { leg, length, hidden, isUpright } of fitting) {
        if (lean !== 0 && !isUpright) continue
        const [x1, y1, x2, y2] = leg as [number, number, number, number]
        for (const share of SHARES) {
          if (Math.min(share, 1 - share) * length < hidden) continue
          const x = x1 + (x2 - x1) * share + lean * (w / 2 - OVER_LINE)
          const y = y1 + (y2 - y1) * share
          const area = around(x, y, w, h)
          if (!this.taken.isFree(area)) continue
          if (this.legs.isFree(area, line)) return { x, y, leg }
          crossing ??= { x, y, leg }
        }
      }
    return crossing ?? this.findBeside(line, w, h)
  }

  /** For a label that is longer than every stretch. */
  private findBeside(line: readonly number[], w: number, h: number): Place | undefined {
    for (const leg of legsOf(line)) {
      const [x1, y1, x2, y2] = leg as [number, number, number, number]
      const [dx, dy] = Math.abs(x2 - x1) > Math.abs(y2 - y1) ? [0, h / 2 + BESIDE] : [w / 2 + BESIDE, 0]
      for (const side of [-1, 1])
        for (const share of SHARES) {
          const [x, y] = [x1 + (x2 - x1) * share + side * dx, y1 + (y2 - y1) * share + side * dy]
          if (this.isClear(x, y, w, h)) return { x, y, leg }
        }
    }
    return undefined
  }
}

/** The outline of a label, as a line that titles keep off. */
export function outlineOfLabel(x: number, y: number, { width, height }: Size): number[] {
  const [left, top, right, bottom] = around(x, y, width + 8, height)
  return [left, top, right, top, right, bottom, left, bottom, left, top]
}

/** The first of these middles where no line runs through a title, else the one with the fewest. */
export function placeTitle(
  middles: readonly number[],
  y: number,
  { width, height }: Size,
  lines: readonly (readonly number[])[],
): { x: number; isCrossed: boolean } {
  let [x, fewest] = [middles[0]!, Number.POSITIVE_INFINITY]
  for (const middle of middles) {
    const [left, top, right, bottom] = around(middle, y, width + 2 * AROUND_TITLE, height)
    const count = lines.filter(line => polylineCrossesBox(line, left, top, right, bottom)).length
    if (count >= fewest) continue
    x = middle
    fewest = count
    if (count === 0) break
  }
  return { x, isCrossed: fewest > 0 }
}

function legsOf(line: readonly number[]): (readonly number[])[] {
  const legs: (readonly number[])[] = []
  for (let at = 0; at + 3 < line.length; at += 2) legs.push(line.slice(at, at + 4))
  return legs
}

const around = (x: number, y: number, w: number, h: number): Area => [
  x - w / 2,
  y - h / 2,
  x + w / 2,
  y + h / 2,
]
