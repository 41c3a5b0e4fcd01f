// The box around a card in a transcript. It keeps the usual distance from the left and right edges of the screen.
import type { ReactNode } from 'react'
import { Pressable, View } from 'react-native'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { panelBoxStyle, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

interface TranscriptCardProps {
  children: ReactNode
  /** Makes the card a button. `label` then describes what the button does. */
  onPress?: () => void
  label?: string
  testID?: string
  /** Screen readers announce the card as soon as it appears. */
  shouldAnnounce?: boolean
}

export function TranscriptCard({ children, onPress, label, testID, shouldAnnounce }: TranscriptCardProps) {
  const styles = useStyles()
  return (
    <View style={styles.row} aria-live={shouldAnnounce ? 'polite' : undefined}>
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

interface TranscriptHintCardProps {
  icon: IconName
  iconColor?: string
  title: string
  hint: string
  shouldAnnounce?: boolean
}

/** A card about something that the user can only see or do on the computer. */
export function TranscriptHintCard({
  icon,
  iconColor,
  title,
  hint,
  shouldAnnounce,
}: TranscriptHintCardProps) {
  const { inkSecondary } = useColors()
  return (
    <TranscriptCard shouldAnnounce={shouldAnnounce}>
      <Icon name={icon} size={sizes.icon} color={iconColor ?? inkSecondary} />
      <View style={{ flex: 1, gap: space.xxs }}>
        <AppText variant="uiMedium" numberOfLines={2}>
          {title}
        </AppText>
        <AppText variant="secondary" tone="inkSecondary">
          {hint}
        </AppText>
      </View>
    </TranscriptCard>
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
    ...panelBoxStyle(colors),
  },
  pressed: { opacity: 0.72 },
}))
