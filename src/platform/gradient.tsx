// A linear gradient towards one side of a view.
import { LinearGradient } from 'expo-linear-gradient'
import type { StyleProp, ViewStyle } from 'react-native'

export interface GradientProps {
  towards: keyof typeof DIRECTIONS
  colors: readonly [string, string, ...string[]]
  /** Position of each color, from 0 to 1. By default, the colors are evenly spaced. */
  locations?: readonly [number, number, ...number[]]
  style?: StyleProp<ViewStyle>
}

const DIRECTIONS = {
  top: { start: { x: 0.5, y: 1 }, end: { x: 0.5, y: 0 } },
  bottom: { start: { x: 0.5, y: 0 }, end: { x: 0.5, y: 1 } },
  left: { start: { x: 1, y: 0.5 }, end: { x: 0, y: 0.5 } },
  right: { start: { x: 0, y: 0.5 }, end: { x: 1, y: 0.5 } },
}

export function Gradient({ towards, ...props }: GradientProps) {
  return <LinearGradient {...DIRECTIONS[towards]} {...props} />
}
