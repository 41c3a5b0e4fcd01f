// Says that a video or audio file can't be played, and offers to try again or to open it in another app.
import { Pressable, StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space } from '@/ui/theme/theme'

/** Background for texts on top of a video, in every theme. */
export const MEDIA_OVERLAY_COLOR = 'rgba(0, 0, 0, 0.72)'

/**
 * Both callbacks come from the player, and the banner only reports which button was pressed. It
 * disappears when the player's state is no longer `failed`.
 */
interface PlaybackErrorBannerProps {
  onRetry: () => void
  /**
   * Without this callback, only "Try again" is offered.
   */
  onOpenInSystem?: () => void
}

/**
 * Lies over the lower edge of the player without changing its layout, because it is positioned
 * absolutely.
 */
export function PlaybackErrorBanner({ onRetry, onOpenInSystem }: PlaybackErrorBannerProps) {
  const t = useT()
  return (
    <View style={styles.banner} role="alert">
      <AppText variant="secondary" tone="onColor">
        {t("Couldn't play this media.")}
      </AppText>
      <View style={styles.choices}>
        <BannerButton label={t('Try again')} onPress={onRetry} />
        {onOpenInSystem && <BannerButton label={t('Open in other app / Save')} onPress={onOpenInSystem} />}
      </View>
    </View>
  )
}

/**
 * Passes `onPress` on unchanged, so the callback gets the press event as its first argument.
 * `MediaPlayer` therefore wraps `onRetry` in a function that passes `true`, since its parameter
 * decides whether the media starts by itself.
 */
function BannerButton({ label, onPress }: { label: string; onPress: () => void }) {
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.choice, pressed && styles.pressed]}
    >
      <AppText variant="uiMedium" tone="onColor">
        {label}
      </AppText>
    </Pressable>
  )
}

/**
 * The buttons wrap onto another row when translated labels are too long for a narrow player.
 */
const styles = StyleSheet.create({
  banner: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    gap: space.md,
    padding: space.lg,
    backgroundColor: MEDIA_OVERLAY_COLOR,
  },
  choices: { flexDirection: 'row', flexWrap: 'wrap', gap: space.md },
  choice: {
    minHeight: 36,
    justifyContent: 'center',
    paddingHorizontal: sizes.screenPadding,
    borderRadius: radii.pill,
    backgroundColor: 'rgba(255, 255, 255, 0.16)',
  },
  pressed: { opacity: 0.7 },
})
