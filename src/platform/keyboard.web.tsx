// A browser's page ends above the keyboard: plain views serve, and nothing has to move.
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
import { endAboveKeyboard, keepSize, LEAST_ROOM, useKeyboardTakesRoom } from './pageAboveKeyboard.web'

export { useKeyboardTakesRoom }

export function KeyboardProvider({ children }: { children: ReactNode }) {
  useEffect(endAboveKeyboard, [])
  useEffect(keepSize, [])
  return children
}

interface AvoidingOptions {
  behavior?: string
  enabled?: boolean
  keyboardVerticalOffset?: number
}

export function KeyboardAvoidingView({
  behavior: _behavior,
  enabled: _enabled,
  keyboardVerticalOffset: _offset,
  ...view
}: ViewProps & AvoidingOptions) {
  return <View {...view} />
}

/** Of the button that takes what was written. */
const BUTTON_ROOM = 72

export function KeyboardAwareScrollView({
  bottomOffset = 0,
  style,
  ...list
}: ScrollViewProps & { bottomOffset?: number }) {
  const { height } = useWindowDimensions()
  const hasRoom = useKeyboardTakesRoom() && height >= LEAST_ROOM
  const below = { scrollPaddingBottom: hasRoom ? bottomOffset + BUTTON_ROOM : 0 } as ViewStyle
  return <ScrollView {...list} style={[style, below]} />
}

export function KeyboardGestureArea({
  interpolator: _interpolator,
  textInputNativeID: _input,
  ...view
}: ViewProps & { interpolator?: string; textInputNativeID?: string }) {
  return <View {...view} />
}

export function onKeyboardEvent(_listener: (event: string) => void): () => void {
  return () => {}
}

const closed = makeMutable(0)

export function useKeyboardMotion(): { height: SharedValue<number>; progress: SharedValue<number> } {
  return { height: closed, progress: closed }
}

export const useKeyboardHeight = (): number => 0
