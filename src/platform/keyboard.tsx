// The on-screen keyboard: its height and events, and views that make room for it.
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
  /** In this view, the user can drag the keyboard down with a finger. */
  KeyboardGestureArea,
  KeyboardProvider,
} from 'react-native-keyboard-controller'

/**
 * Returns two animated values. `height` is 0 while the keyboard is closed, and negative while it is open. `progress` is
 * 0 while the keyboard is closed, and 1 while it is open.
 */
export const useKeyboardAnimation = useReanimatedKeyboardAnimation

interface KeyboardAvoidingOptions {
  /** The view makes room for the keyboard only if this is "padding". */
  behavior?: 'padding'
  enabled?: boolean
  /** Additional free space above the keyboard. */
  keyboardVerticalOffset?: number
}

/**
 * Adds padding at the bottom, so that the keyboard doesn't cover the content. Replaces the library's own view, which
 * misses a keyboard that is already opening when the view is first rendered.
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
  /** Position of the view's lower edge in the window. */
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
    const spaceBelow = window.height - bottomEdge.value
    return { paddingBottom: needsPadding ? Math.max(0, height + keyboardVerticalOffset - spaceBelow) : 0 }
  })
  return (
    <Animated.View
      {...props}
      ref={view}
      style={[style, padding]}
      onLayout={async () => {
        const rect = view.current && (await measureInWindow(view.current))
        if (rect) bottomEdge.value = rect.y + rect.height
      }}
    />
  )
}

export type KeyboardEventName = 'will-show' | 'did-show' | 'will-hide' | 'did-hide'

/** `height` is the part of the window that the keyboard covers, or will cover at the end of its animation. */
export function onKeyboardToggle(listener: (event: KeyboardEventName, height: number) => void): () => void {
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

/**
 * Height of the part of the window that the keyboard covers. Don't use this for animations, because it only changes
 * when the keyboard opens or closes.
 */
export function useKeyboardHeight(): number {
  const [height, setHeight] = useState(() => Keyboard.metrics()?.height ?? 0)
  // Also react to the "did" events. If the component was mounted while the keyboard was moving, it has missed the
  // "will" event.
  useEffect(() => onKeyboardToggle((_, covered) => setHeight(covered)), [])
  return height
}

/**
 * Whether the window shrinks when the keyboard opens, as in a phone's browser. In the apps, the keyboard covers the
 * window.
 */
export const useIsWindowResizedByKeyboard = (): boolean => false
