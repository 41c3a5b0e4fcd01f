// Receives every touch in the app before any other view. It can prevent the touch from pressing anything, and finds the
// button at a position on the display.
import { type ComponentRef, useEffect, useRef } from 'react'
import {
  type GestureResponderEvent,
  type NativeTouchEvent,
  Platform,
  View,
  type ViewProps,
} from 'react-native'
import {
  fabricUIManager,
  getInternalInstanceHandleFromPublicInstance,
  RawEventEmitter,
  // biome-ignore lint/suspicious/noReactNativeDeepImports: there is no public API to find the view at a position
} from 'react-native/react-private-interface'
import { onAppStateChange } from './appState'
import { useForwardRemovedViewTouches } from './useForwardRemovedViewTouches'

/** Something that the user can press, with its state at the time of the touch. */
export interface PressTarget {
  /** Identifies the button: always the same object while the button exists. */
  readonly button: object
  /** The accessibility label or the visible text. */
  readonly label: string
  /** True for a text field, and for an element that can be expanded. */
  readonly isFieldOrExpandable: boolean
}

export interface TouchPoint {
  readonly x: number
  readonly y: number
  /** The time of the touch, on the clock of `performance.now()`. */
  readonly at: number
  /**
   * True if the finger is still down, and could press a button that appears under it. This only happens in browsers.
   */
  readonly isHeld: boolean
}

export type FindPressTarget = (x: number, y: number) => PressTarget | null

export interface TouchInterceptorHandlers {
  /**
   * Called when a finger touches the display. If it returns false, the finger can scroll and drag, but not press
   * anything.
   */
  canPress(touch: TouchPoint, findPressTarget: FindPressTarget): boolean
  /**
   * Like `canPress`, for a key that presses the focused element. `isInTextField` is true for a key that submits a text
   * field.
   */
  canPressByKey(at: number, isInTextField: boolean): boolean
  onUp(touch: TouchPoint): void
  /** The system has taken over the touch, usually to scroll. */
  onCancel(): void
}

export interface TouchInterceptorProps extends ViewProps {
  handlers: TouchInterceptorHandlers
}

/**
 * Must be the root of the app. It also receives touches in modal windows, because React treats these as children of the
 * component that renders them.
 */
export function TouchInterceptor({ handlers, ...view }: TouchInterceptorProps) {
  const root = useRef<ComponentRef<typeof View>>(null)
  const { onTouchEndCapture, onTouchCancelCapture, ...otherTouchProps } = useForwardRemovedViewTouches(root)
  const movingUntil = useFlingEnd()
  const stopsFling = useRef(false)
  useEffect(() => onAppStateChange(remeasureClockAfterSleep), [])
  return (
    <View
      {...view}
      ref={root}
      {...otherTouchProps}
      onStartShouldSetResponderCapture={event => {
        stopsFling.current = performance.now() < movingUntil.current
        return !handlers.canPress(toTouchPoint(event), createTargetFinder(event))
      }}
      onTouchEndCapture={event => {
        onTouchEndCapture()
        if (stopsFling.current) handlers.onCancel()
        else handlers.onUp(toTouchPoint(event))
      }}
      onTouchCancelCapture={() => {
        onTouchCancelCapture()
        handlers.onCancel()
      }}
    />
  )
}

const MAX_FLING_MS = 3000
/** A touch within this time after the last event of a moving list has probably stopped the list. */
const STOPPING_TOUCH_MS = 30

/**
 * Returns the time until which a list may still be moving by itself. Until then, a touch only stops the list. Android
 * cancels such touches, but iPhones don't.
 */
function useFlingEnd() {
  const until = useRef(0)
  useEffect(() => {
    const extendBy = (ms: number) => () => {
      until.current = performance.now() + ms
    }
    const subscriptions = [
      RawEventEmitter.addListener('topMomentumScrollBegin', extendBy(MAX_FLING_MS)),
      RawEventEmitter.addListener('topMomentumScrollEnd', extendBy(STOPPING_TOUCH_MS)),
    ]
    return () => {
      for (const each of subscriptions) each.remove()
    }
  }, [])
  return until
}

