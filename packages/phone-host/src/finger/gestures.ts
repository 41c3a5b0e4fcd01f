// The native side of react-native-gesture-handler, as far as one finger drags and taps.
import type { Foreign } from '../engine/engine.ts'
import type { Host } from '../host.ts'
import { type Family, isWindow, type ViewNode } from '../views/view.ts'

/**
 * These numbers leave as `state` and `oldState` in the events and come back through `setState`, so
 * they have to match what the app uses. Failed, cancelled and ended are final.
 */
const STATE = { undecided: 0, failed: 1, began: 2, cancelled: 3, active: 4, ended: 5 } as const
type State = (typeof STATE)[keyof typeof STATE]
const [TOUCH_DOWN, TOUCH_MOVE, TOUCH_UP] = [1, 2, 3]

/** A finger may go so far and still press, or before it drags where nothing else was said. */
const TAP_REACH = 15
const DRAG_AFTER = 8

interface Handler {
  name: string
  config: Foreign
  /** The view that a call attached it to; others are named by their view. */
  view?: number
  /**
   * Tags that may be active together with this one. It is enough that one of the two handlers
   * names the other.
   */
  alongside: number[]
  /** Those that wait until this one has failed. */
  blocks: number[]
}

interface Relations {
  simultaneousHandlers?: number[]
  blocksHandlers?: number[]
}

/** One handler while a finger is down. */
interface Attempt {
  tag: number
  handler: Handler
  detector: Family
  state: State
  start: Point
  /** Where it became a drag. */
  from: Point | null
  /**
   * At most the last five points, with their time in milliseconds. It holds the first touch from
   * the start, so it is never empty.
   */
  path: (Point & { at: number })[]
}

interface Point {
  x: number
  y: number
}

/**
 * Handlers stay registered across touches, while attempts last for one. `down` collects an attempt
 * for each enabled handler from the touched view outwards, `move` lets `judge` decide, and `up`
 * settles what is left. Changes of state go through `become`, which lets one gesture win and tells
 * the app.
 */
export class Gestures {
  private readonly host: Host
  private readonly handlers = new Map<number, Handler>()
  /**
   * Innermost view first, which gives inner handlers the first chance to become active.
   */
  private attempts: Attempt[] = []

  constructor(host: Host) {
    this.host = host
  }

  /** What the app calls. */
  readonly module = {
    createGestureHandler: (name: string, tag: number, config: object) => {
      this.handlers.set(tag, { name, config: { ...config }, alongside: [], blocks: [] })
    },
    setGestureHandlerConfig: (tag: number, config: object) => this.configure(tag, config),
    updateGestureHandlerConfig: (tag: number, config: object) => this.configure(tag, config),
    attachGestureHandler: (tag: number, view: number) => {
      const handler = this.handlers.get(tag)
      if (handler) handler.view = view
    },
    configureRelations: (tag: number, { simultaneousHandlers, blocksHandlers }: Relations) => {
      const handler = this.handlers.get(tag)
      if (!handler) return
      // Both lists are replaced, so a relation left out of the call is cleared.
      handler.alongside = Array.from(simultaneousHandlers ?? [])
      handler.blocks = Array.from(blocksHandlers ?? [])
    },
    dropGestureHandler: (tag: number) => void this.handlers.delete(tag),
    flushOperations: () => {},
    installUIRuntimeBindings: () => {
      const { app, ui } = this.host
      // On the UI engine the state changes before the call returns; calls from the app's engine
      // wait for `setImmediate`.
      ui.global._setGestureStateSync = (tag: number, state: State) => this.setState(tag, state)
      app.global._setGestureStateAsync = (tag: number, state: State) =>
        setImmediate(() => this.setState(tag, state))
      return true
    },
  }

  /** The app decides by itself whether a touch is its drag. */
  setState(tag: number, state: number): void {
    // Without an attempt for this tag, as when the finger is already up, the call does nothing.
    const attempt = this.attempts.find(each => each.tag === tag)
    if (attempt) this.become(attempt, state as State)
  }

