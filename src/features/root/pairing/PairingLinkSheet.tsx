// Sheet into which the user pastes a pairing link. The link gives access to the computer, so it is masked, and cleared
// whenever the sheet closes.
import { type RefObject, useEffect, useRef, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { sheetContentStyles } from '@/ui/sheets/sheetContentStyles'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput, type TextInputHandle } from '@/ui/text/AppTextInput'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { RADIUS_CURVE, radii, sizes, themedStyles } from '@/ui/theme/theme'

/** Time until the sheet has opened. Only then can its field receive the focus. */
const FOCUS_DELAY_MS = 350

interface PairingLinkSheetProps {
  isPresented: boolean
  onDismiss: () => void
  /** Receives the trimmed link. */
  onConnect: (link: string) => void
}

export function PairingLinkSheet({ isPresented, onDismiss, onConnect }: PairingLinkSheetProps) {
  const t = useT()
  // Created here but attached to the input inside LinkForm, so that the effect below can focus a
  // field which a child renders.
  const field = useRef<TextInputHandle>(null)
  useEffect(() => {
    if (!isPresented) return
    // The ref is read when the timer fires, not when it is set, because the form may mount after
    // this effect has started. If there is no field by then, nothing happens.
    const timer = setTimeout(() => field.current?.focus(), FOCUS_DELAY_MS)
    // A sheet that closes within the delay cancels the focus, so the keyboard doesn't open for a
    // sheet that is going away.
    return () => clearTimeout(timer)
  }, [isPresented])
  return (
    <BottomSheet open={isPresented} onClose={onDismiss} label={t('Paste a link')} testID="pairing-link-sheet">
      <LinkForm field={field} onConnect={onConnect} />
    </BottomSheet>
  )
}

interface LinkFormProps {
  /**
   * Holds null until the input has mounted.
   */
  field: RefObject<TextInputHandle | null>
  onConnect: (link: string) => void
}

/** Unmounted when the sheet closes, which also clears the text. */
function LinkForm({ field, onConnect }: LinkFormProps) {
  const t = useT()
  const styles = useStyles()
  const [text, setText] = useState('')
  // Derived on each render, so the button and the submit step judge the same text. Input of spaces
  // alone gives an empty link, which dims and disables the button.
  const link = text.trim()

  const submit = () => {
    // The disabled button covers taps only. The keyboard's submit key calls this function
    // directly, so an empty link has to be stopped here as well.
    if (!link) return
    // Empties the field before the link is handed over. The constant of this render still holds
    // the text, so onConnect receives it in full. After a failed connection the user has to paste
    // the link again.
    setText('')
    onConnect(link)
  }
  return (
    <ScrollView style={sheetContentStyles.scroll} contentContainerStyle={styles.form}>
      <View style={styles.texts}>
        <AppText variant="uiMedium" accessibilityRole="header">
          {t('Paste a link')}
        </AppText>
        <AppText variant="secondary" tone="muted" style={styles.hint}>
          {t('Paste what you copied from Pair a device on your computer.')}
        </AppText>
      </View>
      <AppTextInput
        ref={field}
        style={styles.field}
        value={text}
        onChangeText={setText}
        onSubmitEditing={submit}
        secureTextEntry
        accessibilityLabel={t('Link from your computer')}
        placeholder={t('Link')}
        autoCapitalize="none"
        autoCorrect={false}
        autoComplete="off"
        returnKeyType="go"
      />
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={t('Connect')}
        accessibilityState={{ disabled: !link }}
        disabled={!link}
        onPress={submit}
        style={({ pressed }) => [styles.connect, { opacity: link ? (pressed ? 0.8 : 1) : 0.4 }]}
      >
        <AppText variant="uiMedium" tone="inverse">
          {t('Connect')}
        </AppText>
      </Pressable>
    </ScrollView>
  )
}

const useStyles = themedStyles(colors => ({
  form: { gap: 16, paddingHorizontal: 24, paddingTop: 8, paddingBottom: 16 },
  texts: { gap: 10, alignItems: 'center' },
  hint: CENTERED_TEXT,
  field: {
    minHeight: sizes.touch + 8,
    paddingHorizontal: 16,
    paddingVertical: 12,
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: radii.control,
    backgroundColor: colors.fillSecondary,
    ...RADIUS_CURVE,
  },
  connect: {
    minHeight: sizes.touch + 8,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.control,
    backgroundColor: colors.inverseSurface,
    ...RADIUS_CURVE,
  },
}))
