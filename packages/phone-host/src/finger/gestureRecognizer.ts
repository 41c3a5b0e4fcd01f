// The native side of react-native-gesture-handler, limited to taps and drags with one finger.

import type { SimulatedAppHost } from '../appHost.ts'
import type { JsEngineValue } from '../engine/jsEngine.ts'
import { isOverlayWindow, type NativeView, type ViewTreeNode } from '../views/view.ts'

const STATE = { undecided: 0, failed: 1, began: 2, cancelled: 3, active: 4, ended: 5 } as const
type State = (typeof STATE)[keyof typeof STATE]
const [TOUCH_DOWN, TOUCH_MOVE, TOUCH_UP] = [1, 2, 3]

/**
 * `MAX_TAP_DISTANCE` is how far a finger may move during a tap. `MIN_DRAG_DISTANCE` is how far it must move to start a
 * drag, unless the app sets another distance. Both are in points.
 */
const MAX_TAP_DISTANCE = 15
const MIN_DRAG_DISTANCE = 8

interface GestureHandler {
  name: string
  config: JsEngineValue
  /**
   * Tag of the view, if the app attached this handler with `attachGestureHandler`. All other handlers are listed in the
   * `handlerTags` of their view.
   */
  viewTag?: number
  simultaneousTags: number[]
  /** Tags of the handlers that must wait until this one has failed. */
  blockedTags: number[]
}

interface Relations {
  simultaneousHandlers?: number[]
  blocksHandlers?: number[]
}

/** State of one handler while a finger is down. */
interface GestureAttempt {
  tag: number
  handler: GestureHandler
  detector: NativeView
  state: State
  start: Point
  /** Where the finger was when the gesture became active. */
  activationPoint: Point | null
  path: (Point & { at: number })[]
}

interface Point {
  x: number
  y: number
}

export class GestureRecognizer {
  private readonly host: SimulatedAppHost
  private readonly handlers = new Map<number, GestureHandler>()
  private attempts: GestureAttempt[] = []

  constructor(host: SimulatedAppHost) {
    this.host = host
  }

  /** The native module that the app calls. */
  readonly nativeModule = {
    createGestureHandler: (name: string, tag: number, config: object) => {
      this.handlers.set(tag, { name, config: { ...config }, simultaneousTags: [], blockedTags: [] })
    },
    setGestureHandlerConfig: (tag: number, config: object) => this.configureHandler(tag, config),
    updateGestureHandlerConfig: (tag: number, config: object) => this.configureHandler(tag, config),
    attachGestureHandler: (tag: number, viewTag: number) => {
      const handler = this.handlers.get(tag)
      if (handler) handler.viewTag = viewTag
    },
    configureRelations: (tag: number, { simultaneousHandlers, blocksHandlers }: Relations) => {
      const handler = this.handlers.get(tag)
      if (!handler) return
      handler.simultaneousTags = Array.from(simultaneousHandlers ?? [])
      handler.blockedTags = Array.from(blocksHandlers ?? [])
    },
    dropGestureHandler: (tag: number) => void this.handlers.delete(tag),
    flushOperations: () => {},
    installUIRuntimeBindings: () => {
      const { app, ui } = this.host
      ui.global._setGestureStateSync = (tag: number, state: State) => this.setHandlerState(tag, state)
      app.global._setGestureStateAsync = (tag: number, state: State) =>
        setImmediate(() => this.setHandlerState(tag, state))
      return true
    },
  }

  /** Called by the app if it decides itself whether a touch is a drag. */
  setHandlerState(handlerTag: number, gestureState: number): void {
    const attempt = this.attempts.find(each => each.tag === handlerTag)
    if (attempt) this.changeGestureState(attempt, gestureState as State)
  }

  startTouch(node: ViewTreeNode, { x, y }: Point): void {
    this.attempts = []
    // Stop at a modal window: gestures of the screens below it must not receive the touch.
    for (let at: NativeView | null = node.view; at && !isOverlayWindow(at); at = at.parent) {
      const detector = at
      const tags = Array.from<number>(detector.node?.props.handlerTags ?? [])
      for (const [tag, { viewTag }] of this.handlers) if (viewTag === detector.tag) tags.push(tag)
      for (const tag of tags) {
        const handler = this.handlers.get(tag)
        if (!handler || handler.config.enabled === false) continue
        const path = [{ x, y, at: performance.now() }]
        this.attempts.push({
          tag,
          handler,
          detector,
          state: STATE.undecided,
          start: { x, y },
          activationPoint: null,
          path,
        })
      }
    }
    for (const attempt of this.attempts) {
      this.sendTouchEvent(attempt, TOUCH_DOWN)
      if (attempt.state === STATE.undecided) this.changeGestureState(attempt, STATE.began)
    }
  }

  /** Returns true while a gesture is active. In this case, the views receive no more events of the touch. */
  moveTouchTo({ x, y }: Point): boolean {
    for (const attempt of this.attempts) {
      if (this.hasGestureEnded(attempt)) continue
      attempt.path = [...attempt.path.slice(-4), { x, y, at: performance.now() }]
      this.sendTouchEvent(attempt, TOUCH_MOVE)
      if (attempt.state === STATE.active)
        this.sendGestureEvent(attempt, 'Event', { handlerData: this.gestureEventData(attempt) })
      else if (attempt.state === STATE.began)
        this.activateOrFailGesture(attempt, x - attempt.start.x, y - attempt.start.y)
    }
    return this.attempts.some(({ state }) => state === STATE.active)
  }

