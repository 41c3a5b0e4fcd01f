// A titled group of changed files, with their number and a button that applies to all of them.
import { Children, type ReactNode } from 'react'
import { ActivityIndicator, Pressable, View } from 'react-native'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { formatCount } from './ChangedLineCounts'

/**
 * Draws a card with a heading row and puts the children below it. The row holds the title, then
 * the count or a spinner, and an optional button at the far end. The component keeps no state of
 * its own: the caller decides when it is loading and handles the press.
 */
export interface SectionProps {
  title: string
  /**
   * Zero is still shown, but in a muted tone.
   */
  count: number
  /**
   * The button shows only the icon, so the label is there for screen readers.
   */
  action?: { icon: IconName; label: string; onPress: () => void }
  /**
   * Replaces the count, but leaves the action pressable.
   */
  loading?: boolean
  children?: ReactNode
}

export function Section({ title, count, action, loading = false, children }: SectionProps) {
  const styles = useStyles()
  const { ink, inkSecondary } = useColors()
  return (
    <ChoiceCard>
      <View style={styles.head}>
        <AppText variant="uiMedium" tone="ink" numberOfLines={1} role="heading" style={{ flexShrink: 1 }}>
          {title}
        </AppText>
        {loading ? (
          <ActivityIndicator size="small" color={inkSecondary} />
        ) : (
          <View style={styles.badge}>
            <AppText variant="captionMedium" tone={count === 0 ? 'muted' : 'ink'} style={tabularNums}>
              {formatCount(count)}
            </AppText>
          </View>
        )}
        {action && (
          <Pressable
            role="button"
            aria-label={action.label}
            onPress={action.onPress}
            style={({ pressed }) => [styles.action, pressed && { opacity: 0.5 }]}
          >
            <Icon name={action.icon} size={sizes.icon} color={ink} />
          </Pressable>
        )}
      </View>
      {Children.toArray(children)}
    </ChoiceCard>
  )
}

/**
 * The automatic left margin pushes the action to the end of the row. Its negative right margin
 * lets the touch area reach into the row's padding, so the centered icon isn't set in too far.
 */
const useStyles = themedStyles(colors => ({
  head: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: sizes.touch,
    paddingHorizontal: space.xl,
  },
  badge: {
    minWidth: 22,
    alignItems: 'center',
    paddingHorizontal: space.sm,
    paddingVertical: 2,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  action: {
    width: sizes.touch,
    height: sizes.touch,
    alignItems: 'center',
    justifyContent: 'center',
    marginLeft: 'auto',
    marginRight: -space.md,
  },
}))