  down(node: ViewNode, { x, y }: Point): void {
    this.attempts = []
    // A window of its own hears no gesture of the screens below it.
    for (let at: Family | null = node.family; at && !isWindow(at); at = at.parent) {
      const detector = at
      const tags = Array.from<number>(detector.node?.props.handlerTags ?? [])
      for (const [tag, { view }] of this.handlers) if (view === detector.tag) tags.push(tag)
      for (const tag of tags) {
        const handler = this.handlers.get(tag)
        // Only an explicit `false` turns a handler off; a missing `enabled` counts as on.
        if (!handler || handler.config.enabled === false) continue
        const path = [{ x, y, at: performance.now() }]
        this.attempts.push({
          tag,
          handler,
          detector,
          state: STATE.undecided,
          start: { x, y },
          from: null,
          path,
        })
      }
    }
    // This needs a loop of its own: `become` looks through all attempts for those that block or
    // must fail, so the list has to be complete first.
    for (const attempt of this.attempts) {
      this.tellTouch(attempt, TOUCH_DOWN)
      // The app may have set a state in answer to the touch event. Without this check an attempt
      // that is already active would fall back to began.
      if (attempt.state === STATE.undecided) this.become(attempt, STATE.began)
    }
  }

  /** True when a gesture has the finger, so that no view hears of it any more. */
  move({ x, y }: Point): boolean {
    for (const attempt of this.attempts) {
      if (this.isOver(attempt)) continue
      attempt.path = [...attempt.path.slice(-4), { x, y, at: performance.now() }]
      this.tellTouch(attempt, TOUCH_MOVE)
      // A drag that `judge` starts on this move sends only its StateChange now; its first Event
      // follows with the next move.
      if (attempt.state === STATE.active) this.tell(attempt, 'Event', { handlerData: this.measure(attempt) })
      else if (attempt.state === STATE.began) this.judge(attempt, x - attempt.start.x, y - attempt.start.y)
    }
    return this.attempts.some(({ state }) => state === STATE.active)
  }

  up(): void {
    for (const attempt of this.attempts) {
      this.tellTouch(attempt, TOUCH_UP)
      const isPressed = /Tap|NativeView/.test(attempt.handler.name) && !isScroller(attempt)
      // A press passes through active before it ends, so the app hears of both changes. Of two
      // nested taps the inner one comes first and makes the outer fail. If a blocking handler is
      // not over yet, the tap stays at began and fails on the next line.
      if (isPressed && attempt.state === STATE.began) this.become(attempt, STATE.active)
      this.become(attempt, attempt.state === STATE.active ? STATE.ended : STATE.failed)
    }
    this.attempts = []
  }

  private configure(tag: number, config: object): void {
    const handler = this.handlers.get(tag)
    if (!handler) return
    // Merged, so keys that the call leaves out keep their values. A finger that is already down
    // sees the change, because its attempt holds the same handler.
    handler.config = { ...handler.config, ...config }
    // The finger that is down has lost what was turned off.
    if (handler.config.enabled === false) this.setState(tag, STATE.cancelled)
  }

  private isOver({ state }: Attempt): boolean {
    return state === STATE.failed || state === STATE.cancelled || state === STATE.ended
  }

  /** Whether a touch that has gone so far is this drag, is none, or may still become one. */
  private judge(attempt: Attempt, dx: number, dy: number): void {
    const { name, config } = attempt.handler
    const far = Math.hypot(dx, dy)
    // The distance is measured in a straight line: 12 across and 10 down is about 15.6, which is
    // too far for a tap.
    if (/Tap|LongPress/.test(name) && far > TAP_REACH) this.become(attempt, STATE.failed)
    if (isScroller(attempt) && Math.abs(dx) > DRAG_AFTER && Math.abs(dx) > Math.abs(dy))
      this.become(attempt, STATE.active)
    // With `manualActivation` a pan starts only when the app calls `setState`.
    if (!name.includes('Pan') || config.manualActivation) return
    // A limit that was not set is undefined, and comparing with it gives false, so it is never
    // passed.
    const beyond = (kind: string) =>
      dx < config[`${kind}OffsetXStart`] ||
      dx > config[`${kind}OffsetXEnd`] ||
      dy < config[`${kind}OffsetYStart`] ||
      dy > config[`${kind}OffsetYEnd`]
    // One `activeOffset` key is enough to switch off the start by plain distance.
    const isAnyWay = !['XStart', 'XEnd', 'YStart', 'YEnd'].some(end => `activeOffset${end}` in config)
    // Failing is checked first. With `failOffsetYEnd` 15 and `activeOffsetXEnd` 10, a move of 12
    // across and 20 down passes both limits and fails.
    if (beyond('fail')) this.become(attempt, STATE.failed)
    else if (beyond('active') || (isAnyWay && far > (config.minDist ?? DRAG_AFTER)))
      this.become(attempt, STATE.active)
  }

