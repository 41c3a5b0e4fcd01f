/*
 * Shows the theme as the app currently resolves it: text styles and tones, the themes and accents
 * on offer, elevation levels and the whole palette. Three hooks supply the current colours,
 * shadows and scheme, so the page follows a change of theme. Text styles, themes, accents and
 * palette roles are read from the theme module and grow with it, while tones and elevation levels
 * are listed by hand.
 */
import { View } from 'react-native'
import { AppText } from '@/ui/text/AppText'
import {
  ACCENTS,
  type Palette,
  radii,
  THEMES,
  typography,
  useColors,
  useElevation,
  useScheme,
} from '@/ui/theme/theme'
import { ComponentExample, ComponentExampleRow } from './ComponentExample'

/**
 * Object.keys is typed as string[], so the cast restores the names that AppText accepts as a
 * variant.
 */
const TEXT_VARIANTS = Object.keys(typography) as (keyof typeof typography)[]
/**
 * A hand-written selection, so a new tone has to be added here to be seen. 'inverse' is not among
 * these, as it is meant for inverted surfaces.
 */
const TEXT_TONES = ['content', 'muted', 'faint', 'accent', 'success', 'danger', 'warning'] as const
/**
 * Each name indexes the result of useElevation; `as const` lets the compiler reject a level that
 * does not exist there.
 */
const ELEVATION_LEVELS = ['flat', 'composer', 'popover', 'sheet'] as const
const DOT_STYLE = { width: 14, height: 14, borderRadius: radii.pill }

/**
 * Themes and accents share one row but store colour differently. A choice with `palettes` is a
 * theme, whose dot is the accent of its palette for the current scheme; an accent holds its colour
 * directly under the scheme. Their ids serve as keys in one list, so they must differ across both.
 * Palette tiles are 22% wide, which makes four to a row: 88% plus three gaps of 8, while a fifth
 * would exceed 100%.
 */
export function ColorExamples() {
  // Also supplies the roles of the palette example through its keys, so every property of it is
  // treated as a colour to paint.
  const colors = useColors()
  // Its style comes last in the array for each tile, so where it sets the same property as the
  // base style, the elevation wins.
  const elevation = useElevation()
  const scheme = useScheme()
  return (
    <>
      <ComponentExample name="Text styles">
        {TEXT_VARIANTS.map(variant => (
          <AppText key={variant} variant={variant}>
            {variant} · 对话 Aa 123
          </AppText>
        ))}
      </ComponentExample>
      <ComponentExample name="Text colours">
        <ComponentExampleRow>
          {TEXT_TONES.map(tone => (
            <AppText key={tone} tone={tone}>
              {tone}
            </AppText>
          ))}
        </ComponentExampleRow>
      </ComponentExample>
      <ComponentExample name="Themes and accents">
        <ComponentExampleRow>
          {[...THEMES, ...ACCENTS].map(choice => (
            <View key={choice.id} style={{ flexDirection: 'row', alignItems: 'center', gap: 6 }}>
              <View
                style={[
                  DOT_STYLE,
                  { backgroundColor: 'palettes' in choice ? choice.palettes[scheme].accent : choice[scheme] },
                ]}
              />
              <AppText variant="secondary">{choice.label}</AppText>
            </View>
          ))}
        </ComponentExampleRow>
      </ComponentExample>
      <ComponentExample name="Elevation">
        <View style={{ flexDirection: 'row', gap: 16, paddingVertical: 20 }}>
          {ELEVATION_LEVELS.map(level => (
            <View
              key={level}
              style={[
                { flex: 1, height: 72, borderRadius: radii.card, backgroundColor: colors.panel },
                { alignItems: 'center', justifyContent: 'center' },
                elevation[level],
              ]}
            >
              <AppText variant="caption">{level}</AppText>
            </View>
          ))}
        </View>
      </ComponentExample>
      <ComponentExample name="Palette">
        <View style={{ flexDirection: 'row', flexWrap: 'wrap', gap: 8 }}>
          {(Object.keys(colors) as (keyof Palette)[]).map(role => (
            <View key={role} style={{ width: '22%', gap: 2 }}>
              <View
                style={{
                  height: 32,
                  borderRadius: radii.row,
                  backgroundColor: colors[role],
                  borderWidth: 1,
                  borderColor: colors.hairline,
                }}
              />
              <AppText variant="caption" tone="muted" numberOfLines={1} style={{ fontSize: 9 }}>
                {role}
              </AppText>
            </View>
          ))}
        </View>
      </ComponentExample>
    </>
  )
}
