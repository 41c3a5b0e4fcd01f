// The one-line search box of the app's lists.
import { type Ref, useImperativeHandle, useRef } from 'react'
import { Pressable, type StyleProp, View, type ViewStyle } from 'react-native'
import { useT } from '@/i18n'
import { Icon } from '@/ui/icons/Icon'
import { PRESSED } from '@/ui/pressed'
import { AppTextInput, type TextInputHandle } from '@/ui/text/AppTextInput'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { dismissSearchKeyboard } from './dismissSearchKeyboard'
import { useBlurOnNavigationLeave } from './useBlurOnNavigationLeave'

export interface SearchFieldProps {
  value: string
  onChangeText: (text: string) => void
  placeholder?: string
  label?: string
  /** Makes the trailing button close the search instead of only clearing it. */
  onClose?: () => void
  /** What the clearing button is called. */
  clearLabel?: string
  autoFocus?: boolean
  inputRef?: Ref<TextInputHandle | null>
  style?: StyleProp<ViewStyle>
}

export function SearchField({
  value,
  onChangeText,
  placeholder,
  label,
  onClose,
  clearLabel,
  autoFocus,
  inputRef,
  style,
}: SearchFieldProps) {
  const t = useT()
  const styles = useStyles()
  const colors = useColors()
  const input = useRef<TextInputHandle>(null)
  const focused = useRef(false)
  useImperativeHandle<TextInputHandle | null, TextInputHandle | null>(inputRef, () => input.current)
  useBlurOnNavigationLeave(input, focused)

  const clear = () => {
    if (onClose) {
      focused.current = false
      input.current?.blur()
      dismissSearchKeyboard()
    }
    onChangeText('')
    onClose?.()
  }
  return (
    <View style={[styles.box, style]}>
      <Icon name="search" size={sizes.iconSmall} color={colors.muted} />
      <AppTextInput
        ref={input}
        style={styles.input}
        value={value}
        onChangeText={onChangeText}
        placeholder={placeholder}
        accessibilityLabel={label}
        autoFocus={autoFocus}
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="search"
        onFocus={() => {
          focused.current = true
        }}
        onBlur={() => {
          focused.current = false
        }}
      />
      {(onClose || value !== '') && (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={onClose ? t('Close search') : (clearLabel ?? t('Clear search'))}
          style={({ pressed }) => [styles.clear, pressed && PRESSED]}
          onPress={clear}
        >
          <Icon name="close" size={16} color={colors.muted} />
        </Pressable>
      )}
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  box: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: 40,
    paddingHorizontal: space.lg,
    borderRadius: radii.control,
    backgroundColor: colors.fillSecondary,
    ...RADIUS_CURVE,
  },
  // Browsers know no touch area beyond the button itself.
  clear: { padding: 10, margin: -10 },
  input: {
    flex: 1,
    minWidth: 0,
    paddingVertical: space.md,
    // The caret shows where one types; browsers would draw a second box inside this one.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
}))
