// Interprets touches on the remote picture: as a click, drag or scroll on the computer, or as zooming and moving the
// picture on the phone. Needs only touch positions and a clock, so that tests can run it without a screen.
import type { MultiTouchHandlers } from '@/platform/multiTouchArea'
import type { Clock, Stop } from '@/tarn/clock'
import { ListenerSet } from '@/tarn/listeners'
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
} from '@/tarn/remote/control/remoteScreenGeometry'
import { ScrollAccumulator } from '@/tarn/remote/control/scrollAccumulator'

const LONG_PRESS_MS = 400
/** A touch that moves further than this isn't a tap. All distances are in points. */
const TAP_SLOP = 10
const DOUBLE_TAP_MS = 280
const MAX_DOUBLE_TAP_DISTANCE = 24
const RIPPLE_MS = 240

/** How long two fingers are observed before they count as a pinch or as scrolling. */
const INTENT_DELAY_MS = 40
const MIN_PINCH_CHANGE = 0.08
const MIN_SCROLL_DISTANCE = 12
/** If the fingers are closer together than this, their distance is too imprecise for a pinch. */
const MIN_FINGER_DISTANCE = 10
/** Smaller movements of two fingers are ignored. */
const MIN_STEP = 0.25
/** Scroll units on the computer for each point that the fingers move. */
const SCROLL_FACTOR = 2.5

/** Above this zoom factor, the picture can be moved. */
export const MIN_ZOOM_TO_PAN = 1.02
/** A pinch that ends at this zoom factor or below was an accident and is reset. */
const ZOOM_RESET_LIMIT = 1.06
const SETTLE_MS = 140

const TRACKPAD_SPEED = 1.35
const CURSOR_MARGIN = 40
/** After a two-finger gesture, the finger that remains must not move the cursor for a moment. */
const TRACKPAD_COOLDOWN_MS = 200

/** "touch": clicks happen where the user taps. "trackpad": the finger moves a cursor that is drawn on the picture. */
export type RemotePointerMode = 'touch' | 'trackpad'

interface TimedPoint {
  point: RemotePoint
  sentAtMs: number
}

/** Callbacks for input to the computer. Times are wall-clock milliseconds. */
interface PointerHandlers {
  /** Always a left click. Right clicks are reported by `onRightClick`. */
  onClick(click: TimedPoint & { button: 'left' | 'right' }): void
  onDoubleTap(tap: TimedPoint): void
  onRightClick(click: TimedPoint): void
  onDragEnd(drag: { from: RemotePoint; to: RemotePoint; durationMs: number; sentAtMs: number }): void
  onMove(move: TimedPoint): void
  /** The deltas are whole numbers. */
  onScroll(scroll: TimedPoint & { deltaX: number; deltaY: number }): void
}

/** Current settings and callbacks of the stage. */
export interface RemoteScreenGestureOptions {
  remoteSize: Size
  mode: RemotePointerMode
  /** True if the user may operate the computer. Otherwise gestures only change the view of the picture. */
  interactive: boolean
  /** Fingers draw on the picture instead of operating the computer. */
  annotating: boolean
  input: PointerHandlers
  onPointerChange(point: RemotePoint): void
  /** Returns false if the tap was probably meant for something that was at this position a moment ago. */
  isTapIntended(): boolean
  /** Called if the user tries to operate the computer without having control. */
  onBlockedTap(): void
  /** Called as soon as a press is a long press, for haptic feedback. */
  onLongPress(): void
}

export interface AnnotationStroke {
  readonly id: number
  readonly points: readonly Point[]
}

export interface RemoteScreenViewState {
  /** Size of the area that shows the picture. */
  readonly layout: Size
  readonly zoom: number
  readonly pan: Point
  /**
   * Position of the cursor in trackpad mode, as fractions of the picture's width and height. This way, it stays in
   * place when the size changes.
   */
  readonly cursor: Point
  /** Where to show a ripple after a tap, or null. */
  readonly ripple: Point | null
  readonly strokes: readonly AnnotationStroke[]
}

export interface ClockWithAnimationFrames extends Pick<Clock, 'now' | 'after'> {
  /** Calls `run` once, before the next frame is displayed. */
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
  /**
   * State after the user's last gesture. `setViewSize` calculates new positions from it, because an open keyboard can
   * reduce the height of the current state to zero.
   */
  private stateBeforeResize = this.state
  private readonly listeners = new ListenerSet()
  private options: RemoteScreenGestureOptions
  private readonly clock: ClockWithAnimationFrames

  private fingerCount = 0
  private startPoint = ORIGIN
  private lastPoint = ORIGIN
  private hasMoved = false
  /** The press is a long press: lifting the finger right-clicks, moving it drags. */
  private isLongPress = false
  private drag: Drag | null = null
  private twoFingers: TwoFingerGesture | null = null
  private lastTwoFingerAt = Number.NEGATIVE_INFINITY
  private lastTap: { at: number; position: Point } | null = null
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

