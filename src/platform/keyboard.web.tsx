// In a browser, the page ends above the keyboard. So plain views are enough here.
import { type ReactNode, useEffect } from 'react'
import {
  ScrollView,
  type ScrollViewProps,
  useWindowDimensions,
  View,
  type ViewProps,
  type ViewStyle,
} from 'react-native'
import { makeMutable, type SharedValue } from './motion'
import {
  keepPageAboveKeyboard,
  MIN_PAGE_HEIGHT_PX,
  preventAutoZoom,
  useIsWindowResizedByKeyboard,
} from './pageAboveKeyboard.web'

export { useIsWindowResizedByKeyboard }

export function KeyboardProvider({ children }: { children: ReactNode }) {
  // The empty dependency list runs this once per mount, not after each render.
  useEffect(keepPageAboveKeyboard, [])
  useEffect(preventAutoZoom, [])
  return children
}

interface KeyboardAvoidingOptions {
  behavior?: string
  enabled?: boolean
  keyboardVerticalOffset?: number
}

/**
 * Takes out the options that only the phone version uses, so that they don't reach the `View`.
 */
export function KeyboardAvoidingView({
  behavior: _behavior,
  enabled: _enabled,
  keyboardVerticalOffset: _offset,
  ...view
}: ViewProps & KeyboardAvoidingOptions) {
  return <View {...view} />
}

/** Height of the button below a text field, with which the user submits the text. */
const SUBMIT_BUTTON_HEIGHT = 72

export function KeyboardAwareScrollView({
  bottomOffset = 0,
  style,
  ...list
}: ScrollViewProps & { bottomOffset?: number }) {
  const { height } = useWindowDimensions()
  const hasRoom = useIsWindowResizedByKeyboard() && height >= MIN_PAGE_HEIGHT_PX
  // Browsers leave this strip free when they scroll a focused field into view. With a
  // `bottomOffset` of 20, it is 20 + 72 = 92 pixels high. It is 0 if the window doesn't shrink or
  // is lower than `MIN_PAGE_HEIGHT_PX`.
  const scrollPaddingStyle = {
    scrollPaddingBottom: hasRoom ? bottomOffset + SUBMIT_BUTTON_HEIGHT : 0,
  } as ViewStyle
  return <ScrollView {...list} style={[style, scrollPaddingStyle]} />
}

export function KeyboardGestureArea({
  interpolator: _interpolator,
  textInputNativeID: _input,
  ...view
}: ViewProps & { interpolator?: string; textInputNativeID?: string }) {
  return <View {...view} />
}

/**
 * The listener is never called. The returned function does nothing, but lets callers unsubscribe
 * in the same way as on phones.
 */
export function onKeyboardToggle(_listener: (event: string) => void): () => void {
  return () => {}
}

/**
 * All callers share this one value, as both height and progress, so none of them may change it.
 */
const zero = makeMutable(0)

export function useKeyboardAnimation(): { height: SharedValue<number>; progress: SharedValue<number> } {
  return { height: zero, progress: zero }
}

export const useKeyboardHeight = (): number => 0
