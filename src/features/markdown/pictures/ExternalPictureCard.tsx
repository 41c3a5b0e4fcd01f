// A placeholder for a picture from another host, which is loaded only when the user presses it.
import { Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import { hostOf } from '@/i18n/names'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

/**
 * Sends no request itself. It names the picture and its host, so that the user can decide before
 * anything is fetched, and keeps no state: the caller has to replace the card once `onLoad` was
 * called.
 */
export function ExternalPictureCard({
  uri,
  name,
  onLoad,
}: {
  /**
   * Used only for the text. If no host can be read from it, the whole address is displayed
   * instead.
   */
  uri: string
  name: string
  /**
   * In `Picture`, this remembers the source and renders again, which puts the real picture in this
   * place.
   */
  onLoad: () => void
}) {
  const t = useT()
  const styles = useStyles()
  const { inkSecondary } = useColors()
  return (
    <Pressable
      role="button"
      onPress={onLoad}
      style={({ pressed }) => [styles.card, pressed && styles.pressed]}
    >
      <Icon name="image" size={sizes.iconSm} color={inkSecondary} />
      <View style={{ flex: 1 }}>
        <AppText variant="secondary" numberOfLines={2}>
          {name}
        </AppText>
        <AppText variant="caption" tone="inkSecondary">
          {t('Tap to load from {host}', { host: hostOf(uri) ?? uri })}
        </AppText>
      </View>
    </Pressable>
  )
}

const useStyles = themedStyles(colors => ({
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    padding: space.lg,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    backgroundColor: colors.fillSecondary,
  },
  pressed: { backgroundColor: colors.fillHover },
}))
