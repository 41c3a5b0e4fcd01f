// Tells the user that an app update is available.
import { Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { SettingsCard } from '@/ui/settings/SettingsKit'
import { AppText } from '@/ui/text/AppText'
import { centeredCircleStyle, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useAppUpdate } from './useAppUpdate'

/**
 * Shows a card with two separate press targets: the row opens the update sheet, and the cross
 * dismisses the banner. Visibility, version and both actions come from `useAppUpdate`, so the
 * banner keeps no state of its own and disappears when that shared state says so.
 */
export function AppUpdateBanner() {
  const t = useT()
  const styles = useStyles()
  const { accent, inkSecondary } = useColors()
  const { bannerVisible, availableManifest, openSheet, dismissBanner } = useAppUpdate()
  // The flag decides about showing, and the manifest supplies the version read below, so both are
  // needed. The return stays behind the hooks, because React requires the same hooks in each
  // render.
  if (!bannerVisible || !availableManifest) return null
  // Also serves as the row's accessible name, so a screen reader announces the version instead of
  // the row's separate texts.
  const title = t('Tarn v{version} is available', { version: availableManifest.version })
  return (
    <SettingsCard>
      <View testID="app-update-banner" style={styles.banner}>
        <RowButton role="button" aria-label={title} onPress={openSheet} style={styles.main}>
          <View style={styles.badge}>
            <Icon name="sparkle" size={18} color={accent} />
          </View>
          <View style={styles.texts}>
            <AppText tone="ink" numberOfLines={1}>
              {title}
            </AppText>
            <AppText variant="secondary" tone="inkSecondary" numberOfLines={1}>
              {t('Tap to review release notes and update.')}
            </AppText>
          </View>
          <AppText variant="secondary" tone="accent">
            {t('Update now')}
          </AppText>
        </RowButton>
        <Pressable
          role="button"
          aria-label={t('Close')}
          hitSlop={8}
          onPress={dismissBanner}
          style={styles.close}
        >
          <Icon name="close" size={18} color={inkSecondary} />
        </Pressable>
      </View>
    </SettingsCard>
  )
}

/**
 * Leaves (32 − 18) / 2 = 7 around the icon.
 */
const BADGE_SIZE = 32

const useStyles = themedStyles(colors => ({
  banner: { flexDirection: 'row', alignItems: 'center' },
  main: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: sizes.row,
    paddingLeft: space.xl,
    paddingVertical: space.lg,
  },
  badge: { ...centeredCircleStyle(BADGE_SIZE), backgroundColor: colors.fillSecondary },
  texts: { flex: 1 },
  close: { padding: space.lg, paddingRight: space.xl },
}))
