// A labeled text field for screens with a few values to enter.
import type { Ref } from 'react'
import { StyleSheet, type TextInputProps, View } from 'react-native'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput, type TextInputHandle } from '@/ui/text/AppTextInput'
import { useDeferredTextInput } from '@/ui/text/useDeferredTextInput'
import { panelBoxStyle, radii, sizes, space, themedStyles, typography } from '@/ui/theme/theme'

type PassedInputProps =
  | 'editable'
  | 'placeholder'
  | 'keyboardType'
  | 'onBlur'
  | 'onSubmitEditing'
  | 'maxLength'
  | 'returnKeyType'
  | 'autoFocus'

interface FormFieldProps extends Pick<TextInputProps, PassedInputProps> {
  /** The accessibility label, and the text above the field. */
  label: string
  /** Replaces the label above the field. An empty text removes that line. */
  title?: string
  value: string
  onChangeText: (text: string) => void
  secret?: boolean
  help?: string
  /** Replaces `help` and gives the field a red border. */
  error?: string
  /** Initial height in lines. The field grows with its text. Default: a single line. */
  lines?: number
  /**
   * Turns on automatic capitals and corrections, for fields that contain sentences. Off by default, so that names and
   * addresses stay as typed.
   */
  prose?: boolean
  inputRef?: Ref<TextInputHandle>
}

/** For forms that are expensive to render. See `useDeferredTextInput`. */
export function DeferredChangeFormField({ value, onChangeText, ...field }: FormFieldProps) {
  const { text, setText, onBlur } = useDeferredTextInput(value, onChangeText)
  return <FormField {...field} value={text} onChangeText={setText} onBlur={onBlur} />
}

export function FormField(props: FormFieldProps) {
  const {
    label,
    title = label,
    secret = false,
    help,
    error,
    lines,
    prose = false,
    inputRef,
    ...input
  } = props
  const styles = useStyles()
  return (
    <View style={styles.column}>
      {title ? (
        <AppText variant="captionMedium" tone="inkSecondary" style={styles.title}>
          {title}
        </AppText>
      ) : null}
      <AppTextInput
        {...input}
        ref={inputRef}
        multiline={lines !== undefined}
        style={[
          styles.field,
          lines !== undefined && [styles.grows, { minHeight: lines * LINE_HEIGHT + 2 * space.lg }],
          error ? styles.wrong : null,
        ]}
        accessibilityLabel={label}
        secureTextEntry={secret}
        autoCapitalize={prose ? 'sentences' : 'none'}
        autoCorrect={prose}
        textAlignVertical={lines ? 'top' : 'center'}
      />
      {error || help ? (
        <AppText variant="caption" tone={error ? 'danger' : 'inkSecondary'} style={styles.note}>
          {error || help}
        </AppText>
      ) : null}
    </View>
  )
}

const LINE_HEIGHT = typography.reply.lineHeight
const useStyles = themedStyles(colors => ({
  column: { gap: space.md },
  title: { marginLeft: space.xl },
  note: { marginHorizontal: space.xl },
  field: {
    ...typography.reply,
    height: sizes.row,
    paddingHorizontal: space.xl,
    ...panelBoxStyle(colors, radii.cardGroup),
    borderWidth: StyleSheet.hairlineWidth,
    color: colors.ink,
  },
  grows: { height: undefined, paddingVertical: space.lg },
  wrong: { borderColor: colors.danger },
}))
