// A coordinated project as a small square, tinted with its colour and holding its icon.
import { type StyleProp, View, type ViewStyle } from 'react-native'
import { Icon } from '../icons/Icon'
import { RADIUS_CURVE, square, useColors } from '../theme/theme'
import { normalizeProjectColor, resolveProjectIconName } from './projectAppearance'

interface ProjectGlyphProps {
  /** As the computer keeps them; either may be absent. */
  icon: string | null | undefined
  color: string | null | undefined
  /** Default 32. */
  size?: number
  style?: StyleProp<ViewStyle>
}

/** Colours with an alpha of about 12 and 28 per cent. */
export const tinted = {
  fill: (color: string) => `${color}1f`,
  border: (color: string) => `${color}48`,
}

export function ProjectGlyph({ icon, color, size = 32, style }: ProjectGlyphProps) {
  const colors = useColors()
  const own = normalizeProjectColor(color)
  return (
    <View
      aria-hidden
      importantForAccessibility="no-hide-descendants"
      style={[
        {
          ...square(size),
          borderRadius: Math.max(8, Math.round(size * 0.3)),
          ...RADIUS_CURVE,
          borderWidth: 1,
          borderColor: own ? tinted.border(own) : colors.hairline,
          backgroundColor: own ? tinted.fill(own) : colors.surface,
        },
        style,
      ]}
    >
      <Icon
        name={resolveProjectIconName(icon)}
        size={Math.max(14, Math.round(size * 0.56))}
        color={own ?? colors.inkSecondary}
      />
    </View>
  )
}
