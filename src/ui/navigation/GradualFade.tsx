// Lets content scroll softly under a transparent header or into a bottom bar.
import { memo } from 'react'
import { StyleSheet, View, type ViewStyle } from 'react-native'
import { Gradient } from '@/platform/gradient'
import { traceKbdSync } from '../perf/trace'
import { useColors, useScheme, withAlpha } from '../theme/theme'

interface GradualFadeProps {
  edge: 'top' | 'bottom'
  height: number
  /** Default transparent. */
  color?: string
  /** How much of the height, from the edge, is plain colour. Default 0. */
  solid?: number
}

export const GradualFade = memo(function GradualFade(props: GradualFadeProps) {
  const { edgeBlurShade } = useColors()
  const shade = useScheme() === 'dark' ? edgeBlurShade : undefined
  return traceKbdSync('GradualFade', () => drawFade(props, shade))
})

export { GradualFade as GradualBlur }

function drawFade({ edge, height, color = 'transparent', solid = 0 }: GradualFadeProps, shade?: string) {
  const clear = withAlpha(color, 0)
  const band = Math.min(Math.max(solid, 0), height)
  const place: ViewStyle = { ...PLACE, height, [edge]: 0 }
  const inward = edge === 'top' ? 'bottom' : 'top'

  if (band <= 0 || band >= height) {
    const ratio = height > 0 ? band / height : 0
    return (
      <Gradient towards={inward} colors={[color, color, clear]} locations={[0, ratio, 1]} style={place} />
    )
  }
  return (
    <View style={place}>
      <View style={{ ...PLACE, height: band, [edge]: 0, backgroundColor: color }} />
      <Gradient
        towards={inward}
        colors={[color, clear]}
        style={{ ...PLACE, height: height - band, [edge]: band }}
      />
      {shade && <Gradient towards={inward} colors={[shade, 'transparent']} style={StyleSheet.absoluteFill} />}
    </View>
  )
}

const PLACE = { position: 'absolute', left: 0, right: 0, pointerEvents: 'none' } as const
