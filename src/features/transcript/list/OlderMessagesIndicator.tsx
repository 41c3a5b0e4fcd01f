// Shown above the first turn while older turns are loading, or after loading them has failed.
import { ActivityIndicator, Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import type { OlderMessagesState } from './useAutoLoadOlderMessages'

/**
 * Shows a spinner or a retry button in the space above the first turn, depending on the loading
 * state that the caller passes in. It draws nothing when idle, and any state other than "idle" and
 * "loading" leads to the button. It loads nothing itself: a press only calls `onRetry`, and the
 * caller then has to change the state.
 */
interface OlderMessagesIndicatorProps {
  state: OlderMessagesState
  /** Top edge of the free space above the first turn. */
  top: number
  onRetry: () => void
}

export function OlderMessagesIndicator({ state, top, onRetry }: OlderMessagesIndicatorProps) {
  const t = useT()
  const styles = useStyles()
  const { muted } = useColors()
  if (state === 'idle') return null
  return (
    <View style={[styles.place, { top }]}>
      {state === 'loading' ? (
        <ActivityIndicator color={muted} />
      ) : (
        <Pressable
          role="button"
          aria-label={t('Retry')}
          onPress={onRetry}
          style={({ pressed }) => [styles.pill, pressed && styles.pressed]}
        >
          <AppText variant="uiMedium" tone="accent">
            {t('Try again')}
          </AppText>
        </Pressable>
      )}
    </View>
  )
}

/**
 * The absolute position keeps the indicator from moving the turns when it appears or goes. Spinner
 * and button share the same height.
 */
const useStyles = themedStyles(colors => ({
  place: {
    position: 'absolute',
    left: 0,
    right: 0,
    height: sizes.touch,
    alignItems: 'center',
    justifyContent: 'center',
  },
  pill: {
    minHeight: sizes.touch,
    justifyContent: 'center',
    paddingHorizontal: space.xl,
    borderRadius: radii.pill,
  },
  pressed: { backgroundColor: colors.fillHover },
}))
