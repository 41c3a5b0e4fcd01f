// The browser's twin. The library measures each view first, and draws it again for that.
import { View } from 'react-native'
import type { GradientProps } from './gradient'

export type { GradientProps }

export function Gradient({ towards, colors, locations, style }: GradientProps) {
  const stops = colors.map((color, at) => (locations ? `${color} ${100 * (locations[at] ?? 1)}%` : color))
  const backgroundImage = `linear-gradient(to ${towards}, ${stops.join()})`
  return <View style={[style, { backgroundImage }]} />
}
