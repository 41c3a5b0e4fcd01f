// Uses CSS. The library for phones would have to measure each view and render it again.
import { View } from 'react-native'
import type { GradientProps } from './gradient'

export type { GradientProps }

export function Gradient({ towards, colors, locations, style }: GradientProps) {
  const stops = colors.map((color, at) => (locations ? `${color} ${100 * (locations[at] ?? 1)}%` : color))
  const backgroundImage = `linear-gradient(to ${towards}, ${stops.join()})`
  return <View style={[style, { backgroundImage }]} />
}
