// The header of the sheets that show an agent's steps.
import { View } from 'react-native'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { AppText } from '@/ui/text/AppText'
import { sizes, space } from '@/ui/theme/theme'

interface StepSheetHeaderProps {
  title: string
  status?: string
  failed?: boolean
  /** Shows a back button instead of a close button. */
  hasBackButton?: boolean
  onPressLeft: () => void
  /** Also the prefix for the test ids of the button and the title. */
  testID?: string
}

export function StepSheetHeader({
  title,
  status,
  failed,
  hasBackButton,
  onPressLeft,
  testID,
}: StepSheetHeaderProps) {
  return (
    <View style={styles.header}>
      <BackOrCloseButton back={hasBackButton} onPress={onPressLeft} testID={testID && `${testID}-close`} />
      <View style={styles.titles}>
        <AppText variant="heading" role="heading" numberOfLines={1} testID={testID && `${testID}-title`}>
          {title}
        </AppText>
        {status && (
          <AppText variant="caption" tone={failed ? 'danger' : 'inkSecondary'} numberOfLines={1}>
            {status}
          </AppText>
        )}
      </View>
      <View style={styles.balance} />
    </View>
  )
}

const styles = {
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: sizes.row,
    gap: space.md,
    paddingHorizontal: space.xl,
    paddingBottom: space.xs,
  },
  titles: { flex: 1, minWidth: 0, alignItems: 'center' },
  // As wide as the button on the left, so that the title is centered.
  balance: { width: sizes.iconButtonVisual },
} as const
