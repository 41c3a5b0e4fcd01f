// A formula within text, aligned with the baseline.
import { type ComponentRef, type ReactNode, useRef } from 'react'
import { Platform, View } from 'react-native'
import { SvgXml } from 'react-native-svg'
import { Text } from '@/ui/text/Text'
import { useFontScale } from '@/ui/text/useFontScale'
import { typography, useColors } from '@/ui/theme/theme'
import { exToPx } from './formula'
import { useFormula } from './useFormula'

export interface MathInlineProps {
  tex: string
  muted: boolean
  /** Shown if the formula can't be typeset. */
  fallback: ReactNode
}

const FONT_SIZE = Math.round(typography.reply.fontSize * 0.94 * 10) / 10

/** Phones place a view within text slightly below the baseline, browsers exactly on it. */
const BASELINE_OFFSET = Platform.OS === 'web' ? 0 : 2

export function MathInline({ tex, muted, fallback }: MathInlineProps) {
  const { ink, inkSecondary } = useColors()
  const fontSize = FONT_SIZE * useFontScale()
  const viewRef = useRef<ComponentRef<typeof Text>>(null)
  const formula = useFormula(tex, false, viewRef)
  if (formula === null) return fallback
  // Reserve about as much space as the formula will need once it is typeset.
  if (!formula) {
    return (
      <Text ref={viewRef} style={{ color: 'transparent' }}>
        {tex.replace(/\\[a-z]+|[{}^_]/gi, '')}
      </Text>
    )
  }
  const height = exToPx(formula.heightEx, fontSize)
  const offsetY = Math.round(exToPx(formula.depthEx, fontSize)) - BASELINE_OFFSET
  return (
    <View
      testID="markdown-math-inline"
      role="img"
      aria-label={tex}
      style={{
        width: exToPx(formula.widthEx, fontSize),
        // In a narrow column the formula shrinks. Otherwise it would overlap the next column.
        maxWidth: '100%',
        minHeight: Math.ceil(height),
        justifyContent: 'center',
        transform: [{ translateY: offsetY }],
      }}
    >
      <SvgXml xml={formula.xml} width="100%" height={height} color={muted ? inkSecondary : ink} />
    </View>
  )
}
