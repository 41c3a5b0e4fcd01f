// A row that opens another page with more details or choices. It shows the current value and an arrow.
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'

interface DrillRowProps {
  label: string
  /**
   * An empty string counts as no value: nothing is shown for it, and the label is read aloud
   * alone.
   */
  value?: string
  disabled?: boolean
  onPress: () => void
}

/**
 * The `aria-label` joins both texts, so "Language" with the value "English" is announced as
 * "Language: English".
 */
export function DrillRow({ label, value, disabled, onPress }: DrillRowProps) {
  const styles = useStyles()
  const { inkHint } = useColors()
  return (
    <RowButton
      role="button"
      aria-label={value ? `${label}: ${value}` : label}
      disabled={disabled}
      onPress={onPress}
      style={styles.row}
    >
      <AppText tone="ink" numberOfLines={1} style={styles.label}>
        {label}
      </AppText>
      {value ? (
        <AppText tone="inkSecondary" numberOfLines={1} style={styles.value}>
          {value}
        </AppText>
      ) : null}
      <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
    </RowButton>
  )
}

/**
 * The label takes up the free width, which pushes the value and the arrow to the right edge. The
 * value is cut off at a width of 160, so that a long one can't squeeze out the label.
 */
const useStyles = themedStyles(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: sizes.row,
    paddingHorizontal: space.xl,
    paddingVertical: 10,
  },
  label: { flex: 1 },
  value: { maxWidth: 160, ...tabularNums },
}))
