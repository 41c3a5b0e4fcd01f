// The round icon button of the app's headers.
import { type StyleProp, View, type ViewStyle } from 'react-native'
import { Icon, type IconName } from '../icons/Icon'
import { radii, sizes, themedStyles, useColors, VIEWER_COLORS } from '../theme/theme'
import { LiquidView } from './LiquidView'

interface CircleButtonProps {
  icon: IconName
  label?: string
  onPress?: () => void
  onPressIn?: () => void
  /** Toggled on: the icon has the accent color. */
  on?: boolean
  /** Shows a dot on the button, because there is something new behind it. */
  badge?: boolean
  disabled?: boolean
  /** White on a dark background, for use over images in every theme. */
  light?: boolean
  /** Default 40. */
  size?: number
  /** Default 20. */
  iconSize?: number
  style?: StyleProp<ViewStyle>
  testID?: string
}

const noop = () => {}

export function CircleButton({
  icon,
  label,
  onPress = noop,
  onPressIn,
  on = false,
  badge = false,
  disabled = false,
  light = false,
  size = sizes.iconButtonVisual,
  iconSize = sizes.icon,
  style,
  testID,
}: CircleButtonProps) {
  const styles = useStyles()
  const { accent } = useColors()
  return (
    <View testID={testID} style={[{ position: 'relative' }, style]}>
      <LiquidView
        borderRadius={size / 2}
        innerStyle={{ width: size, height: size }}
        accessibilityLabel={label}
        disabled={disabled}
        tintColor={light ? TINT_OVER_IMAGES : undefined}
        onPress={onPress}
        onPressIn={onPressIn}
      >
        <Icon name={icon} size={iconSize} color={on ? accent : light ? VIEWER_COLORS.content : undefined} />
      </LiquidView>
      {badge && <View style={styles.badge} />}
    </View>
  )
}

const TINT_OVER_IMAGES = 'rgba(40, 40, 40, 0.72)'
const BADGE_SIZE = sizes.dot + 2

const useStyles = themedStyles(colors => ({
  badge: {
    position: 'absolute',
    top: 1,
    right: 1,
    width: BADGE_SIZE,
    height: BADGE_SIZE,
    borderRadius: radii.pill,
    borderWidth: 1.5,
    borderColor: colors.paper,
    backgroundColor: colors.accent,
    pointerEvents: 'none',
  },
}))
