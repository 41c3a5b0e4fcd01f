// One of several things to choose from; the chosen one has a check mark.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { type Spoken, useSpokenValue } from '@/ui/spokenValue'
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
  aside?: ReactNode
  /** Below both lines, as wide as the row. */
  children?: ReactNode
  /** For children that describe the choice: what `useSpokenValue` returned for their text. */
  spokenChildren?: Spoken
  /** The choice has a price that the user should see. */
  warns?: boolean
  disabled?: boolean
  /** What is read aloud instead of the label and the detail. */
  spoken?: string
  testID?: string
}

export function RadioRow({
  label,
  detail,
  detailLines = 1,
  checked,
  onPress,
  icon,
  aside,
  children,
  spokenChildren,
  warns = false,
  disabled = false,
  spoken,
  testID,
}: RadioRowProps) {
  const styles = useStyles()
  const { accent } = useColors()
  const spokenDetail = useSpokenValue(spoken === undefined ? detail : undefined)
  return (
    <RowButton
      role="radio"
      aria-checked={checked}
      aria-disabled={disabled}
      aria-label={spoken ?? label}
      {...(spokenChildren ?? spokenDetail).row}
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
              {...spokenDetail.value}
              variant="secondary"
              tone="inkSecondary"
              numberOfLines={detailLines}
            >
              {detail}
            </AppText>
          ) : null}
        </View>
        {aside}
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
