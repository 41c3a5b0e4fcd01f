// The ground of the cards in a transcript. They keep the screen's margins themselves, as all its rows do.
import type { ReactNode } from 'react'
import { Pressable, View } from 'react-native'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { panel, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

interface CardProps {
  children: ReactNode
  /** Makes the card a button; `label` then says what it does. */
  onPress?: () => void
  label?: string
  testID?: string
  /** Read out as soon as it appears. */
  announced?: boolean
}

export function Card({ children, onPress, label, testID, announced }: CardProps) {
  const styles = useStyles()
  return (
    <View style={styles.row} aria-live={announced ? 'polite' : undefined}>
      {onPress ? (
        <Pressable
          role="button"
          aria-label={label}
          testID={testID}
          onPress={onPress}
          style={({ pressed }) => [styles.card, pressed && styles.pressed]}
        >
          {children}
        </Pressable>
      ) : (
        <View style={styles.card} testID={testID}>
          {children}
        </View>
      )}
    </View>
  )
}

interface HintCardProps {
  icon: IconName
  iconColor?: string
  title: string
  hint: string
  announced?: boolean
}

/** Tells of something that the phone can't do itself. */
export function HintCard({ icon, iconColor, title, hint, announced }: HintCardProps) {
  const { inkSecondary } = useColors()
  return (
    <Card announced={announced}>
      <Icon name={icon} size={sizes.icon} color={iconColor ?? inkSecondary} />
      <View style={{ flex: 1, gap: space.xxs }}>
        <AppText variant="uiMedium" numberOfLines={2}>
          {title}
        </AppText>
        <AppText variant="secondary" tone="inkSecondary">
          {hint}
        </AppText>
      </View>
    </Card>
  )
}

const useStyles = themedStyles(colors => ({
  row: { paddingHorizontal: sizes.screenPadding },
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: sizes.touch,
    padding: space.lg,
    ...panel(colors),
  },
  pressed: { opacity: 0.72 },
}))
