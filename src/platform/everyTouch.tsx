// Hears of each touch of the app before anything in it does, and says what lies where on the display.
import { type ComponentRef, useEffect, useRef } from 'react'
import { type GestureResponderEvent, type NativeTouchEvent, View, type ViewProps } from 'react-native'
import {
  fabricUIManager,
  getInternalInstanceHandleFromPublicInstance,
  RawEventEmitter,
  // biome-ignore lint/suspicious/noReactNativeDeepImports: nothing public tells what lies at a place
} from 'react-native/react-private-interface'
import { useLostTouches } from './lostTouches'

/** What a finger can press, as it was when it was looked at. */
export interface Pressable {
  /** The same object as long as it is the same button. */
  readonly button: object
  /** What it says, or is called. */
  readonly words: string
  /** A field, or what folds or opens something and can say so. */
  readonly opens: boolean
}

export interface Touch {
  readonly x: number
  readonly y: number
  readonly at: number
  /** The finger stays, and a button that comes under it could take the rest of the touch for its own. */
  readonly isHeld: boolean
}

export type WhatLiesAt = (x: number, y: number) => Pressable | null

export interface TouchWatch {
  /** A finger came down. False keeps what lies under it from being pressed; it may still scroll and drag. */
  mayPress(touch: Touch, whatLiesAt: WhatLiesAt): boolean
  /** The same for a key that presses what has the focus, or that sends what is written there. */
  mayPressByKey(at: number, writes: boolean): boolean
  onUp(touch: Touch): void
  /** The system took the touch for something else, a scroll mostly. */
  onLost(): void
}

export interface EveryTouchProps extends ViewProps {
  watch: TouchWatch
}

/** Windows above the app count as what drew them, so the root of the app hears of all. */
export function EveryTouch({ watch, ...view }: EveryTouchProps) {
  const root = useRef<ComponentRef<typeof View>>(null)
  const { onTouchEndCapture, onTouchCancelCapture, ...lost } = useLostTouches(root)
  const glidesUntil = useGlides()
  const stopsGlide = useRef(false)
  return (
    <View
      {...view}
      ref={root}
      {...lost}
      onStartShouldSetResponderCapture={event => {
        stopsGlide.current = performance.now() < glidesUntil.current
        return !watch.mayPress(touchOf(event), lookingUnder(event))
      }}
      onTouchEndCapture={event => {
        onTouchEndCapture()
        if (stopsGlide.current) watch.onLost()
        else watch.onUp(touchOf(event))
      }}
      onTouchCancelCapture={() => {
        onTouchCancelCapture()
        watch.onLost()
      }}
    />
  )
}

const LONGEST_GLIDE_MS = 3000
/** The touch that stops a list comes right after the list's last news. */
const NEWS_MS = 30

/** Until when a list may glide by itself. Android takes back the touch that stops it, and iPhones hand it on. */
function useGlides() {
  const until = useRef(0)
  useEffect(() => {
    const glidesFor = (ms: number) => () => {
      until.current = performance.now() + ms
    }
    const heard = [
      RawEventEmitter.addListener('topMomentumScrollBegin', glidesFor(LONGEST_GLIDE_MS)),
      RawEventEmitter.addListener('topMomentumScrollEnd', glidesFor(NEWS_MS)),
    ]
    return () => {
      for (const each of heard) each.remove()
    }
  }, [])
  return until
}

/** On the display. An iPhone's page can be a card, and touches on it are counted from its corner. */
function placeOf({ nativeEvent }: GestureResponderEvent) {
  const { pageX, pageY, screenX = pageX, screenY = pageY } = nativeEvent as NativeTouchEvent & OnDisplay
  return { x: screenX, y: screenY }
}

/** What only iPhones tell. */
interface OnDisplay {
  screenX?: number
  screenY?: number
}

const touchOf = (event: GestureResponderEvent): Touch => ({
  ...placeOf(event),
  at: onOwnClock(event.nativeEvent.timestamp),
  isHeld: false,
})

const LONGEST_STANDSTILL_MS = 5000
let clocksApart = 0

/** When the finger was there: an app that stood still hears of a quick second tap late. */
function onOwnClock(timestamp: number): number {
  const now = performance.now()
  const late = now - timestamp - clocksApart
  // The display's clock has its own start, and may rest with the phone.
  if (late < 0 || late > LONGEST_STANDSTILL_MS) clocksApart = now - timestamp
  return timestamp + clocksApart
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
const isWindow = ({ type }: Fiber) => /ModalHostView|FullWindowOverlay/.test(String(type))

/** A window stands among the views of what drew it, and is only searched from within. */
function outermostInWindow(touched: Fiber): Fiber {
  let outermost = touched
  for (let at: Fiber | null = touched; at && !isWindow(at); at = at.return) if (isView(at)) outermost = at
  return outermost
}

const lookingUnder = (event: GestureResponderEvent) => (x: number, y: number) => {
  const { target, nativeEvent } = event
  const window = outermostInWindow(getInternalInstanceHandleFromPublicInstance(target) as Fiber)
  const touch = placeOf(event)
  const [left, top] = [x - touch.x + nativeEvent.pageX, y - touch.y + nativeEvent.pageY]
  let found = null as Fiber | null
  fabricUIManager.findNodeAtPoint(window.stateNode!.node, left, top, at => (found = at as Fiber | null))
  for (let at = found; at; at = at.return) {
    const view = at.stateNode?.canonical
    // Whatever a finger can press has this for screen readers.
    if (view?.currentProps.onClick)
      return { button: view, words: wordsOf(at, view.currentProps), opens: opens(at, view.currentProps) }
  }
  // The system's switches answer by themselves, and words within a text look like any other.
  return found && { button: found.stateNode!.canonical!, words: '', opens: false }
}

const opens = ({ type }: Fiber, { accessibilityState }: Record<string, unknown>) =>
  /TextInput/.test(String(type)) || (accessibilityState as { expanded?: boolean })?.expanded !== undefined

function wordsOf(button: Fiber, { accessibilityLabel: label }: Record<string, unknown>): string {
  if (typeof label === 'string') return label
  const words: unknown[] = []
  const read = (fiber: Fiber | null) => {
    for (let at = fiber; at; at = at.sibling) {
      const inside = [at.stateNode?.canonical?.currentProps.children].flat()
      words.push(...inside.filter(each => typeof each === 'string' || typeof each === 'number'))
      read(at.child)
    }
  }
  read(button.child)
  return words.join(' ')
}
