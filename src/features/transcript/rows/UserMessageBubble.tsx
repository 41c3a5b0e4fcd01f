// The bubble around a message from the user. A long press opens the menu of the message, or copies its text in a room.
import type { ReactNode } from 'react'
import { Pressable, View } from 'react-native'
import { selectableTextPressProps } from '@/platform/selectableTextPressProps'
import { longPressProps } from '@/ui/menus/longPressProps'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, sizes, space, themedStyles } from '@/ui/theme/theme'

export function UserMessageBubble({
  onLongPress,
  children,
}: {
  onLongPress: () => void
  children: ReactNode
}) {
  const styles = useStyles()
  return (
    <View style={styles.row}>
      <Pressable
        // Otherwise, VoiceOver treats the bubble as a single element, and can't reach anything in it.
        accessible={false}
        {...longPressProps(onLongPress)}
        {...selectableTextPressProps}
        style={({ pressed }) => [styles.bubble, pressed && styles.pressed]}
      >
        {children}
      </Pressable>
    </View>
  )
}

export function MessageBubbleLink({ label, onPress }: { label: string; onPress: () => void }) {
  const styles = useStyles()
  return (
    <Pressable
      role="button"
      hitSlop={space.lg}
      onPress={onPress}
      style={({ pressed }) => [styles.link, pressed && PRESSED_STYLE]}
    >
      <AppText variant="captionMedium" tone="inkSecondary">
        {label}
      </AppText>
    </Pressable>
  )
}

const useStyles = themedStyles(colors => ({
  row: { paddingHorizontal: sizes.screenPadding, alignItems: 'flex-end' },
  bubble: {
    maxWidth: '85%',
    cursor: 'auto',
    paddingHorizontal: space.xl,
    paddingVertical: space.md + 1,
    borderRadius: radii.bubble,
    ...RADIUS_CURVE,
    backgroundColor: colors.bubbleUser,
  },
  pressed: { opacity: 0.8 },
  link: { alignSelf: 'flex-start', paddingTop: space.xs },
}))
