// Fades out content that scrolls under a transparent header or a bottom bar.
import { memo } from 'react'
import type { ViewStyle } from 'react-native'
import { Gradient } from '@/platform/gradient'
import { traceKbdSync } from '../perf/keyboardTrace'
import { useColors, useScheme, withAlpha } from '../theme/theme'

interface GradualFadeProps {
  edge: 'top' | 'bottom'
  height: number
  /** Default: transparent. */
  color?: string
  /** Height of the opaque part at the edge. Default 0. */
  solid?: number
}

export const GradualFade = memo(function GradualFade(props: GradualFadeProps) {
  const { edgeBlurShade } = useColors()
  const shade = useScheme() === 'dark' ? edgeBlurShade : undefined
  return traceKbdSync('GradualFade', () => renderFade(props, shade))
})

/** Another name for the same component. It doesn't blur anything. */
export { GradualFade as GradualBlur }

function renderFade({ edge, height, color = 'transparent', solid = 0 }: GradualFadeProps, shade?: string) {
  const solidFraction = height > 0 ? Math.min(Math.max(solid / height, 0), 1) : 0
  const edgeStyle: ViewStyle = { ...OVERLAY_STYLE, height, [edge]: 0 }
  const inward = edge === 'top' ? 'bottom' : 'top'
  return (
    <>
      <Gradient
        towards={inward}
        colors={[color, color, withAlpha(color, 0)]}
        locations={[0, solidFraction, 1]}
        style={edgeStyle}
      />
      {shade && solidFraction > 0 && solidFraction < 1 && (
        <Gradient towards={inward} colors={[shade, 'transparent']} style={edgeStyle} />
      )}
    </>
  )
}

const OVERLAY_STYLE = { position: 'absolute', left: 0, right: 0, pointerEvents: 'none' } as const
