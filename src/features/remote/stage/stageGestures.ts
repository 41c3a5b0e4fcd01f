// What fingers on the remote picture mean: a click, a drag or a scroll on the computer, or another view of the picture
// here. It is led by fingers and a clock, and knows no screen.
import type { FingerWatch } from '@/platform/touches'
import type { Clock, Stop } from '@/tarn/clock'
import { Listeners } from '@/tarn/listeners'
import {
  clampPan,
  clampUnit,
  computeFittedFrame,
  computePinchTransform,
  elasticClampPan,
  mapPointToRemote,
  normToRemotePoint,
  type Point,
  projectCursorToStage,
  type RemotePoint,
  type Size,
} from '@/tarn/remote/control/geometry'
import { ScrollAccumulator } from '@/tarn/remote/control/scrollAccumulator'

const HOLD_MS = 400
const TAP_SLOP = 10
const DOUBLE_TAP_MS = 280
const DOUBLE_TAP_REACH = 24
const RIPPLE_MS = 240

/** Two fingers first show whether they pinch or scroll. */
const INTENT_WAIT_MS = 40
const PINCH_RATIO = 0.08
const SCROLL_TRAVEL = 12
/** Closer together, fingers tell nothing of a pinch. */
const LEAST_SPREAD = 10
const LEAST_STEP = 0.25
const SCROLL_FACTOR = 2.5

/** Above it the picture can be moved. */
export const ZOOMED = 1.02
/** A zoom that ends here or below wasn't meant. */
const BACK_TO_REST = 1.06
const SETTLE_MS = 140

const TRACKPAD_SPEED = 1.35
const TRACKPAD_MARGIN = 40
/** A finger that stays on the glass after two of them must not throw the cursor. */
const TRACKPAD_QUIET_MS = 200
/** As often as the input queue sends. */
const MOVE_INTERVAL_MS = 33

/** "touch": the finger is the pointer. "trackpad": it moves one that is drawn over the picture. */
export type PointerMode = 'touch' | 'trackpad'

interface At {
  point: RemotePoint
  sentAtMs: number
}

/** What the person does to the computer. Times are wall-clock milliseconds. */
interface PointerInput {
  onClick(click: At & { button: 'left' | 'right' }): void
  onDoubleTap(tap: At): void
  onRightClick(click: At): void
  onDragEnd(drag: { from: RemotePoint; to: RemotePoint; durationMs: number; sentAtMs: number }): void
  onMove(move: At): void
  /** In whole steps. */
  onScroll(scroll: At & { deltaX: number; deltaY: number }): void
}

/** What the stage shows and may do now. */
export interface StageFacts {
  remoteSize: Size
  mode: PointerMode
  /** Whether input may reach the computer. Without it, only the view of the picture changes. */
  interactive: boolean
  /** Fingers draw instead. */
  annotating: boolean
  input: PointerInput
  onPointerChange(point: RemotePoint): void
  /** False for a quick tap that was meant for what stood here before. */
  isMeant(): boolean
  /** The person tried to operate a computer that isn't in their hands. */
  onBlockedTap(): void
  /** A hold is complete, which a finger should feel. */
  onHold(): void
}

export interface Stroke {
  readonly id: number
  readonly points: readonly Point[]
}

export interface StageView {
  readonly layout: Size
  readonly zoom: number
  readonly pan: Point
  /** The trackpad's cursor, in shares of the remote screen: it stays on its spot when anything changes its size. */
  readonly cursor: Point
  /** Where a tap was taken just now. */
  readonly ripple: Point | null
  readonly strokes: readonly Stroke[]
}

export interface StageTime extends Pick<Clock, 'now' | 'after'> {
  /** Calls once, before the next frame of the display. */
  frame(run: () => void): Stop
}

interface Pair {
  startedAt: number
  startSpread: number
  startZoom: number
  startPan: Point
  startMiddle: Point
  middle: Point
  intent: 'undecided' | 'pinch' | 'scroll'
}

interface Drag {
  from: RemotePoint
  to: RemotePoint
  startedAt: number
}

const ORIGIN: Point = { x: 0, y: 0 }
const nothing: Stop = () => {}

export class StageGestures {
  private view: StageView = {
    layout: { width: 0, height: 0 },
    zoom: 1,
    pan: ORIGIN,
    cursor: { x: 0.5, y: 0.5 },
    ripple: null,
    strokes: [],
  }
  /** As fingers last left it: what a keyboard leaves of it may have no height, and nothing can be found again there. */
  private touched = this.view
  private readonly listeners = new Listeners()
  private facts: StageFacts
  private readonly time: StageTime

