// A browser makes room for its keyboard by itself: plain views serve, and nothing has to move.
import type { ReactNode } from 'react'
import { ScrollView, type ScrollViewProps, View, type ViewProps } from 'react-native'
import { makeMutable, type SharedValue } from './motion'

export function KeyboardProvider({ children }: { children: ReactNode }) {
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

export function KeyboardAwareScrollView({
  bottomOffset: _bottomOffset,
  ...list
}: ScrollViewProps & { bottomOffset?: number }) {
  return <ScrollView {...list} />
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
