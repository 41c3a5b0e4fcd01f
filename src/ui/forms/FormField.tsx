// A labelled line of text for screens that ask for a few values.
import { StyleSheet, type TextInputProps, View } from 'react-native'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, typography } from '@/ui/theme/theme'

export interface FormFieldProps {
  label: string
  value: string
  onChangeText: (text: string) => void
  secret?: boolean
  help?: string
  /** Replaces the help and marks the field. */
  error?: string
  placeholder?: string
  keyboardType?: TextInputProps['keyboardType']
  onSubmitEditing?: () => void
}

export function FormField({ label, secret = false, help, error, ...input }: FormFieldProps) {
  const styles = useStyles()
  return (
    <View style={styles.column}>
      <AppText variant="secondary" tone="inkSecondary">
        {label}
      </AppText>
      <AppTextInput
        {...input}
        style={[styles.field, error ? styles.wrong : null]}
        accessibilityLabel={label}
        secureTextEntry={secret}
        autoCapitalize="none"
        autoCorrect={false}
      />
      {error || help ? (
        <AppText variant="caption" tone={error ? 'danger' : 'inkSecondary'}>
          {error || help}
        </AppText>
      ) : null}
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  column: { gap: space.sm },
  field: {
    ...typography.reply,
    height: sizes.row,
    paddingHorizontal: space.lg,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
    borderRadius: radii.control,
    backgroundColor: colors.panel,
    color: colors.ink,
    ...RADIUS_CURVE,
  },
  wrong: { borderColor: colors.danger },
}))
