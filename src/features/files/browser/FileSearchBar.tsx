// The search field that floats at the bottom of the file list, or above the keyboard.
import { useRef, useState } from 'react'
import { View } from 'react-native'
import { useKeyboardLift, useSessionInsets } from '@/features/shell/frame/sessionScreenLayout'
import { useT } from '@/i18n'
import Animated from '@/platform/motion'
import { LiquidView } from '@/ui/glass/LiquidView'
import { Icon } from '@/ui/icons/Icon'
import { GLASS_SEARCH_FIELD_HEIGHT, SearchField } from '@/ui/search/SearchField'
import type { TextInputHandle } from '@/ui/text/AppTextInput'
import { centeredColumnStyle, maxContentWidths, space, themedStyles, useColors } from '@/ui/theme/theme'

interface FileSearchBarProps {
  value: string
  onChange: (text: string) => void
}

/**
 * The search text belongs to the parent, and only the focus is tracked here. The close button is
 * shown while the field has focus, whether or not it contains text.
 */
export function FileSearchBar({ value, onChange }: FileSearchBarProps) {
  const t = useT()
  const styles = useStyles()
  const { ink } = useColors()
  const { dockBottom, keyboardOffset } = useSessionInsets()
  const keyboardStyle = useKeyboardLift(keyboardOffset)
  const input = useRef<TextInputHandle>(null)
  const [focused, setFocused] = useState(false)
  // Closing also discards the search text. The blur is reported through `onFocusChange`, which
  // then removes the button.
  const close = () => {
    onChange('')
    input.current?.blur()
  }
  // Preventing the default of the pointer event keeps the focus in the field on the web. Otherwise
  // the field would blur as soon as the button is pressed down, and the button would be gone
  // before the press is complete.
  return (
    <Animated.View style={[styles.dock, { bottom: dockBottom }, keyboardStyle]}>
      <View style={styles.bar}>
        <SearchField
          glass
          inputRef={input}
          value={value}
          onChangeText={onChange}
          placeholder={t('Search files')}
          onFocusChange={setFocused}
          style={{ flex: 1 }}
        />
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

/**
 * The dock spans the full width above the list. With `box-none`, touches beside the field and the
 * button reach what lies behind it.
 */
const useStyles = themedStyles(() => ({
  dock: { position: 'absolute', left: 0, right: 0, paddingHorizontal: 20, pointerEvents: 'box-none' },
  bar: {
    ...centeredColumnStyle(maxContentWidths.page),
    flexDirection: 'row',
    gap: space.md,
    pointerEvents: 'box-none',
  },
  round: { width: GLASS_SEARCH_FIELD_HEIGHT, height: GLASS_SEARCH_FIELD_HEIGHT },
}))
