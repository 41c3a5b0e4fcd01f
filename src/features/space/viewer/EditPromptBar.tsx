// Says what is to be changed in an item. The wish goes on in a chat, where the user sends it.
import { Pressable, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useKeptText } from '@/features/sessions/keptFields'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { PRESSED } from '@/ui/pressed'
import { AppTextInput } from '@/ui/text/AppTextInput'
import {
  disc,
  inMiddle,
  panel,
  radii,
  space,
  themedStyles,
  typography,
  useColors,
  widths,
} from '@/ui/theme/theme'

/** A letter redraws nothing of the item. */
export function EditPromptBar({ itemId, onSend }: { itemId: string; onSend: (wish: string) => void }) {
  const t = useT()
  const styles = useStyles()
  const { paper, inkHint } = useColors()
  const { bottom } = useSafeAreaInsets()
  // The key contains the item's id, so that two items don't share a text: for the item 'tides' it
  // is 'edit:tides'.
  const [text, setText] = useKeptText(`edit:${itemId}`)
  const wish = text.trim()
  // Both the button and the keyboard's send key end up here. Disabling the button doesn't stop the
  // key, so an empty wish has to be checked here as well. `wish` was computed in this render, so
  // clearing the field first doesn't change what is sent.
  const send = () => {
    if (!wish) return
    haptics.send()
    setText('')
    onSend(wish)
  }
  // The larger of the two distances is used, not their sum: a device without an inset at the
  // bottom still gets `space.md`.
  return (
    <View style={[styles.bar, { paddingBottom: Math.max(bottom, space.md) }]}>
      <View style={styles.field}>
        <AppTextInput
          value={text}
          onChangeText={setText}
          accessibilityLabel={t('Ask Tarn to edit')}
          placeholder={t('Tell Tarn how to edit this…')}
          returnKeyType="send"
          onSubmitEditing={send}
          style={styles.input}
        />
        <Pressable
          role="button"
          aria-label={t('Send edit request')}
          aria-disabled={!wish}
          disabled={!wish}
          hitSlop={space.xs}
          onPress={send}
          style={({ pressed }) => [styles.send, wish !== '' && styles.ready, pressed && PRESSED]}
        >
          <Icon name="send" size={18} color={wish ? paper : inkHint} />
        </Pressable>
      </View>
    </View>
  )
}

/**
 * Less than the field's minimum height of 48. `hitSlop` extends the touch area by `space.xs` on
 * each side without changing the layout.
 */
const BUTTON = 36

/**
 * `ready` belongs together with the icon's color `paper`; both depend on whether there is a wish.
 */
const useStyles = themedStyles(colors => ({
  bar: {
    paddingHorizontal: space.xl,
    paddingTop: space.md,
    borderTopWidth: 1,
    borderTopColor: colors.hairline,
  },
  field: {
    ...inMiddle(widths.chat),
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: 48,
    paddingLeft: space.xl,
    paddingRight: space.sm,
    ...panel(colors, radii.sheet),
  },
  // The bar is its box.
  input: {
    flex: 1,
    minWidth: 0,
    ...typography.ui,
    color: colors.ink,
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  send: disc(BUTTON),
  ready: { backgroundColor: colors.ink },
}))
