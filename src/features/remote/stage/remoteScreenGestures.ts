// What fingers on the remote picture mean: a click, a drag or a scroll on the computer, or another view of the picture
// here. It is led by fingers and a clock, and knows no screen.
import type { MultiTouchHandlers } from '@/platform/multiTouchArea'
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

const LONG_PRESS_MS = 400
const TAP_SLOP = 10
const DOUBLE_TAP_MS = 280
const MAX_DOUBLE_TAP_DISTANCE = 24
const RIPPLE_MS = 240

/** Two fingers first show whether they pinch or scroll. */
const INTENT_DELAY_MS = 40
const MIN_PINCH_CHANGE = 0.08
const MIN_SCROLL_DISTANCE = 12
/** Closer together, fingers tell nothing of a pinch. */
const MIN_FINGER_DISTANCE = 10
const MIN_STEP = 0.25
const SCROLL_FACTOR = 2.5

/** Above it the picture can be moved. */
export const MIN_ZOOM_TO_PAN = 1.02
/** A zoom that ends here or below wasn't meant. */
const ZOOM_RESET_LIMIT = 1.06
const SETTLE_MS = 140

const TRACKPAD_SPEED = 1.35
const CURSOR_MARGIN = 40
/** A finger that stays on the glass after two of them must not throw the cursor. */
const TRACKPAD_COOLDOWN_MS = 200
/** As often as the input queue sends. */
const MOVE_INTERVAL_MS = 33

/** "touch": the finger is the pointer. "trackpad": it moves one that is drawn over the picture. */
export type RemotePointerMode = 'touch' | 'trackpad'

interface TimedPoint {
  point: RemotePoint
  sentAtMs: number
}

/** What the person does to the computer. Times are wall-clock milliseconds. */
interface PointerHandlers {
  onClick(click: TimedPoint & { button: 'left' | 'right' }): void
  onDoubleTap(tap: TimedPoint): void
  onRightClick(click: TimedPoint): void
  onDragEnd(drag: { from: RemotePoint; to: RemotePoint; durationMs: number; sentAtMs: number }): void
  onMove(move: TimedPoint): void
  /** In whole steps. */
  onScroll(scroll: TimedPoint & { deltaX: number; deltaY: number }): void
}

/** What the stage shows and may do now. */
export interface RemoteScreenGestureOptions {
  remoteSize: Size
  mode: RemotePointerMode
  /** Whether input may reach the computer. Without it, only the view of the picture changes. */
  interactive: boolean
  /** Fingers draw instead. */
  annotating: boolean
  input: PointerHandlers
  onPointerChange(point: RemotePoint): void
  /** False for a quick tap that was meant for what stood here before. */
  isTapIntended(): boolean
  /** The person tried to operate a computer that isn't in their hands. */
  onBlockedTap(): void
  /** A hold is complete, which a finger should feel. */
  onLongPress(): void
}

export interface AnnotationStroke {
  readonly id: number
  readonly points: readonly Point[]
}

export interface RemoteScreenViewState {
  readonly layout: Size
  readonly zoom: number
  readonly pan: Point
  /** The trackpad's cursor, in shares of the remote screen: it stays on its spot when anything changes its size. */
  readonly cursor: Point
  /** Where a tap was taken just now. */
  readonly ripple: Point | null
  readonly strokes: readonly AnnotationStroke[]
}

export interface ClockWithAnimationFrames extends Pick<Clock, 'now' | 'after'> {
  /** Calls once, before the next frame of the display. */
  onNextFrame(run: () => void): Stop
}

interface TwoFingerGesture {
  startedAt: number
  startDistance: number
  startZoom: number
  startPan: Point
  firstMidpoint: Point
  midpoint: Point
  intent: 'undecided' | 'pinch' | 'scroll'
}

interface Drag {
  from: RemotePoint
  to: RemotePoint
  startedAt: number
}

const ORIGIN: Point = { x: 0, y: 0 }
const noop: Stop = () => {}