  finishTouch(): void {
    for (const attempt of this.attempts) {
      this.sendTouchEvent(attempt, TOUCH_UP)
      const isPressed = /Tap|NativeView/.test(attempt.handler.name) && !isHorizontalScroll(attempt)
      if (isPressed && attempt.state === STATE.began) this.changeGestureState(attempt, STATE.active)
      this.changeGestureState(attempt, attempt.state === STATE.active ? STATE.ended : STATE.failed)
    }
    this.attempts = []
  }

  private configureHandler(handlerTag: number, config: object): void {
    const handler = this.handlers.get(handlerTag)
    if (!handler) return
    handler.config = { ...handler.config, ...config }
    // Disabling a handler also cancels its current gesture.
    if (handler.config.enabled === false) this.setHandlerState(handlerTag, STATE.cancelled)
  }

  private hasGestureEnded({ state }: GestureAttempt): boolean {
    return state === STATE.failed || state === STATE.cancelled || state === STATE.ended
  }

  /** Starts the gesture or rules it out, if the finger has moved far enough to decide. */
  private activateOrFailGesture(attempt: GestureAttempt, dx: number, dy: number): void {
    const { name, config } = attempt.handler
    const distance = Math.hypot(dx, dy)
    if (/Tap|LongPress/.test(name) && distance > MAX_TAP_DISTANCE)
      this.changeGestureState(attempt, STATE.failed)
    if (isHorizontalScroll(attempt) && Math.abs(dx) > MIN_DRAG_DISTANCE && Math.abs(dx) > Math.abs(dy))
      this.changeGestureState(attempt, STATE.active)
    if (!name.includes('Pan') || config.manualActivation) return
    const exceedsOffset = (kind: string) =>
      dx < config[`${kind}OffsetXStart`] ||
      dx > config[`${kind}OffsetXEnd`] ||
      dy < config[`${kind}OffsetYStart`] ||
      dy > config[`${kind}OffsetYEnd`]
    const isAnyDirection = !['XStart', 'XEnd', 'YStart', 'YEnd'].some(end => `activeOffset${end}` in config)
    if (exceedsOffset('fail')) this.changeGestureState(attempt, STATE.failed)
    else if (exceedsOffset('active') || (isAnyDirection && distance > (config.minDist ?? MIN_DRAG_DISTANCE)))
      this.changeGestureState(attempt, STATE.active)
  }

  private changeGestureState(attempt: GestureAttempt, state: State): void {
    if (attempt.state === state || this.hasGestureEnded(attempt)) return
    const isBlocked = this.attempts.some(
      other => other.handler.blockedTags.includes(attempt.tag) && !this.hasGestureEnded(other),
    )
    if (state === STATE.active && isBlocked) return
    const oldState = attempt.state
    attempt.state = state
    if (state === STATE.active) {
      attempt.activationPoint = attempt.path.at(-1)!
      for (const other of this.attempts) {
        const isSimultaneous =
          attempt.handler.simultaneousTags.includes(other.tag) ||
          other.handler.simultaneousTags.includes(attempt.tag)
        if (other !== attempt && other.state !== STATE.active && !isSimultaneous)
          this.changeGestureState(other, STATE.failed)
      }
    }
    this.sendGestureEvent(attempt, 'StateChange', { oldState, handlerData: this.gestureEventData(attempt) })
  }

  private gestureEventData({ detector, start, activationPoint, path }: GestureAttempt): object {
    const origin = this.originOnDisplay(detector)
    const [first, last] = [path[0]!, path.at(-1)!]
    const seconds = Math.max(1, last.at - first.at) / 1000
    const dragStart = activationPoint ?? start
    return {
      x: last.x - origin.x,
      y: last.y - origin.y,
      absoluteX: last.x,
      absoluteY: last.y,
      translationX: last.x - dragStart.x,
      translationY: last.y - dragStart.y,
      velocityX: (last.x - first.x) / seconds,
      velocityY: (last.y - first.y) / seconds,
      numberOfPointers: 1,
      pointerType: 0,
    }
  }

  private sendTouchEvent(attempt: GestureAttempt, eventType: number): void {
    const { config } = attempt.handler
    if (!config.needsPointerData && !config.manualActivation) return
    const { x, y } = attempt.path.at(-1)!
    const origin = this.originOnDisplay(attempt.detector)
    const touch = { id: 0, x: x - origin.x, y: y - origin.y, absoluteX: x, absoluteY: y }
    const isUp = eventType === TOUCH_UP
    this.sendGestureEvent(attempt, 'TouchEvent', {
      numberOfTouches: isUp ? 0 : 1,
      eventType,
      allTouches: isUp ? [] : [touch],
      changedTouches: [touch],
      pointerType: 0,
    })
  }

  private originOnDisplay({ node }: NativeView): Point {
    return (node && this.host.views.boundsOnDisplay(node)) ?? { x: 0, y: 0 }
  }

  private sendGestureEvent(
    { detector, handler, tag, state }: GestureAttempt,
    type: string,
    payload: object,
  ): void {
    const { dispatchesReanimatedEvents, shouldUseReanimatedDetector } = handler.config
    const eventPrefix = (dispatchesReanimatedEvents ?? shouldUseReanimatedDetector) ? 'Reanimated' : ''
    this.host.views.dispatchEvent(detector, `topGestureHandler${eventPrefix}${type}`, {
      handlerTag: tag,
      state,
      ...payload,
    })
  }
}

/** Whether the gesture belongs to a horizontal scroll view. Vertical ones have no gesture of their own. */
const isHorizontalScroll = ({ detector, handler }: GestureAttempt) =>
  handler.name.includes('NativeView') && /ScrollView$/.test(detector.node?.children[0]?.view.viewName ?? '')
