// Hears of each touch of the app before anything in it does, and says what lies where on the display.
import { type ComponentRef, useEffect, useRef } from 'react'
import { type GestureResponderEvent, type NativeTouchEvent, View, type ViewProps } from 'react-native'
import {
  fabricUIManager,
  getInternalInstanceHandleFromPublicInstance,
  RawEventEmitter,
  // biome-ignore lint/suspicious/noReactNativeDeepImports: nothing public tells what lies at a place
} from 'react-native/react-private-interface'
import { useRedirectRemovedViewTouches } from './lostTouches'

/** What a finger can press, as it was when it was looked at. */
export interface PressTarget {
  /** The same object as long as it is the same button. */
  readonly button: object
  /** What it says, or is called. */
  readonly label: string
  /** A field, or what folds or opens something and can say so. */
  readonly isFieldOrExpandable: boolean
}

export interface TouchPoint {
  readonly x: number
  readonly y: number
  readonly at: number
  /** The finger stays, and a button that comes under it could take the rest of the touch for its own. */
  readonly isHeld: boolean
}

export type FindPressTarget = (x: number, y: number) => PressTarget | null

export interface TouchInterceptorHandlers {
  /** A finger came down. False keeps what lies under it from being pressed; it may still scroll and drag. */
  canPress(touch: TouchPoint, findPressTarget: FindPressTarget): boolean
  /** The same for a key that presses what has the focus, or that sends what is written there. */
  canPressByKey(at: number, isInTextField: boolean): boolean
  onUp(touch: TouchPoint): void
  /** The system took the touch for something else, a scroll mostly. */
  onCancel(): void
}

export interface TouchInterceptorProps extends ViewProps {
  handlers: TouchInterceptorHandlers
}

/** Windows above the app count as what drew them, so the root of the app hears of all. */
export function TouchInterceptor({ handlers, ...view }: TouchInterceptorProps) {
  const root = useRef<ComponentRef<typeof View>>(null)
  const { onTouchEndCapture, onTouchCancelCapture, ...lost } = useRedirectRemovedViewTouches(root)
  const movingUntil = useFlingEnd()
  const stopsFling = useRef(false)
  return (
    <View
      {...view}
      ref={root}
      {...lost}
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
/** The touch that stops a list comes right after the list's last news. */
const STOPPING_TOUCH_MS = 30

/** Until when a list may glide by itself. Android takes back the touch that stops it, and iPhones hand it on. */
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

/** On the display. An iPhone's page can be a card, and touches on it are counted from its corner. */
function displayPosition({ nativeEvent }: GestureResponderEvent) {
  const {
    pageX,
    pageY,
    screenX = pageX,
    screenY = pageY,
  } = nativeEvent as NativeTouchEvent & ScreenCoordinates
  return { x: screenX, y: screenY }
}

/** What only iPhones tell. */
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

/** When the finger was there: an app that stood still hears of a quick second tap late. */
function toPerformanceTime(timestamp: number): number {
  const now = performance.now()
  const delay = now - timestamp - clockOffset
  // The display's clock has its own start, and may rest with the phone.
  if (delay < 0 || delay > MAX_EVENT_DELAY_MS) clockOffset = now - timestamp
  return timestamp + clockOffset
}

/** React's own record of a view, from which others are reached. */
interface Fiber {
  type: unknown
  return: Fiber | null
  child: Fiber | null
  sibling: Fiber | null
  stateNode: { node: object; canonical?: { currentProps: Record<string, unknown> } } | null
}

const isView = ({ stateNode }: Fiber) => stateNode?.canonical !== undefined
const isModalWindow = ({ type }: Fiber) => /ModalHostView|FullWindowOverlay/.test(String(type))

/** A window stands among the views of what drew it, and is only searched from within. */
function findWindowRoot(fiber: Fiber): Fiber {
  let outermost = fiber
  for (let at: Fiber | null = fiber; at && !isModalWindow(at); at = at.return) if (isView(at)) outermost = at
  return outermost
}

const createTargetFinder = (event: GestureResponderEvent) => (x: number, y: number) => {
  const { target, nativeEvent } = event
  const window = findWindowRoot(getInternalInstanceHandleFromPublicInstance(target) as Fiber)
  const touch = displayPosition(event)
  const [left, top] = [x - touch.x + nativeEvent.pageX, y - touch.y + nativeEvent.pageY]
  let found = null as Fiber | null
  fabricUIManager.findNodeAtPoint(window.stateNode!.node, left, top, at => (found = at as Fiber | null))
  for (let at = found; at; at = at.return) {
    const view = at.stateNode?.canonical
    // Whatever a finger can press has this for screen readers.
    if (view?.currentProps.onClick)
      return {
        button: view,
        label: labelOf(at, view.currentProps),
        isFieldOrExpandable: isFieldOrExpandable(at, view.currentProps),
      }
  }
  // The system's switches answer by themselves, and words within a text look like any other.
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
