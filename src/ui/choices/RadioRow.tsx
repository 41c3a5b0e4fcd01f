// One of several options that exclude each other. The selected one has a check mark.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { type AccessibilityValueProps, useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

interface RadioRowProps {
  label: string
  /** Shown below the label. */
  detail?: string | null
  /** Maximum number of lines for `detail`. Default 1. */
  detailLines?: number
  checked: boolean
  onPress: () => void
  /** A logo or a badge before the label. */
  icon?: ReactNode
  /** Shown between the label and the check mark. */
  trailing?: ReactNode
  /** Shown below the texts, at the full width of the row. */
  children?: ReactNode
  /** Lets screen readers announce the text in `children`. Pass the result of `useAccessibilityValue` for this text. */
  childrenAccessibilityValue?: AccessibilityValueProps
  /** Shows the label in the warning color, for an option with a cost or risk. */
  warns?: boolean
  disabled?: boolean
  /** What is read aloud instead of the label and the detail. */
  accessibilityLabel?: string
  testID?: string
}

export function RadioRow({
  label,
  detail,
  detailLines = 1,
  checked,
  onPress,
  icon,
  trailing,
  children,
  childrenAccessibilityValue,
  warns = false,
  disabled = false,
  accessibilityLabel,
  testID,
}: RadioRowProps) {
  const styles = useStyles()
  const { accent } = useColors()
  const detailAccessibility = useAccessibilityValue(accessibilityLabel === undefined ? detail : undefined)
  return (
    <RowButton
      role="radio"
      aria-checked={checked}
      aria-disabled={disabled}
      aria-label={accessibilityLabel ?? label}
      {...(childrenAccessibilityValue ?? detailAccessibility).rowProps}
      disabled={disabled}
      onPress={onPress}
      testID={testID}
      style={[styles.row, disabled && styles.disabled]}
    >
      <View style={styles.line}>
        {icon}
        <View style={styles.texts}>
          <AppText variant={checked ? 'uiMedium' : 'ui'} tone={warns ? 'warning' : 'ink'} numberOfLines={1}>
            {label}
          </AppText>
          {detail ? (
            <AppText
              {...detailAccessibility.valueProps}
              variant="secondary"
              tone="inkSecondary"
              numberOfLines={detailLines}
            >
              {detail}
            </AppText>
          ) : null}
        </View>
        {trailing}
        {checked && <Icon name="check" size={sizes.icon} color={accent} />}
      </View>
      {children}
    </RowButton>
  )
}

const useStyles = themedStyles(() => ({
  row: {
    justifyContent: 'center',
    minHeight: sizes.row,
    paddingHorizontal: space.xl,
    paddingVertical: 10,
  },
  disabled: { opacity: 0.45 },
  line: { flexDirection: 'row', alignItems: 'center', gap: space.lg },
  texts: { flex: 1, minWidth: 0, gap: 1 },
}))
