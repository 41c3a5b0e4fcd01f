// Quotes, and the callouts that are written as quotes.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { useLanguage } from '@/i18n'
import { ALERT_WORDS, phoneWord } from '@/i18n/words'
import { GlyphIcon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { readableSpeakerColor } from '@/ui/theme/contrast'
import { sizes, space, useColors, useScheme } from '@/ui/theme/theme'
import { EMPHASIS } from '../styles'
import type { AlertKind } from '../text/tree'
import { ALERT_GLYPHS, alertColor, MARKDOWN_ALERTS } from './alerts'

export function QuoteBlock({ children }: { children: ReactNode }) {
  const { fillActive } = useColors()
  return <Barred color={fillActive}>{children}</Barred>
}

export function Alert({ kind, children }: { kind: AlertKind; children: ReactNode }) {
  const colors = useColors()
  const scheme = useScheme()
  const language = useLanguage()
  const { glyph, tone } = MARKDOWN_ALERTS[kind]
  const color = alertColor(tone, colors, scheme)
  const titleColor = readableSpeakerColor(color, colors.surface, colors.ink)
  return (
    <Barred color={color}>
      <View
        testID={`markdown-alert-${glyph}`}
        style={{ flexDirection: 'row', alignItems: 'center', gap: space.xs }}
      >
        <GlyphIcon descriptor={ALERT_GLYPHS[glyph]} size={sizes.iconSm} color={color} />
        <AppText variant="reply" style={{ fontWeight: EMPHASIS, color: titleColor }}>
          {phoneWord(ALERT_WORDS[kind], language)}
        </AppText>
      </View>
      {children}
    </Barred>
  )
}

function Barred({ color, children }: { color: string; children: ReactNode }) {
  return (
    <View
      style={{ borderLeftWidth: space.xxs, borderLeftColor: color, paddingLeft: space.lg, gap: space.xs }}
    >
      {children}
    </View>
  )
}