  /**
   * Returns the state with the larger picture: the current one, or the one from before the size changed. In a small
   * picture, such as above a keyboard, the exported lines would be too thick.
   */
  readonly stateAtLargestSize = (): RemoteScreenViewState => {
    const pictureWidth = ({ layout }: RemoteScreenViewState) =>
      computeFittedFrame(layout, this.options.remoteSize).width
    return pictureWidth(this.state) > pictureWidth(this.stateBeforeResize)
      ? this.state
      : this.stateBeforeResize
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** A running gesture continues with the new options. */
  setOptions(newOptions: RemoteScreenGestureOptions): void {
    if (newOptions.annotating !== this.options.annotating) this.clearStrokes()
    this.options = newOptions
  }

  /**
   * Call when the size changes, for example because the phone is rotated. The same part of the picture stays in the
   * center, and drawings stay on what they mark.
   */
  setViewSize(layout: Size): void {
    const { layout: oldSize, pan: oldPan, zoom, strokes } = this.stateBeforeResize
    const [oldWidth, newWidth] = [oldSize, layout].map(
      viewSize => computeFittedFrame(viewSize, this.options.remoteSize).width,
    )
    const scale = oldWidth && newWidth ? newWidth / oldWidth : 1
    const pan = clampPan({ x: oldPan.x * scale, y: oldPan.y * scale }, layout, zoom)
    const toNewLayout = ({ x, y }: Point): Point => ({
      x: layout.width / 2 + pan.x + (x - oldSize.width / 2 - oldPan.x) * scale,
      y: layout.height / 2 + pan.y + (y - oldSize.height / 2 - oldPan.y) * scale,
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
        // If another finger continues the drawing, start a new line. Otherwise, a line would connect the two fingers.
        if (isSame) this.addPointToStroke(first)
        else this.startAnnotationStroke(first)
      } else if (second) {
        // A finger that was lifted can come back in another place, so start again from the current positions.
        if (!isSame) this.twoFingers = null
        this.handleTwoFingerMove(first, second)
      }
      // After a two-finger gesture, the remaining finger can be far from the last position. Only record its position,
      // so that the jump doesn't count as a movement.
      else if (isSame) this.handleOneFingerMove(first)
      else this.lastPoint = first
    },

    onUp: () => {
      this.cancelLongPress()
      this.scrollAccumulator.reset()
      if (!this.options.annotating) this.handleTouchEnd()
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

  private handleTouchEnd(): void {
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
    const position = this.startPoint
    const point = this.remotePointAt(position)
    if (!point.inside) return
    onPointerChange(point)
    if (mode === 'touch') this.showTapRipple(position)
    const { lastTap } = this
    const isDouble =
      lastTap &&
      now - lastTap.at <= DOUBLE_TAP_MS &&
      distance(lastTap.position, position) <= MAX_DOUBLE_TAP_DISTANCE
    this.lastTap = isDouble ? null : { at: now, position }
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
      if (this.options.mode === 'trackpad') this.tryMoveCursor(step)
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
    if (now - this.lastTwoFingerAt < TRACKPAD_COOLDOWN_MS || !this.tryMoveCursor(movement)) return
    const point = this.remotePointAt(this.lastPoint)
    this.options.onPointerChange(point)
    // Report every movement. The input queue merges them, so that only the latest one is sent.
    if (this.options.interactive) this.options.input.onMove({ point, sentAtMs: now })
  }

  /** Moves the cursor of the trackpad mode. Returns false if there is no picture. */
  private tryMoveCursor({ x, y }: Point): boolean {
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

  /** Moves a zoomed picture so that the cursor stays visible. */
  private panToCursor(): void {
    const { layout, zoom, pan, cursor } = this.state
    const position = projectCursorToStage(cursor, layout, this.options.remoteSize, this.getZoomAndPan())
    const next = {
      x: pan.x + panOutOfMargin(position.x, layout.width),
      y: pan.y + panOutOfMargin(position.y, layout.height),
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
      // The picture has moved, so something else is under the finger now. Forget the long press.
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
    this.updateState({
      pan: elasticClampPan({ x: pan.x + movement.x, y: pan.y + movement.y }, layout, zoom),
    })
  }

  /** Animates the picture back into its bounds. Resets the view if the picture is hardly zoomed. */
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
    // If the drawing was cleared while the finger was down, start a new line.
    if (!stroke) this.startAnnotationStroke(point)
    else
      this.updateState({
        strokes: [...strokes.slice(0, -1), { ...stroke, points: [...stroke.points, point] }],
      })
  }

  /** Returns where a touch acts on the remote screen. In trackpad mode, that is the position of the cursor. */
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

/** Returns how far to move the picture, so that the cursor keeps its distance from both edges of the stage. */
function panOutOfMargin(position: number, length: number): number {
  if (position < CURSOR_MARGIN) return CURSOR_MARGIN - position
  return Math.min(0, length - CURSOR_MARGIN - position)
}

const subtract = (a: Point, b: Point): Point => ({ x: a.x - b.x, y: a.y - b.y })
const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y)
const midpointOf = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 })
