// The pill of glass that floats over what is searched.
import { type RefObject, useRef } from 'react'
import { Pressable, type StyleProp, type ViewStyle } from 'react-native'
import { useT } from '@/i18n'
import { LiquidView } from '@/ui/glass/LiquidView'
import { Icon } from '@/ui/icons/Icon'
import { PRESSED } from '@/ui/pressed'
import { AppTextInput, type TextInputHandle } from '@/ui/text/AppTextInput'
import { space, themedStyles, useColors } from '@/ui/theme/theme'
import { useBlurOnNavigationLeave } from './useBlurOnNavigationLeave'

/**
 * Height of the pill. The text input inside fills it through `height: '100%'`, so changing this
 * number also changes the area that takes a tap.
 */
export const GLASS_SEARCH = 50

export interface GlassSearchFieldProps {
  value: string
  onChange: (text: string) => void
  /** What can be looked for; it is also what screen readers call the field. */
  placeholder: string
  /**
   * Owned by the caller and attached to the text input here. It must belong to this field alone,
   * because the blur on leaving the screen acts on whatever it points to.
   */
  input: RefObject<TextInputHandle | null>
  onFocused?: (focused: boolean) => void
  style?: StyleProp<ViewStyle>
}

export function GlassSearchField({
  value,
  onChange,
  placeholder,
  input,
  onFocused,
  style,
}: GlassSearchFieldProps) {
  const t = useT()
  const styles = useStyles()
  const { muted, paper } = useColors()
  // A ref instead of state: a focus change needs no render, and the hook below can still read the
  // current value while the screen unmounts.
  const focused = useRef(false)
  useBlurOnNavigationLeave(input, focused)
  // Updates the ref before telling the caller, so that a callback that leaves the screen already
  // finds the right value.
  const focus = (isFocused: boolean) => {
    focused.current = isFocused
    onFocused?.(isFocused)
  }
  // The field is controlled. Pressing the clear button at "ab" only calls `onChange('')`; the text
  // and the button disappear once the owner passes the empty value back.
  return (
    <LiquidView style={style} innerStyle={styles.field}>
      <Icon name="search" size={20} color={muted} />
      <AppTextInput
        ref={input}
        value={value}
        onChangeText={onChange}
        placeholder={placeholder}
        accessibilityLabel={placeholder}
        returnKeyType="search"
        autoCapitalize="none"
        autoCorrect={false}
        onFocus={() => focus(true)}
        onBlur={() => focus(false)}
        style={styles.input}
      />
      {value !== '' && (
        <Pressable
          role="button"
          aria-label={t('Clear search')}
          hitSlop={12}
          // Browsers take the focus away from the field before the press is through.
          onPointerDown={event => event.preventDefault()}
          onPress={() => onChange('')}
          style={({ pressed }) => [styles.clear, { backgroundColor: muted }, pressed && PRESSED]}
        >
          <Icon name="close" size={12} color={paper} />
        </Pressable>
      )}
    </LiquidView>
  )
}

const useStyles = themedStyles(() => ({
  field: { height: GLASS_SEARCH, gap: space.md, paddingHorizontal: space.xl },
  input: { flex: 1, minWidth: 0, height: '100%', outlineStyle: 'solid', outlineWidth: 0 },
  clear: { width: 20, height: 20, borderRadius: 10, alignItems: 'center', justifyContent: 'center' },
}))
