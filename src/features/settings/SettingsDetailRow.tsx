// Row with two lines: a title, and a detail such as its status.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import type { AccessibilityValueProps } from '@/ui/accessibilityValue'
import { SETTINGS_ROW_ICON_GAP, SETTINGS_ROW_ICON_STYLE } from '@/ui/settings/SettingsKit'
import { AppText } from '@/ui/text/AppText'
import { type Palette, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

interface SettingsDetailRowProps {
  icon: ReactNode
  title: string
  detail?: string | null
  /** Color of the detail. Default "inkSecondary". */
  detailTone?: keyof Palette
  /** Color of a dot in front of the detail. Without it, there is no dot. */
  dotColor?: keyof Palette
  /** Result of `useAccessibilityValue` for the texts of both lines. Only needed if the row can be pressed. */
  accessibilityValue?: AccessibilityValueProps
  /** Shown at the end of the row, for example a switch or a button. */
  children?: ReactNode
}

export function SettingsDetailRow({
  icon,
  title,
  detail,
  detailTone,
  dotColor,
  accessibilityValue,
  children,
}: SettingsDetailRowProps) {
  const styles = useStyles()
  const colors = useColors()
  return (
    <View style={styles.row}>
      <View style={[SETTINGS_ROW_ICON_STYLE, styles.icon]}>{icon}</View>
      <View {...accessibilityValue?.valueProps} style={styles.texts}>
        <AppText tone="ink" numberOfLines={1}>
          {title}
        </AppText>
        {detail ? (
          <View style={styles.detail}>
            {dotColor && <View style={[styles.dot, { backgroundColor: colors[dotColor] }]} />}
            <AppText variant="secondary" tone={detailTone ?? 'inkSecondary'} numberOfLines={1}>
              {detail}
            </AppText>
          </View>
        ) : null}
      </View>
      {children}
    </View>
  )
}

const useStyles = themedStyles(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: SETTINGS_ROW_ICON_GAP,
    minHeight: sizes.rowTwo,
    paddingHorizontal: space.xl,
    paddingVertical: space.md,
  },
  icon: { width: 'auto', minWidth: SETTINGS_ROW_ICON_STYLE.width },
  texts: { flex: 1, minWidth: 0, gap: 1 },
  detail: { flexDirection: 'row', alignItems: 'center', gap: space.sm },
  dot: { width: sizes.dot, height: sizes.dot, borderRadius: sizes.dot / 2 },
}))
