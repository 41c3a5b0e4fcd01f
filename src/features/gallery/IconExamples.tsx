/*
 * Draws the whole icon set as a labelled grid, then a short row that varies size, stroke width and
 * colour. The grid and its title both read one list taken from the icon registry, so an icon added
 * there appears here and is counted without an edit.
 */
import { View } from 'react-native'
import { Icon, type IconName, TARN_ICONS } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { useColors } from '@/ui/theme/theme'
import { ComponentExample, ComponentExampleRow } from './ComponentExample'

/**
 * `Object.keys` is typed as `string[]`, so the cast restores the name type that `Icon` takes. The
 * list is built once, when the module loads.
 */
const ICON_NAMES = Object.keys(TARN_ICONS) as IconName[]

/**
 * A cell is 16.6% wide, so six fit in a row (6 × 16.6 = 99.6%) and the seventh wraps.
 */
export function IconExamples() {
  const colors = useColors()
  return (
    <>
      <ComponentExample name={`The ${ICON_NAMES.length} icons at 24`}>
        <View style={{ flexDirection: 'row', flexWrap: 'wrap' }}>
          {ICON_NAMES.map(name => (
            <View key={name} style={{ width: '16.6%', alignItems: 'center', paddingVertical: 8, gap: 4 }}>
              <Icon name={name} size={24} />
              <AppText
                variant="caption"
                tone="muted"
                numberOfLines={1}
                style={{ fontSize: 8, lineHeight: 11 }}
              >
                {name}
              </AppText>
            </View>
          ))}
        </View>
      </ComponentExample>
      <ComponentExample name="Sizes 14, 16, 20, 24 · strokes 1.5 and 2.2 · accent">
        <ComponentExampleRow>
          {[14, 16, 20, 24].map(size => (
            <Icon key={size} name="settings" size={size} />
          ))}
          <Icon name="search" strokeWidth={2.2} />
          <Icon name="compose" strokeWidth={2.2} />
          <Icon name="more" color={colors.accent} />
          <Icon name="waveform" color={colors.accent} />
        </ComponentExampleRow>
      </ComponentExample>
    </>
  )
}
