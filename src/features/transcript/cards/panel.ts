// The ground and edge of single cards in a transcript. Rows that belong together stand in a `ChoiceCard`.
import type { ViewStyle } from 'react-native'
import { type Palette, RADIUS_CURVE, radii } from '@/ui/theme/theme'

export function panel(colors: Palette) {
  return {
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    backgroundColor: colors.panel,
  } satisfies ViewStyle
}
