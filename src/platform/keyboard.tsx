// The on-screen keyboard, followed frame by frame.
import { useEffect, useRef, useState } from 'react'
import { Keyboard, type ViewProps } from 'react-native'
import {
  KeyboardEvents,
  useKeyboardHandler,
  useReanimatedKeyboardAnimation,
  useWindowDimensions,
} from 'react-native-keyboard-controller'
import { measureInWindow, type ViewHandle } from './measureInWindow'
import Animated, { useAnimatedStyle, useSharedValue } from './motion'

export {
  KeyboardAwareScrollView,
  /** A finger dragged down over it pulls the open keyboard along. */
  KeyboardGestureArea,
  KeyboardProvider,
} from 'react-native-keyboard-controller'

/** `height` is 0 while closed and negative while open; `progress` runs from 0 to 1. */
export const useKeyboardAnimation = useReanimatedKeyboardAnimation

interface KeyboardAvoidingOptions {
  /** Without it nothing moves. */
  behavior?: 'padding'
  enabled?: boolean
  /** How much more is kept free. */
  keyboardVerticalOffset?: number
}

/**
 * Keeps its lower edge free by as much as the keyboard covers. The library's own view loses a keyboard that begins to
 * rise while the view is drawn, as it does for a field that takes the focus at once.
 */
export function KeyboardAvoidingView({
  behavior,
  enabled = true,
  keyboardVerticalOffset = 0,
  style,
  ...props
}: Omit<ViewProps, 'onLayout'> & KeyboardAvoidingOptions) {
  const window = useWindowDimensions()
  const view = useRef<ViewHandle>(null)
  const initialKeyboard = useKeyboardAnimation()
  const keyboardHeight = useSharedValue<number | null>(null)
  /** Where it ends in the window: a header above it moves it down. */
  const bottomEdge = useSharedValue(window.height)
  useKeyboardHandler(
    {
      onMove: ({ height }) => {
        'worklet'
        keyboardHeight.value = height
      },
      onInteractive: ({ height }) => {
        'worklet'
        keyboardHeight.value = height
      },
      onEnd: ({ height }) => {
        'worklet'
        keyboardHeight.value = height
      },
    },
    [],
  )
  const padding = useAnimatedStyle(() => {
    const height = keyboardHeight.value ?? -initialKeyboard.height.value
    const needsPadding = enabled && behavior === 'padding' && height > 0
    const below = window.height - bottomEdge.value
    return { paddingBottom: needsPadding ? Math.max(0, height + keyboardVerticalOffset - below) : 0 }
  })
  return (
    <Animated.View
      {...props}
      ref={view}
      style={[style, padding]}
      onLayout={async () => {
        const place = view.current && (await measureInWindow(view.current))
        if (place) bottomEdge.value = place.y + place.height
      }}
    />
  )
}

export type KeyboardEventName = 'will-show' | 'did-show' | 'will-hide' | 'did-hide'

/** Tells also how much of the window it covers, or will. */
export function onKeyboardEvent(listener: (event: KeyboardEventName, height: number) => void): () => void {
  const subscriptions = [
    KeyboardEvents.addListener('keyboardWillShow', ({ height }) => listener('will-show', height)),
    KeyboardEvents.addListener('keyboardDidShow', ({ height }) => listener('did-show', height)),
    KeyboardEvents.addListener('keyboardWillHide', () => listener('will-hide', 0)),
    KeyboardEvents.addListener('keyboardDidHide', () => listener('did-hide', 0)),
  ]
  return () => {
    for (const each of subscriptions) each.remove()
  }
}

/** How much of the window it covers, for what is laid out anew when it comes or goes. */
export function useKeyboardHeight(): number {
  const [height, setHeight] = useState(() => Keyboard.metrics()?.height ?? 0)
  // What is drawn while it moves hears only the end of that.
  useEffect(() => onKeyboardEvent((_, covered) => setHeight(covered)), [])
  return height
}

/** Whether the window ends above it, as in a phone's browser. Over the apps it lies. */
export const useKeyboardResizesWindow = (): boolean => false
