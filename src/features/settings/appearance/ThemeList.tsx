// List of the app's themes, each with a preview of its colors.
import { View } from 'react-native'
import { useT } from '@/i18n'
import { SettingsCard, SettingsHeading } from '@/ui/settings/SettingsKit'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { centeredCircleStyle, setTheme, THEMES, type Theme, themedStyles, useTheme } from '@/ui/theme/theme'
import { useOptimisticSetting } from './useOptimisticSetting'

/**
 * Renders one row for each entry of THEMES and marks the one whose id is selected. A tap moves the
 * mark first; setTheme runs after the next paint, and the mark then follows the value from
 * useTheme again. Tapping the row that is already marked does nothing.
 */
export function ThemeList() {
  const t = useT()
  const [selectedTheme, choose] = useOptimisticSetting(useTheme(), setTheme)
  return (
    <>
      <SettingsHeading>{t('Theme')}</SettingsHeading>
      <SettingsCard>
        {THEMES.map(theme => (
          <SettingsRow
            key={theme.id}
            icon={<Swatch theme={theme} />}
            label={theme.label}
            showChevron={false}
            selected={theme.id === selectedTheme}
            onPress={() => choose(theme.id)}
          />
        ))}
      </SettingsCard>
    </>
  )
}

/** Shows the theme's light and dark surface colors, and its accent color. */
function Swatch({ theme: { palettes } }: { theme: Theme }) {
  // Only the border color depends on the active theme. The fills come from the theme being
  // previewed.
  const styles = useStyles()
  return (
    <View style={styles.swatch}>
      <View style={[styles.half, { backgroundColor: palettes.light.surface }]} />
      <View style={[styles.half, { backgroundColor: palettes.dark.surface }]} />
      <View style={[styles.accent, { backgroundColor: palettes.dark.accent }]} />
    </View>
  )
}

/**
 * The two halves are 12 wide each, 24 together like the circle, and overflow cuts off their square
 * corners. The accent dot is absolute, so it lies over the halves without taking up width in the
 * row.
 */
const useStyles = themedStyles(colors => ({
  swatch: {
    ...centeredCircleStyle(24),
    flexDirection: 'row',
    overflow: 'hidden',
    borderWidth: 1,
    borderColor: colors.hairline,
  },
  half: { width: 12, height: 24 },
  accent: { position: 'absolute', width: 10, height: 10, borderRadius: 5 },
}))
