// The bubble of what the user said. Holding it opens its menu.
import type { ReactNode } from 'react'
import { Pressable, View } from 'react-native'
import { textPress } from '@/platform/textPress'
import { holdForMenu } from '@/ui/menus/holdForMenu'
import { PRESSED } from '@/ui/pressed'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, sizes, space, themedStyles } from '@/ui/theme/theme'

/**
 * Draws a right-aligned bubble around any children, and a small text link that can sit among them.
 * The hold and text-press props are spread before `style`, so the bubble's own style wins if a
 * spread carries one too. Both components take their layout from the same themed styles. While
 * pressed, the bubble fades to 0.8 opacity and the link takes the shared `PRESSED` style.
 */
export function UserBubble({ onHold, children }: { onHold: () => void; children: ReactNode }) {
  const styles = useStyles()
  return (
    <View style={styles.row}>
      <Pressable
        // VoiceOver would take it for one element, and get to nothing in it.
        accessible={false}
        {...holdForMenu(onHold)}
        {...textPress}
        style={({ pressed }) => [styles.bubble, pressed && styles.pressed]}
      >
        {children}
      </Pressable>
    </View>
  )
}

export function BubbleLink({ label, onPress }: { label: string; onPress: () => void }) {
  const styles = useStyles()
  return (
    <Pressable
      role="button"
      hitSlop={space.lg}
      onPress={onPress}
      style={({ pressed }) => [styles.link, pressed && PRESSED]}
    >
      <AppText variant="captionMedium" tone="inkSecondary">
        {label}
      </AppText>
    </Pressable>
  )
}

/**
 * The row's `flex-end` keeps a short bubble as narrow as its content. The link's `flex-start` does
 * the same for its touch area, which would otherwise stretch across the bubble.
 */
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
