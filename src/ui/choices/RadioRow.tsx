// One of several things to choose from; the chosen one has a check mark.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { type AccessibilityValueProps, useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

interface RadioRowProps {
  label: string
  /** A second line. */
  detail?: string | null
  /** How many lines the detail may take. Default 1. */
  detailLines?: number
  checked: boolean
  onPress: () => void
  /** A logo or a badge in front. */
  icon?: ReactNode
  /** Between the label and the check mark. */
  trailing?: ReactNode
  /** Below both lines, as wide as the row. */
  children?: ReactNode
  /** For children that describe the choice: what `useAccessibilityValue` returned for their text. */
  spokenChildren?: AccessibilityValueProps
  /** The choice has a price that the user should see. */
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
  spokenChildren,
  warns = false,
  disabled = false,
  accessibilityLabel,
  testID,
}: RadioRowProps) {
  const styles = useStyles()
  const { accent } = useColors()
  const spokenDetail = useAccessibilityValue(accessibilityLabel === undefined ? detail : undefined)
  return (
    <RowButton
      role="radio"
      aria-checked={checked}
      aria-disabled={disabled}
      aria-label={accessibilityLabel ?? label}
      {...(spokenChildren ?? spokenDetail).rowProps}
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
              {...spokenDetail.valueProps}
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
