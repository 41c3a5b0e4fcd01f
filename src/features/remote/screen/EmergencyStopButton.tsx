// Stops all agents immediately. Sheets that cover the remote screen have their own copy of the button, so that it can be
// reached while they are open.
import { Pressable } from 'react-native'
import { useT } from '@/i18n'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, themedStyles, useColors, weights } from '@/ui/theme/theme'

export function EmergencyStopButton({ onPress }: { onPress: () => void }) {
  const t = useT()
  const styles = useStyles()
  const { onColor } = useColors()
  return (
    <Pressable
      role="button"
      aria-label={t('Emergency stop')}
      onPress={onPress}
      style={({ pressed }) => [styles.stop, pressed && styles.pressed]}
    >
      <Icon name="stop" size={sizes.iconSm} color={onColor} />
      <AppText variant="secondary" tone="onColor" style={styles.words}>
        {t('Stop')}
      </AppText>
    </Pressable>
  )
}

const useStyles = themedStyles(colors => ({
  stop: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    minHeight: sizes.touch,
    paddingHorizontal: space.xl,
    borderRadius: radii.pill,
    backgroundColor: colors.danger,
  },
  words: { fontWeight: weights.medium },
  pressed: { opacity: 0.72 },
}))
