// Quotes, and alerts such as "[!NOTE]", which are written as quotes.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { useLanguage } from '@/i18n'
import { ALERT_WORDS, phoneWord } from '@/i18n/localizedLabels'
import { GlyphIcon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { readableSpeakerColor } from '@/ui/theme/contrast'
import { sizes, space, useColors, useScheme } from '@/ui/theme/theme'
import { EMPHASIS_FONT_WEIGHT } from '../markdownTextStyles'
import type { MarkdownAlertKind } from '../text/markdownTree'
import { ALERT_GLYPHS, MARKDOWN_ALERTS, markdownAlertColor } from './markdownAlertStyles'

/**
 * Draws quotes and alerts, which share one frame: a colored bar on the left with indented content.
 * A plain quote uses a neutral fill color for the bar. An alert looks up its glyph and tone by
 * kind, turns the tone into a color for the current scheme, and puts a row with icon and localized
 * title above its content. The content arrives as children that are already rendered.
 */
export function QuoteBlock({ children }: { children: ReactNode }) {
  const { fillActive } = useColors()
  return <LeftBorderBlock color={fillActive}>{children}</LeftBorderBlock>
}

export function Alert({ kind, children }: { kind: MarkdownAlertKind; children: ReactNode }) {
  const colors = useColors()
  const scheme = useScheme()
  const language = useLanguage()
  const { glyph, tone } = MARKDOWN_ALERTS[kind]
  const color = markdownAlertColor(tone, colors, scheme)
  // Bar and icon use the tone's color directly, but the title is text, so its color is derived
  // from the tone together with the surface behind it and the ink color.
  const titleColor = readableSpeakerColor(color, colors.surface, colors.ink)
  return (
    <LeftBorderBlock color={color}>
      <View
        testID={`markdown-alert-${glyph}`}
        style={{ flexDirection: 'row', alignItems: 'center', gap: space.xs }}
      >
        <GlyphIcon descriptor={ALERT_GLYPHS[glyph]} size={sizes.iconSm} color={color} />
        <AppText variant="reply" style={{ fontWeight: EMPHASIS_FONT_WEIGHT, color: titleColor }}>
          {phoneWord(ALERT_WORDS[kind], language)}
        </AppText>
      </View>
      {children}
    </LeftBorderBlock>
  )
}

function LeftBorderBlock({ color, children }: { color: string; children: ReactNode }) {
  return (
    <View
      style={{ borderLeftWidth: space.xxs, borderLeftColor: color, paddingLeft: space.lg, gap: space.xs }}
    >
      {children}
    </View>
  )
}
