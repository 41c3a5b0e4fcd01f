// The field that floats over the end of the files, and above the keyboard.
import { useRef, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useKeyboardLift, useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { useT } from '@/i18n'
import Animated from '@/platform/motion'
import { LiquidView } from '@/ui/glass/LiquidView'
import { Icon } from '@/ui/icons/Icon'
import { PRESSED } from '@/ui/pressed'
import { AppTextInput, type TextInputHandle } from '@/ui/text/AppTextInput'
import { inMiddle, space, themedStyles, useColors, widths } from '@/ui/theme/theme'

export const SEARCH_BAR = 50

export interface FileSearchBarProps {
  value: string
  onChange: (text: string) => void
}

export function FileSearchBar({ value, onChange }: FileSearchBarProps) {
  const t = useT()
  const styles = useStyles()
  const { muted, ink, paper } = useColors()
  const { dockBottom, keyboardOffset } = useSessionInsets()
  const lift = useKeyboardLift(keyboardOffset)
  const input = useRef<TextInputHandle>(null)
  const [focused, setFocused] = useState(false)
  const close = () => {
    onChange('')
    input.current?.blur()
  }
  return (
    <Animated.View style={[styles.dock, { bottom: dockBottom }, lift]}>
      <View style={styles.bar}>
        <LiquidView style={{ flex: 1 }} innerStyle={styles.field}>
          <Icon name="search" size={20} color={muted} />
          <AppTextInput
            ref={input}
            value={value}
            onChangeText={onChange}
            placeholder={t('Search files')}
            accessibilityLabel={t('Search files')}
            returnKeyType="search"
            autoCapitalize="none"
            autoCorrect={false}
            onFocus={() => setFocused(true)}
            onBlur={() => setFocused(false)}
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
        {focused && (
          <View onPointerDown={event => event.preventDefault()}>
            <LiquidView accessibilityLabel={t('Close search')} onPress={close} innerStyle={styles.round}>
              <Icon name="close" size={20} color={ink} />
            </LiquidView>
          </View>
        )}
      </View>
    </Animated.View>
  )
}

const useStyles = themedStyles(() => ({
  dock: { position: 'absolute', left: 0, right: 0, paddingHorizontal: 20, pointerEvents: 'box-none' },
  bar: { ...inMiddle(widths.page), flexDirection: 'row', gap: space.md, pointerEvents: 'box-none' },
  field: { height: SEARCH_BAR, gap: space.md, paddingHorizontal: space.xl },
  input: { flex: 1, minWidth: 0, height: '100%', outlineStyle: 'solid', outlineWidth: 0 },
  clear: { width: 20, height: 20, borderRadius: 10, alignItems: 'center', justifyContent: 'center' },
  round: { width: SEARCH_BAR, height: SEARCH_BAR },
}))
