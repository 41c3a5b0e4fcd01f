// A formula on its own line. It scrolls horizontally if it is wider than the screen.
import { type ComponentRef, useRef } from 'react'
import { View } from 'react-native'
import { SvgXml } from 'react-native-svg'
import { useFontScale } from '@/ui/text/useFontScale'
import { space, typography, useColors } from '@/ui/theme/theme'
import { WideContentScroll } from '../blocks/WideContentScroll'
import { exToPx } from './formula'
import type { MathInlineProps } from './MathInline'
import { useFormula } from './useFormula'

const LINE_HEIGHT = 30

export function MathBlock({ tex, muted, fallback }: MathInlineProps) {
  const { ink, inkSecondary } = useColors()
  const fontSize = typography.reply.fontSize * useFontScale()
  const viewRef = useRef<ComponentRef<typeof View>>(null)
  const formula = useFormula(tex, true, viewRef)
  if (formula === null) return fallback
  // Reserve about as much space as the formula will need once it is typeset.
  if (!formula) return <View ref={viewRef} style={{ height: tex.split('\\\\').length * LINE_HEIGHT }} />
  return (
    <WideContentScroll
      testID="markdown-math-block"
      contentContainerStyle={{ flexGrow: 1, justifyContent: 'center', paddingVertical: space.xs }}
    >
      <View role="img" aria-label={tex}>
        <SvgXml
          xml={formula.xml}
          width={exToPx(formula.widthEx, fontSize)}
          height={exToPx(formula.heightEx, fontSize)}
          color={muted ? inkSecondary : ink}
        />
      </View>
    </WideContentScroll>
  )
}