  private fingers = 0
  private start = ORIGIN
  private last = ORIGIN
  private hasMoved = false
  /** The hold is complete: lifted it is a right click, moved a drag. */
  private isArmed = false
  private drag: Drag | null = null
  private pair: Pair | null = null
  private pairActiveAt = Number.NEGATIVE_INFINITY
  private moveSentAt = Number.NEGATIVE_INFINITY
  private lastTap: { at: number; place: Point } | null = null
  private readonly scrolled = new ScrollAccumulator()
  private strokeIds = 0
  private stopHold = nothing
  private stopSettling = nothing
  private stopRipple = nothing

  constructor(facts: StageFacts, time: StageTime) {
    this.facts = facts
    this.time = time
  }

  readonly snapshot = (): StageView => this.view

  /** Where the picture is larger, now or as fingers last left it: above a keyboard, a line hides what it marks. */
  readonly atItsLargest = (): StageView => {
    const widthIn = ({ layout }: StageView) => computeFittedFrame(layout, this.facts.remoteSize).width
    return widthIn(this.view) > widthIn(this.touched) ? this.view : this.touched
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** A gesture under way goes on with them. */
  update(facts: StageFacts): void {
    if (facts.annotating !== this.facts.annotating) this.clearStrokes()
    this.facts = facts
  }

  /** What was in the middle stays there, and marks on what they mark, when the phone is turned. */
  setLayout(layout: Size): void {
    const { layout: before, pan: from, zoom, strokes } = this.touched
    const [was, is] = [before, layout].map(stage => computeFittedFrame(stage, this.facts.remoteSize).width)
    const by = was && is ? is / was : 1
    const pan = clampPan({ x: from.x * by, y: from.y * by }, layout, zoom)
    const moved = ({ x, y }: Point): Point => ({
      x: layout.width / 2 + pan.x + (x - before.width / 2 - from.x) * by,
      y: layout.height / 2 + pan.y + (y - before.height / 2 - from.y) * by,
    })
    const marks = strokes.map(each => ({ ...each, points: each.points.map(moved) }))
    this.view = { ...this.view, layout, pan, strokes: marks }
    this.listeners.tell()
  }

  readonly resetView = (): void => {
    this.stopSettling()
    this.show({ zoom: 1, pan: ORIGIN })
  }

  readonly clearStrokes = (): void => {
    if (this.view.strokes.length > 0) this.show({ strokes: [] })
  }

  dispose(): void {
    this.stopHold()
    this.stopSettling()
    this.stopRipple()
  }

  readonly watch: FingerWatch = {
    onDown: fingers => {
      this.stopSettling()
      this.stopHold()
      this.fingers = fingers.length
      this.start = this.last = fingers[0]!
      this.hasMoved = false
      this.isArmed = false
      this.drag = null
      this.pair = null
      if (this.facts.annotating) this.beginStroke(this.start)
      else if (fingers[1]) this.beginPair(fingers[0]!, fingers[1])
      else this.stopHold = this.time.after(HOLD_MS, this.held)
    },

    onChange: fingers => {
      const [first, second] = fingers
      const isSame = fingers.length === this.fingers
      this.fingers = fingers.length
      if (!first) return
      if (this.facts.annotating) {
        // The one that drew may have gone: no line leads from it to another.
        if (isSame) this.draw(first)
        else this.beginStroke(first)
      } else if (second) this.movePair(first, second)
      // After two fingers the one that stays is somewhere else.
      else if (isSame) this.moveOne(first)
      else this.last = first
    },

    onUp: () => {
      this.stopHold()
      this.scrolled.reset()
      if (!this.facts.annotating) this.release()
      this.pair = null
      this.drag = null
      this.isArmed = false
    },

    onLost: () => {
      this.stopHold()
      this.scrolled.reset()
      if (this.drag) this.endDrag(this.drag)
      if (this.pair) this.pairActiveAt = this.time.now()
      this.pair = null
      this.drag = null
      this.isArmed = false
      this.settle()
    },
  }

  private readonly held = () => {
    const { interactive, mode, onBlockedTap } = this.facts
    if (this.hasMoved || this.pair) return
    if (!interactive) {
      onBlockedTap()
      return
    }
    if (mode === 'touch' && !this.target(this.start).inside) return
    this.isArmed = true
    this.facts.onHold()
  }

  private release(): void {
    const now = this.time.now()
    if (this.drag) {
      this.endDrag(this.drag)
    } else if (this.isArmed) {
      const point = this.target(this.start)
      if (!point.inside) return
      this.facts.onPointerChange(point)
      this.facts.input.onRightClick({ point, sentAtMs: now })
    } else if (this.pair) {
      this.pairActiveAt = now
      this.settle()
    } else if (this.hasMoved) {
      if (this.view.zoom > ZOOMED) this.settle()
    } else this.tap(now)
  }

  private tap(now: number): void {
    if (!this.facts.isMeant()) return
    const { interactive, mode, input, onBlockedTap, onPointerChange } = this.facts
    if (!interactive) {
      onBlockedTap()
      return
    }
    const place = this.start
    const point = this.target(place)
    if (!point.inside) return
    onPointerChange(point)
    if (mode === 'touch') this.showRipple(place)
    const { lastTap } = this
    const isDouble =
      lastTap && now - lastTap.at <= DOUBLE_TAP_MS && distance(lastTap.place, place) <= DOUBLE_TAP_REACH
    this.lastTap = isDouble ? null : { at: now, place }
    if (isDouble) input.onDoubleTap({ point, sentAtMs: now })
    else input.onClick({ point, button: 'left', sentAtMs: now })
  }

  private endDrag({ from, to, startedAt }: Drag): void {
    const now = this.time.now()
    this.facts.input.onDragEnd({ from, to, durationMs: Math.max(0, now - startedAt), sentAtMs: now })
  }

  private moveOne(place: Point): void {
    const step = minus(place, this.last)
    const isFar = distance(place, this.start) > TAP_SLOP
    this.last = place
    if (this.isArmed) {
      if (isFar && !this.drag) {
        const from = this.target(this.start)
        this.drag = { from, to: from, startedAt: this.time.now() }
      }
      if (!this.drag) return
      if (this.facts.mode === 'trackpad') this.moveCursor(step)
      this.drag.to = this.target(place)
      this.facts.onPointerChange(this.drag.to)
      return
    }
    if (isFar) {
      this.hasMoved = true
      this.stopHold()
    }
    if (!this.hasMoved) return
    if (this.facts.mode === 'trackpad') this.slide(step)
    else if (this.view.zoom > ZOOMED) this.panBy(step)
  }

  private slide(step: Point): void {
    const now = this.time.now()
    if (now - this.pairActiveAt < TRACKPAD_QUIET_MS || !this.moveCursor(step)) return
    const point = this.target(this.last)
    this.facts.onPointerChange(point)
    if (!this.facts.interactive || now - this.moveSentAt < MOVE_INTERVAL_MS) return
    this.moveSentAt = now
    this.facts.input.onMove({ point, sentAtMs: now })
  }

  /** False when there is no picture to move it on. */
  private moveCursor({ x, y }: Point): boolean {
    const { layout, zoom, cursor } = this.view
    const frame = computeFittedFrame(layout, this.facts.remoteSize)
    if (frame.width === 0) return false
    this.show({
      cursor: {
        x: clampUnit(cursor.x + (x * TRACKPAD_SPEED) / (frame.width * zoom)),
        y: clampUnit(cursor.y + (y * TRACKPAD_SPEED) / (frame.height * zoom)),
      },
    })
    if (zoom > ZOOMED) this.followCursor()
    return true
  }

  /** A zoomed picture moves along, so that the cursor stays in sight. */
  private followCursor(): void {
    const { layout, zoom, pan, cursor } = this.view
    const seen = projectCursorToStage(cursor, layout, this.facts.remoteSize, this.transform())
    const next = {
      x: pan.x + shortfall(seen.x, layout.width),
      y: pan.y + shortfall(seen.y, layout.height),
    }
    if (next.x !== pan.x || next.y !== pan.y) this.show({ pan: clampPan(next, layout, zoom) })
  }

  private beginPair(first: Point, second: Point): void {
    const middle = middleOf(first, second)
    this.pair = {
      startedAt: this.time.now(),
      startSpread: distance(first, second),
      startZoom: this.view.zoom,
      startPan: this.view.pan,
      startMiddle: middle,
      middle,
      intent: 'undecided',
    }
    this.scrolled.reset()
  }

  private movePair(first: Point, second: Point): void {
    this.stopHold()
    this.hasMoved = true
    const { pair } = this
    if (!pair) {
      this.beginPair(first, second)
      return
    }
    const now = this.time.now()
    const middle = middleOf(first, second)
    const step = minus(middle, pair.middle)
    pair.middle = middle
    const spread = distance(first, second)
    const isApart = spread > LEAST_SPREAD && pair.startSpread > LEAST_SPREAD
    const ratio = isApart ? spread / pair.startSpread : 1

    if (pair.intent === 'undecided') {
      if (now - pair.startedAt < INTENT_WAIT_MS) return
      if (Math.abs(ratio - 1) > PINCH_RATIO) pair.intent = 'pinch'
      else if (distance(middle, pair.startMiddle) > SCROLL_TRAVEL) pair.intent = 'scroll'
      else return
      // What lies under the first finger afterwards is not what it rested on.
      if (!this.drag) this.isArmed = false
    }
    if (pair.intent === 'pinch') {
      if (!isApart) return
      this.pairActiveAt = now
      const { startZoom, startPan, startMiddle } = pair
      this.show(
        computePinchTransform(
          {
            startZoom,
            nextZoom: startZoom * ratio,
            startPan,
            startMidpoint: startMiddle,
            currentMidpoint: middle,
          },
          this.view.layout,
        ),
      )
      return
    }
    if (Math.abs(step.x) <= LEAST_STEP && Math.abs(step.y) <= LEAST_STEP) return
    this.pairActiveAt = now
    const { interactive, mode, input } = this.facts
    if (this.view.zoom > ZOOMED && !(interactive && mode === 'touch')) this.panBy(step)
    else if (interactive) {
      const { dx, dy } = this.scrolled.push(-SCROLL_FACTOR * step.x, -SCROLL_FACTOR * step.y)
      if (dx || dy) input.onScroll({ point: this.target(middle), deltaX: dx, deltaY: dy, sentAtMs: now })
    }
  }

  private panBy(step: Point): void {
    const { layout, zoom, pan } = this.view
    this.show({ pan: elasticClampPan({ x: pan.x + step.x, y: pan.y + step.y }, layout, zoom) })
  }

  /** Brings the picture back within its bounds. */
  private settle(): void {
    this.stopSettling()
    const { zoom, pan, layout } = this.view
    const isAtRest = zoom <= BACK_TO_REST
    const end = { zoom: isAtRest ? 1 : zoom, pan: isAtRest ? ORIGIN : clampPan(pan, layout, zoom) }
    const way = minus(end.pan, pan)
    if (Math.abs(end.zoom - zoom) < 0.001 && Math.abs(way.x) < 0.5 && Math.abs(way.y) < 0.5) {
      this.show(end)
      return
    }
    const startedAt = this.time.now()
    const step = () => {
      const part = Math.min(1, Math.max(0, this.time.now() - startedAt) / SETTLE_MS)
      const eased = 1 - (1 - part) ** 2
      this.show({
        zoom: zoom + (end.zoom - zoom) * eased,
        pan: { x: pan.x + way.x * eased, y: pan.y + way.y * eased },
      })
      if (part < 1) this.stopSettling = this.time.frame(step)
    }
    this.stopSettling = this.time.frame(step)
  }

  private showRipple(ripple: Point): void {
    this.stopRipple()
    this.show({ ripple })
    this.stopRipple = this.time.after(RIPPLE_MS, () => this.show({ ripple: null }))
  }

  private beginStroke(point: Point): void {
    this.show({ strokes: [...this.view.strokes, { id: ++this.strokeIds, points: [point] }] })
  }

  private draw(point: Point): void {
    const { strokes } = this.view
    const stroke = strokes.at(-1)
    // It was cleared under the finger.
    if (!stroke) this.beginStroke(point)
    else this.show({ strokes: [...strokes.slice(0, -1), { ...stroke, points: [...stroke.points, point] }] })
  }

  /** Where a touch acts. A trackpad's acts where the cursor is. */
  private target(place: Point): RemotePoint {
    const { remoteSize, mode } = this.facts
    const { layout, cursor } = this.view
    return mode === 'trackpad'
      ? normToRemotePoint(cursor.x, cursor.y, remoteSize)
      : mapPointToRemote(place.x, place.y, layout, remoteSize, this.transform())
  }

  private transform() {
    const { zoom, pan } = this.view
    return { zoom, panX: pan.x, panY: pan.y }
  }

  private show(change: Partial<StageView>): void {
    this.view = this.touched = { ...this.view, ...change }
    this.listeners.tell()
  }
}

function shortfall(seen: number, length: number): number {
  if (seen < TRACKPAD_MARGIN) return TRACKPAD_MARGIN - seen
  return Math.min(0, length - TRACKPAD_MARGIN - seen)
}

const minus = (a: Point, b: Point): Point => ({ x: a.x - b.x, y: a.y - b.y })
const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y)
const middleOf = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 })
