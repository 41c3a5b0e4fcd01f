// A labelled field of text for screens that ask for a few values.
import { StyleSheet, type TextInputProps, View } from 'react-native'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, typography } from '@/ui/theme/theme'

type Passed = 'placeholder' | 'keyboardType' | 'onSubmitEditing' | 'maxLength' | 'returnKeyType' | 'multiline'

export interface FormFieldProps extends Pick<TextInputProps, Passed> {
  /** What screen readers call the field, and what stands above it. */
  label: string
  /** Stands above the field in place of the label; an empty text leaves that line out. */
  title?: string
  value: string
  onChangeText: (text: string) => void
  secret?: boolean
  help?: string
  /** Replaces the help and marks the field. */
  error?: string
  /** Sentences for people, with capitals and corrections. Default: names and addresses, which stay as typed. */
  prose?: boolean
}

export function FormField(props: FormFieldProps) {
  const { label, title = label, secret = false, help, error, prose = false, ...input } = props
  const styles = useStyles()
  return (
    <View style={styles.column}>
      {title ? (
        <AppText variant="secondary" tone="inkSecondary">
          {title}
        </AppText>
      ) : null}
      <AppTextInput
        {...input}
        style={[styles.field, input.multiline && styles.tall, error ? styles.wrong : null]}
        accessibilityLabel={label}
        secureTextEntry={secret}
        autoCapitalize={prose ? 'sentences' : 'none'}
        autoCorrect={prose}
        textAlignVertical={input.multiline ? 'top' : 'center'}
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
    paddingHorizontal: space.xl,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
    borderRadius: radii.cardGroup,
    backgroundColor: colors.panel,
    color: colors.ink,
    ...RADIUS_CURVE,
  },
  tall: { height: undefined, minHeight: 116, paddingVertical: space.lg },
  wrong: { borderColor: colors.danger },
}))