/** Position on the display. On iPhones, a page can be a card, and `pageX` and `pageY` are relative to the card. */
function displayPosition({ nativeEvent }: GestureResponderEvent) {
  const {
    pageX,
    pageY,
    screenX = pageX,
    screenY = pageY,
  } = nativeEvent as NativeTouchEvent & ScreenCoordinates
  return { x: screenX, y: screenY }
}

/** Only iPhones send these. */
interface ScreenCoordinates {
  screenX?: number
  screenY?: number
}

const toTouchPoint = (event: GestureResponderEvent): TouchPoint => ({
  ...displayPosition(event),
  at: toPerformanceTime(event.nativeEvent.timestamp),
  isHeld: false,
})

const MAX_EVENT_DELAY_MS = 5000
let clockOffset = 0

/**
 * Converts the timestamp of a touch to the clock of `performance.now()`. The current time would be wrong, because
 * events arrive late while the app is busy.
 */
function toPerformanceTime(timestamp: number): number {
  const now = performance.now()
  const delay = now - timestamp - clockOffset
  // The clock for touches has a different start, and may pause while the phone sleeps. If the delay is impossible,
  // measure the difference again.
  if (delay < 0 || delay > MAX_EVENT_DELAY_MS) clockOffset = now - timestamp
  return timestamp + clockOffset
}

/**
 * While an iPhone sleeps, only the clock for touches pauses. After a short sleep, touches would seem to be up to
 * `MAX_EVENT_DELAY_MS` old, and would be ignored.
 */
function remeasureClockAfterSleep(appState: string): void {
  if (Platform.OS === 'ios' && appState === 'background') clockOffset = Number.POSITIVE_INFINITY
}

/** React's internal record of a view, which leads to its parent, children and siblings. */
interface Fiber {
  type: unknown
  return: Fiber | null
  child: Fiber | null
  sibling: Fiber | null
  stateNode: { node: object; canonical?: { currentProps: Record<string, unknown> } } | null
}

const isView = ({ stateNode }: Fiber) => stateNode?.canonical !== undefined
const isModalWindow = ({ type }: Fiber) => /ModalHostView|FullWindowOverlay/.test(String(type))

/**
 * Returns the outermost view in the window that was touched. The search for a button has to start there, because it
 * doesn't find anything in other windows.
 */
function findWindowRoot(fiber: Fiber): Fiber {
  let outermost = fiber
  for (let at: Fiber | null = fiber; at && !isModalWindow(at); at = at.return) if (isView(at)) outermost = at
  return outermost
}

const createTargetFinder = (event: GestureResponderEvent) => (x: number, y: number) => {
  const { target, nativeEvent } = event
  const windowRoot = findWindowRoot(getInternalInstanceHandleFromPublicInstance(target) as Fiber)
  const touch = displayPosition(event)
  const [left, top] = [x - touch.x + nativeEvent.pageX, y - touch.y + nativeEvent.pageY]
  let found = null as Fiber | null
  fabricUIManager.findNodeAtPoint(windowRoot.stateNode!.node, left, top, at => (found = at as Fiber | null))
  for (let at = found; at; at = at.return) {
    const view = at.stateNode?.canonical
    // Every pressable element has this prop, for screen readers.
    if (view?.currentProps.onClick)
      return {
        button: view,
        label: labelOf(at, view.currentProps),
        isFieldOrExpandable: isFieldOrExpandable(at, view.currentProps),
      }
  }
  // The view may still be pressable: native switches and links within a text don't have `onClick`.
  return found && { button: found.stateNode!.canonical!, label: '', isFieldOrExpandable: false }
}

const isFieldOrExpandable = ({ type }: Fiber, { accessibilityState }: Record<string, unknown>) =>
  /TextInput/.test(String(type)) || (accessibilityState as { expanded?: boolean })?.expanded !== undefined

function labelOf(button: Fiber, { accessibilityLabel: label }: Record<string, unknown>): string {
  if (typeof label === 'string') return label
  const texts: unknown[] = []
  const collectTexts = (fiber: Fiber | null) => {
    for (let at = fiber; at; at = at.sibling) {
      const inside = [at.stateNode?.canonical?.currentProps.children].flat()
      texts.push(...inside.filter(each => typeof each === 'string' || typeof each === 'number'))
      collectTexts(at.child)
    }
  }
  collectTexts(button.child)
  return texts.join(' ')
}
