// The search field of the app's lists. With `glass`, it's a translucent field that floats above the list.
import { type Ref, useImperativeHandle, useRef } from 'react'
import { Pressable, type StyleProp, View, type ViewStyle } from 'react-native'
import { useT } from '@/i18n'
import { LiquidView } from '@/ui/glass/LiquidView'
import { Icon } from '@/ui/icons/Icon'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppTextInput, type TextInputHandle } from '@/ui/text/AppTextInput'
import {
  centeredCircleStyle,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'
import { dismissSearchKeyboard } from './dismissSearchKeyboard'
import { useBlurOnNavigationLeave } from './useBlurOnNavigationLeave'

/** Height of a field with `glass`. */
export const GLASS_SEARCH_FIELD_HEIGHT = 50

interface SearchFieldProps {
  value: string
  onChangeText: (text: string) => void
  placeholder: string
  /** Accessibility label. Default: the placeholder. */
  label?: string
  /** If this is set, the button at the end closes the search instead of only clearing it. */
  onClose?: () => void
  /** Accessibility label of the button that clears the field. */
  clearLabel?: string
  autoFocus?: boolean
  inputRef?: Ref<TextInputHandle | null>
  onFocusChange?: (focused: boolean) => void
  glass?: boolean
  style?: StyleProp<ViewStyle>
}

export function SearchField({
  value,
  onChangeText,
  placeholder,
  label = placeholder,
  onClose,
  clearLabel,
  autoFocus,
  inputRef,
  onFocusChange,
  glass = false,
  style,
}: SearchFieldProps) {
  const t = useT()
  const styles = useStyles()
  const { muted, paper } = useColors()
  const input = useRef<TextInputHandle>(null)
  const focused = useRef(false)
  useImperativeHandle<TextInputHandle | null, TextInputHandle | null>(inputRef, () => input.current)
  useBlurOnNavigationLeave(input, focused)

  const updateFocus = (isFocused: boolean) => {
    focused.current = isFocused
    onFocusChange?.(isFocused)
  }
  const clearOrClose = () => {
    if (onClose) {
      focused.current = false
      input.current?.blur()
      dismissSearchKeyboard()
    }
    onChangeText('')
    onClose?.()
  }
  const content = (
    <>
      <Icon name="search" size={glass ? sizes.icon : sizes.iconSmall} color={muted} />
      <AppTextInput
        ref={input}
        style={[styles.input, glass ? styles.high : styles.padded]}
        value={value}
        onChangeText={onChangeText}
        placeholder={placeholder}
        accessibilityLabel={label}
        autoFocus={autoFocus}
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="search"
        onFocus={() => updateFocus(true)}
        onBlur={() => updateFocus(false)}
      />
      {(onClose || value !== '') && (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={onClose ? t('Close search') : (clearLabel ?? t('Clear search'))}
          // Keep the focus in the field. Browsers would otherwise remove it before the press ends.
          onPointerDown={event => event.preventDefault()}
          style={({ pressed }) => [styles.clear, pressed && PRESSED_STYLE]}
          onPress={clearOrClose}
        >
          <View style={glass && styles.dot}>
            <Icon name="close" size={glass ? 12 : 16} color={glass ? paper : muted} />
          </View>
        </Pressable>
      )}
    </>
  )
  return glass ? (
    <LiquidView style={style} innerStyle={styles.glass}>
      {content}
    </LiquidView>
  ) : (
    <View style={[styles.box, style]}>{content}</View>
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
  glass: { height: GLASS_SEARCH_FIELD_HEIGHT, gap: space.md, paddingHorizontal: space.xl },
  // Browsers have no `hitSlop`, so the padding enlarges the touch area.
  clear: { padding: 10, margin: -10 },
  dot: { ...centeredCircleStyle(20), backgroundColor: colors.muted },
  input: {
    flex: 1,
    minWidth: 0,
    // Hide the browser's focus outline, which would be a second box inside the field. The caret already shows the
    // focus.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  padded: { paddingVertical: space.md },
  high: { height: '100%' },
}))