  private become(attempt: Attempt, state: State): void {
    if (attempt.state === state || this.isOver(attempt)) return
    const waits = this.attempts.some(
      other => other.handler.blocks.includes(attempt.tag) && !this.isOver(other),
    )
    // Only activation is held back. The state stays as it was, so a pan is judged again on the
    // next move and can start once the blocking handler is over.
    if (state === STATE.active && waits) return
    const oldState = attempt.state
    attempt.state = state
    if (state === STATE.active) {
      // Translation counts from here, so it starts at zero. Pressed at x 100 and active at 110, a
      // finger at 125 has a `translationX` of 15, not 25.
      attempt.from = attempt.path.at(-1)!
      for (const other of this.attempts) {
        const together =
          attempt.handler.alongside.includes(other.tag) || other.handler.alongside.includes(attempt.tag)
        // A gesture that is already active keeps going; only undecided or began ones lose.
        if (other !== attempt && other.state !== STATE.active && !together) this.become(other, STATE.failed)
      }
    }
    this.tell(attempt, 'StateChange', { oldState, handlerData: this.measure(attempt) })
  }

  private measure({ detector, start, from, path }: Attempt): object {
    const origin = this.originOf(detector)
    const [first, last] = [path[0]!, path.at(-1)!]
    // At least one millisecond, so that a path of a single point does not divide by zero. Moving
    // 40 points in 64 ms gives a velocity of 625 points per second.
    const seconds = Math.max(1, last.at - first.at) / 1000
    const begun = from ?? start
    return {
      x: last.x - origin.x,
      y: last.y - origin.y,
      absoluteX: last.x,
      absoluteY: last.y,
      translationX: last.x - begun.x,
      translationY: last.y - begun.y,
      velocityX: (last.x - first.x) / seconds,
      velocityY: (last.y - first.y) / seconds,
      numberOfPointers: 1,
      pointerType: 0,
    }
  }

  private tellTouch(attempt: Attempt, eventType: number): void {
    const { config } = attempt.handler
    if (!config.needsPointerData && !config.manualActivation) return
    const { x, y } = attempt.path.at(-1)!
    const origin = this.originOf(attempt.detector)
    const touch = { id: 0, x: x - origin.x, y: y - origin.y, absoluteX: x, absoluteY: y }
    // A lifted finger is no longer among all touches, but still counts as the changed one.
    const isUp = eventType === TOUCH_UP
    this.tell(attempt, 'TouchEvent', {
      numberOfTouches: isUp ? 0 : 1,
      eventType,
      allTouches: isUp ? [] : [touch],
      changedTouches: [touch],
      pointerType: 0,
    })
  }

  private originOf({ node }: Family): Point {
    // Without a node or a place, local coordinates equal those on the display.
    return (node && this.host.views.place(node)) ?? { x: 0, y: 0 }
  }

  private tell({ detector, handler, tag, state }: Attempt, type: string, payload: object): void {
    const { dispatchesReanimatedEvents, shouldUseReanimatedDetector } = handler.config
    // `dispatchesReanimatedEvents` decides whenever it is set, even to false; the other key is
    // only its fallback.
    const way = (dispatchesReanimatedEvents ?? shouldUseReanimatedDetector) ? 'Reanimated' : ''
    this.host.views.tell(detector, `topGestureHandler${way}${type}`, { handlerTag: tag, state, ...payload })
  }
}

/** Only what scrolls sideways stands in a gesture of its own. */
const isScroller = ({ detector, handler }: Attempt) =>
  handler.name.includes('NativeView') && /ScrollView$/.test(detector.node?.children[0]?.family.viewName ?? '')