export class RemoteScreenGestures {
  private state: RemoteScreenViewState = {
    layout: { width: 0, height: 0 },
    zoom: 1,
    pan: ORIGIN,
    cursor: { x: 0.5, y: 0.5 },
    ripple: null,
    strokes: [],
  }
  /** As fingers last left it: what a keyboard leaves of it may have no height, and nothing can be found again there. */
  private stateBeforeResize = this.state
  private readonly listeners = new Listeners()
  private options: RemoteScreenGestureOptions
  private readonly clock: ClockWithAnimationFrames

  private fingerCount = 0
  private startPoint = ORIGIN
  private lastPoint = ORIGIN
  private hasMoved = false
  /** The hold is complete: lifted it is a right click, moved a drag. */
  private isLongPress = false
  private drag: Drag | null = null
  private twoFingers: TwoFingerGesture | null = null
  private lastTwoFingerAt = Number.NEGATIVE_INFINITY
  private lastMoveSentAt = Number.NEGATIVE_INFINITY
  private lastTap: { at: number; place: Point } | null = null
  private readonly scrollAccumulator = new ScrollAccumulator()
  private lastStrokeId = 0
  private cancelLongPress = noop
  private cancelSettling = noop
  private cancelRippleTimer = noop

  constructor(options: RemoteScreenGestureOptions, clock: ClockWithAnimationFrames) {
    this.options = options
    this.clock = clock
  }

  readonly snapshot = (): RemoteScreenViewState => this.state

