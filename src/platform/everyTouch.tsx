// Hears of each touch of the app before anything in it does, and says what lies where on the display.
import { type ComponentRef, useRef } from 'react'
import { type GestureResponderEvent, View, type ViewProps } from 'react-native'
import {
  fabricUIManager,
  getInternalInstanceHandleFromPublicInstance,
  // biome-ignore lint/suspicious/noReactNativeDeepImports: nothing public tells what lies at a place
} from 'react-native/react-private-interface'
import { useLostTouches } from './lostTouches'

/** What a finger can press, as it was when it was looked at. */
export interface Pressable {
  /** The same object as long as it is the same button. */
  readonly button: object
  /** What it says, or is called. */
  readonly words: string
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
  return (
    <View
      {...view}
      ref={root}
      {...lost}
      onStartShouldSetResponderCapture={event => !watch.mayPress(touchOf(event), lookingUnder(event))}
      onTouchEndCapture={event => {
        onTouchEndCapture()
        watch.onUp(touchOf(event))
      }}
      onTouchCancelCapture={() => {
        onTouchCancelCapture()
        watch.onLost()
      }}
    />
  )
}

const touchOf = ({ nativeEvent: { pageX, pageY } }: GestureResponderEvent): Touch => ({
  x: pageX,
  y: pageY,
  at: performance.now(),
  isHeld: false,
})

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

const lookingUnder =
  ({ target }: GestureResponderEvent) =>
  (x: number, y: number) => {
    const window = outermostInWindow(getInternalInstanceHandleFromPublicInstance(target) as Fiber)
    let found = null as Fiber | null
    fabricUIManager.findNodeAtPoint(window.stateNode!.node, x, y, at => (found = at as Fiber | null))
    for (let at = found; at; at = at.return) {
      const view = at.stateNode?.canonical
      // Whatever a finger can press has this for screen readers.
      if (view?.currentProps.onClick) return { button: view, words: wordsOf(at, view.currentProps) }
    }
    // The system's switches answer by themselves, and words within a text look like any other.
    return found && { button: found.stateNode!.canonical!, words: '' }
  }

/** A ticked box is another one, too. */
function wordsOf(button: Fiber, props: Record<string, unknown>): string {
  const { accessibilityLabel: label, accessibilityState: state } = props
  const words: unknown[] = (state as { checked?: boolean } | undefined)?.checked ? ['✓'] : []
  if (typeof label === 'string') return [label, ...words].join(' ')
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
