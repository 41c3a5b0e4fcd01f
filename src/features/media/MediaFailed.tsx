// Says that a video or sound can't be played, and what can be done about it.
import { Pressable, StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space } from '@/ui/theme/theme'

/** Over moving pictures, whatever the theme. */
export const SHADE = 'rgba(0, 0, 0, 0.72)'

/**
 * The banner keeps no state of its own. It stays until the parent stops rendering it, so the
 * parent has to change its state in `onRetry`.
 */
interface MediaFailedProps {
  onRetry: () => void
  onOpenInSystem?: () => void
}

/**
 * Needs a parent that it can be positioned in, because the banner is absolute and sticks to the
 * bottom edge over the content. The `alert` role lets screen readers announce the failure when it
 * appears.
 */
export function MediaFailed({ onRetry, onOpenInSystem }: MediaFailedProps) {
  const t = useT()
  return (
    <View style={styles.banner} role="alert">
      <AppText variant="secondary" tone="onColor">
        {t("Couldn't play this media.")}
      </AppText>
      <View style={styles.choices}>
        <Choice label={t('Try again')} onPress={onRetry} />
        {onOpenInSystem && <Choice label={t('Open in other app / Save')} onPress={onOpenInSystem} />}
      </View>
    </View>
  )
}

/**
 * `onPress` goes straight to `Pressable`, which passes the press event to it. A handler with an
 * optional parameter would receive that event as its argument, so wrap such handlers.
 */
function Choice({ label, onPress }: { label: string; onPress: () => void }) {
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

const styles = StyleSheet.create({
  banner: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    gap: space.md,
    padding: space.lg,
    backgroundColor: SHADE,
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