  /** Where the picture is larger, now or as fingers last left it: above a keyboard, a line hides what it marks. */
  readonly stateAtLargestSize = (): RemoteScreenViewState => {
    const pictureWidth = ({ layout }: RemoteScreenViewState) =>
      computeFittedFrame(layout, this.options.remoteSize).width
    return pictureWidth(this.state) > pictureWidth(this.stateBeforeResize)
      ? this.state
      : this.stateBeforeResize
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** A gesture under way goes on with them. */
  setOptions(newOptions: RemoteScreenGestureOptions): void {
    if (newOptions.annotating !== this.options.annotating) this.clearStrokes()
    this.options = newOptions
  }

  /** What was in the middle stays there, and marks on what they mark, when the phone is turned. */
  setLayout(layout: Size): void {
    const { layout: oldLayout, pan: oldPan, zoom, strokes } = this.stateBeforeResize
    const [oldWidth, newWidth] = [oldLayout, layout].map(
      stage => computeFittedFrame(stage, this.options.remoteSize).width,
    )
    const scale = oldWidth && newWidth ? newWidth / oldWidth : 1
    const pan = clampPan({ x: oldPan.x * scale, y: oldPan.y * scale }, layout, zoom)
    const toNewLayout = ({ x, y }: Point): Point => ({
      x: layout.width / 2 + pan.x + (x - oldLayout.width / 2 - oldPan.x) * scale,
      y: layout.height / 2 + pan.y + (y - oldLayout.height / 2 - oldPan.y) * scale,
    })
    const scaledStrokes = strokes.map(each => ({ ...each, points: each.points.map(toNewLayout) }))
    this.state = { ...this.state, layout, pan, strokes: scaledStrokes }
    this.listeners.notify()
  }

  readonly resetView = (): void => {
    this.cancelSettling()
    this.updateState({ zoom: 1, pan: ORIGIN })
  }

  readonly clearStrokes = (): void => {
    if (this.state.strokes.length > 0) this.updateState({ strokes: [] })
  }

  dispose(): void {
    this.cancelLongPress()
    this.cancelSettling()
    this.cancelRippleTimer()
  }

  readonly touchHandlers: MultiTouchHandlers = {
    onDown: fingers => {
      this.cancelSettling()
      this.cancelLongPress()
      this.fingerCount = fingers.length
      this.startPoint = this.lastPoint = fingers[0]!
      this.hasMoved = false
      this.isLongPress = false
      this.drag = null
      this.twoFingers = null
      if (this.options.annotating) this.startAnnotationStroke(this.startPoint)
      else if (fingers[1]) this.startTwoFingerGesture(fingers[0]!, fingers[1])
      else this.cancelLongPress = this.clock.after(LONG_PRESS_MS, this.handleLongPress)
    },

    onChange: fingers => {
      const [first, second] = fingers
      const isSame = fingers.length === this.fingerCount
      this.fingerCount = fingers.length
      if (!first) return
      if (this.options.annotating) {
        // The one that drew may have gone: no line leads from it to another.
        if (isSame) this.addPointToStroke(first)
        else this.startAnnotationStroke(first)
      } else if (second) this.handleTwoFingerMove(first, second)
      // After two fingers the one that stays is somewhere else.
      else if (isSame) this.handleOneFingerMove(first)
      else this.lastPoint = first
    },

    onUp: () => {
      this.cancelLongPress()
      this.scrollAccumulator.reset()
      if (!this.options.annotating) this.handleFingerUp()
      this.twoFingers = null
      this.drag = null
      this.isLongPress = false
    },

    onCancel: () => {
      this.cancelLongPress()
      this.scrollAccumulator.reset()
      if (this.drag) this.sendDragToComputer(this.drag)
      if (this.twoFingers) this.lastTwoFingerAt = this.clock.now()
      this.twoFingers = null
      this.drag = null
      this.isLongPress = false
      this.animatePictureIntoBounds()
    },
  }

  private readonly handleLongPress = () => {
    const { interactive, mode, onBlockedTap } = this.options
    if (this.hasMoved || this.twoFingers) return
    if (!interactive) {
      onBlockedTap()
      return
    }
    if (mode === 'touch' && !this.remotePointAt(this.startPoint).inside) return
    this.isLongPress = true
    this.options.onLongPress()
  }

  private handleFingerUp(): void {
    const now = this.clock.now()
    if (this.drag) {
      this.sendDragToComputer(this.drag)
    } else if (this.isLongPress) {
      const point = this.remotePointAt(this.startPoint)
      if (!point.inside) return
      this.options.onPointerChange(point)
      this.options.input.onRightClick({ point, sentAtMs: now })
    } else if (this.twoFingers) {
      this.lastTwoFingerAt = now
      this.animatePictureIntoBounds()
    } else if (this.hasMoved) {
      if (this.state.zoom > MIN_ZOOM_TO_PAN) this.animatePictureIntoBounds()
    } else this.handleTap(now)
  }

  private handleTap(now: number): void {
    if (!this.options.isTapIntended()) return
    const { interactive, mode, input, onBlockedTap, onPointerChange } = this.options
    if (!interactive) {
      onBlockedTap()
      return
    }
    const place = this.startPoint
    const point = this.remotePointAt(place)
    if (!point.inside) return
    onPointerChange(point)
    if (mode === 'touch') this.showTapRipple(place)
    const { lastTap } = this
    const isDouble =
      lastTap &&
      now - lastTap.at <= DOUBLE_TAP_MS &&
      distance(lastTap.place, place) <= MAX_DOUBLE_TAP_DISTANCE
    this.lastTap = isDouble ? null : { at: now, place }
    if (isDouble) input.onDoubleTap({ point, sentAtMs: now })
    else input.onClick({ point, button: 'left', sentAtMs: now })
  }

  private sendDragToComputer({ from, to, startedAt }: Drag): void {
    const now = this.clock.now()
    this.options.input.onDragEnd({ from, to, durationMs: Math.max(0, now - startedAt), sentAtMs: now })
  }

  private handleOneFingerMove(position: Point): void {
    const step = subtract(position, this.lastPoint)
    const isFar = distance(position, this.startPoint) > TAP_SLOP
    this.lastPoint = position
    if (this.isLongPress) {
      if (isFar && !this.drag) {
        const from = this.remotePointAt(this.startPoint)
        this.drag = { from, to: from, startedAt: this.clock.now() }
      }
      if (!this.drag) return
      if (this.options.mode === 'trackpad') this.moveCursor(step)
      this.drag.to = this.remotePointAt(position)
      this.options.onPointerChange(this.drag.to)
      return
    }
    if (isFar) {
      this.hasMoved = true
      this.cancelLongPress()
    }
    if (!this.hasMoved) return
    if (this.options.mode === 'trackpad') this.handleTrackpadMove(step)
    else if (this.state.zoom > MIN_ZOOM_TO_PAN) this.panPictureBy(step)
  }

  private handleTrackpadMove(movement: Point): void {
    const now = this.clock.now()
    if (now - this.lastTwoFingerAt < TRACKPAD_COOLDOWN_MS || !this.moveCursor(movement)) return
    const point = this.remotePointAt(this.lastPoint)
    this.options.onPointerChange(point)
    if (!this.options.interactive || now - this.lastMoveSentAt < MOVE_INTERVAL_MS) return
    this.lastMoveSentAt = now
    this.options.input.onMove({ point, sentAtMs: now })
  }

  /** False when there is no picture to move it on. */
  private moveCursor({ x, y }: Point): boolean {
    const { layout, zoom, cursor } = this.state
    const frame = computeFittedFrame(layout, this.options.remoteSize)
    if (frame.width === 0) return false
    this.updateState({
      cursor: {
        x: clampUnit(cursor.x + (x * TRACKPAD_SPEED) / (frame.width * zoom)),
        y: clampUnit(cursor.y + (y * TRACKPAD_SPEED) / (frame.height * zoom)),
      },
    })
    if (zoom > MIN_ZOOM_TO_PAN) this.panToCursor()
    return true
  }

  /** A zoomed picture moves along, so that the cursor stays in sight. */
  private panToCursor(): void {
    const { layout, zoom, pan, cursor } = this.state
    const position = projectCursorToStage(cursor, layout, this.options.remoteSize, this.getZoomAndPan())
    const next = {
      x: pan.x + panIntoMargin(position.x, layout.width),
      y: pan.y + panIntoMargin(position.y, layout.height),
    }
    if (next.x !== pan.x || next.y !== pan.y) this.updateState({ pan: clampPan(next, layout, zoom) })
  }

  private startTwoFingerGesture(first: Point, second: Point): void {
    const middle = midpointOf(first, second)
    this.twoFingers = {
      startedAt: this.clock.now(),
      startDistance: distance(first, second),
      startZoom: this.state.zoom,
      startPan: this.state.pan,
      firstMidpoint: middle,
      midpoint: middle,
      intent: 'undecided',
    }
    this.scrollAccumulator.reset()
  }

  private handleTwoFingerMove(first: Point, second: Point): void {
    this.cancelLongPress()
    this.hasMoved = true
    const { twoFingers } = this
    if (!twoFingers) {
      this.startTwoFingerGesture(first, second)
      return
    }
    const now = this.clock.now()
    const middle = midpointOf(first, second)
    const step = subtract(middle, twoFingers.midpoint)
    twoFingers.midpoint = middle
    const spread = distance(first, second)
    const isApart = spread > MIN_FINGER_DISTANCE && twoFingers.startDistance > MIN_FINGER_DISTANCE
    const ratio = isApart ? spread / twoFingers.startDistance : 1

    if (twoFingers.intent === 'undecided') {
      if (now - twoFingers.startedAt < INTENT_DELAY_MS) return
      if (Math.abs(ratio - 1) > MIN_PINCH_CHANGE) twoFingers.intent = 'pinch'
      else if (distance(middle, twoFingers.firstMidpoint) > MIN_SCROLL_DISTANCE) twoFingers.intent = 'scroll'
      else return
      // What lies under the first finger afterwards is not what it rested on.
      if (!this.drag) this.isLongPress = false
    }
    if (twoFingers.intent === 'pinch') {
      if (!isApart) return
      this.lastTwoFingerAt = now
      const { startZoom, startPan, firstMidpoint } = twoFingers
      this.updateState(
        computePinchTransform(
          {
            startZoom,
            nextZoom: startZoom * ratio,
            startPan,
            startMidpoint: firstMidpoint,
            currentMidpoint: middle,
          },
          this.state.layout,
        ),
      )
      return
    }
    if (Math.abs(step.x) <= MIN_STEP && Math.abs(step.y) <= MIN_STEP) return
    this.lastTwoFingerAt = now
    const { interactive, mode, input } = this.options
    if (this.state.zoom > MIN_ZOOM_TO_PAN && !(interactive && mode === 'touch')) this.panPictureBy(step)
    else if (interactive) {
      const { dx, dy } = this.scrollAccumulator.push(-SCROLL_FACTOR * step.x, -SCROLL_FACTOR * step.y)
      if (dx || dy)
        input.onScroll({ point: this.remotePointAt(middle), deltaX: dx, deltaY: dy, sentAtMs: now })
    }
  }

  private panPictureBy(movement: Point): void {
    const { layout, zoom, pan } = this.state
    this.updateState({ pan: elasticClampPan({ x: pan.x + movement.x, y: pan.y + movement.y }, layout, zoom) })
  }

  /** Brings the picture back within its bounds. */
  private animatePictureIntoBounds(): void {
    this.cancelSettling()
    const { zoom, pan, layout } = this.state
    const shouldReset = zoom <= ZOOM_RESET_LIMIT
    const end = { zoom: shouldReset ? 1 : zoom, pan: shouldReset ? ORIGIN : clampPan(pan, layout, zoom) }
    const panDistance = subtract(end.pan, pan)
    if (Math.abs(end.zoom - zoom) < 0.001 && Math.abs(panDistance.x) < 0.5 && Math.abs(panDistance.y) < 0.5) {
      this.updateState(end)
      return
    }
    const startedAt = this.clock.now()
    const step = () => {
      const progress = Math.min(1, Math.max(0, this.clock.now() - startedAt) / SETTLE_MS)
      const eased = 1 - (1 - progress) ** 2
      this.updateState({
        zoom: zoom + (end.zoom - zoom) * eased,
        pan: { x: pan.x + panDistance.x * eased, y: pan.y + panDistance.y * eased },
      })
      if (progress < 1) this.cancelSettling = this.clock.onNextFrame(step)
    }
    this.cancelSettling = this.clock.onNextFrame(step)
  }

  private showTapRipple(ripple: Point): void {
    this.cancelRippleTimer()
    this.updateState({ ripple })
    this.cancelRippleTimer = this.clock.after(RIPPLE_MS, () => this.updateState({ ripple: null }))
  }

  private startAnnotationStroke(point: Point): void {
    this.updateState({ strokes: [...this.state.strokes, { id: ++this.lastStrokeId, points: [point] }] })
  }

  private addPointToStroke(point: Point): void {
    const { strokes } = this.state
    const stroke = strokes.at(-1)
    // It was cleared under the finger.
    if (!stroke) this.startAnnotationStroke(point)
    else
      this.updateState({
        strokes: [...strokes.slice(0, -1), { ...stroke, points: [...stroke.points, point] }],
      })
  }

  /** Where a touch acts. A trackpad's acts where the cursor is. */
  private remotePointAt(touchPosition: Point): RemotePoint {
    const { remoteSize, mode } = this.options
    const { layout, cursor } = this.state
    return mode === 'trackpad'
      ? normToRemotePoint(cursor.x, cursor.y, remoteSize)
      : mapPointToRemote(touchPosition.x, touchPosition.y, layout, remoteSize, this.getZoomAndPan())
  }

  private getZoomAndPan() {
    const { zoom, pan } = this.state
    return { zoom, panX: pan.x, panY: pan.y }
  }

  private updateState(change: Partial<RemoteScreenViewState>): void {
    this.state = this.stateBeforeResize = { ...this.state, ...change }
    this.listeners.notify()
  }
}

function panIntoMargin(position: number, length: number): number {
  if (position < CURSOR_MARGIN) return CURSOR_MARGIN - position
  return Math.min(0, length - CURSOR_MARGIN - position)
}

const subtract = (a: Point, b: Point): Point => ({ x: a.x - b.x, y: a.y - b.y })
const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y)
const midpointOf = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 })
