// The icon of a coordinated project, in a small square tinted with the project's color.
import { type StyleProp, View, type ViewStyle } from 'react-native'
import { Icon } from '../icons/Icon'
import { centeredSquareStyle, RADIUS_CURVE, useColors } from '../theme/theme'
import { normalizeProjectColor, resolveProjectIconName } from './projectAppearance'

interface ProjectGlyphProps {
  /** As stored on the computer. */
  icon: string | null | undefined
  color: string | null | undefined
  /** Default 32. */
  size?: number
  style?: StyleProp<ViewStyle>
}

/**
 * Translucent versions of a project's hex color: 12 percent opaque for the background, and 28 percent for the border.
 */
export const projectTintColors = {
  fill: (color: string) => `${color}1f`,
  border: (color: string) => `${color}48`,
}

export function ProjectGlyph({ icon, color, size = 32, style }: ProjectGlyphProps) {
  const colors = useColors()
  const projectColor = normalizeProjectColor(color)
  return (
    <View
      aria-hidden
      importantForAccessibility="no-hide-descendants"
      style={[
        {
          ...centeredSquareStyle(size),
          borderRadius: Math.max(8, Math.round(size * 0.3)),
          ...RADIUS_CURVE,
          borderWidth: 1,
          borderColor: projectColor ? projectTintColors.border(projectColor) : colors.hairline,
          backgroundColor: projectColor ? projectTintColors.fill(projectColor) : colors.surface,
        },
        style,
      ]}
    >
      <Icon
        name={resolveProjectIconName(icon)}
        size={Math.max(14, Math.round(size * 0.56))}
        color={projectColor ?? colors.inkSecondary}
      />
    </View>
  )
}
