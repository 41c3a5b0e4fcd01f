// Browsers can fill letters with a moving background, so no mask is needed.
import { type ComponentRef, useEffect, useRef } from 'react'
import type { Text as NativeText, TextStyle } from 'react-native'
import { Text } from '../text/Text'
import { MAX_FONT_SCALE, withAlpha } from '../theme/theme'
import type { ShimmerTextProps } from './ShimmerText'

export type { ShimmerTextProps }

export function ShimmerText({ text, style, color, highlight, spread, durationMs }: ShimmerTextProps) {
  const line = useRef<ComponentRef<typeof NativeText>>(null)

  useEffect(() => {
    const element = line.current as unknown as HTMLElement | null
    // The center of the highlight moves from 25% of the text's width before the text to 25% behind it.
    const from = `calc(-25% - ${1.5 * spread}px)`
    const to = `calc(125% + ${1.5 * spread}px)`
    const sweep = element?.animate?.([{ backgroundPositionX: from }, { backgroundPositionX: to }], {
      duration: durationMs,
      iterations: Number.POSITIVE_INFINITY,
    })
    return () => sweep?.cancel()
  }, [spread, durationMs])

  const transparentHighlight = withAlpha(highlight, 0)
  const filledLetters: object = {
    color: 'transparent',
    backgroundColor: color,
    backgroundImage: `linear-gradient(90deg, ${transparentHighlight}, ${highlight}, ${transparentHighlight})`,
    backgroundSize: `${2 * spread}px 100%`,
    backgroundRepeat: 'no-repeat',
    backgroundClip: 'text',
  }
  return (
    <Text
      ref={line}
      numberOfLines={1}
      maxFontSizeMultiplier={MAX_FONT_SCALE}
      style={[style, filledLetters as TextStyle]}
    >
      {text}
    </Text>
  )
}
