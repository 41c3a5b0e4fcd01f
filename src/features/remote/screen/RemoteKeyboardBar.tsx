// Lets the user type on the computer with the phone's keyboard, and adds the keys that a phone's keyboard lacks.
import { useEffect, useRef } from 'react'
import { Pressable, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useT } from '@/i18n'
import { useComposition } from '@/platform/composition'
import { keepTextFieldFocusedProps } from '@/platform/keepFocusProps'
import { KeyboardAvoid } from '@/ui/keyboard/KeyboardAvoid'
import { ScrollView } from '@/ui/lists/ScrollView'
import { AppText } from '@/ui/text/AppText'
import type { TextInputHandle } from '@/ui/text/AppTextInput'
import { radii, sizes, space, themedStyles, weights } from '@/ui/theme/theme'
import { toggleProps } from '@/ui/toggleProps'
import type { KeyboardItem } from '../session/keyboardBarItems'
import type { RemoteSessionControls } from '../session/useRemoteSession'
import { RemoteScreenTextInput } from '../stage/RemoteScreenTextInput'

/** Height of the bar, without the safe area at the bottom of the phone's screen. */
export const REMOTE_KEYBOARD_BAR_HEIGHT = sizes.touch + 2 * space.md

/**
 * Lays out three parts in a row: the live text field, a strip of extra keys that scrolls sideways,
 * and a button that closes the bar. The bar keeps no state of its own: the text, the keys and
 * their selected state all come from `session`. It doesn't clear old text either, so
 * RemoteScreenView calls `session.resetLiveInput` before it opens the bar.
 */
export function RemoteKeyboardBar({
  session,
  onClose,
}: {
  session: RemoteSessionControls
  onClose: () => void
}) {
  const t = useT()
  const styles = useStyles()
  const { bottom, left, right } = useSafeAreaInsets()
  // The bottom inset is added on top of the normal padding, so the bar is taller than
  // REMOTE_KEYBOARD_BAR_HEIGHT by exactly that inset. Keep `space.md` here and in `paddingTop` in
  // step with the constant, because RemoteScreenView uses the constant to reserve room under the
  // picture.
  const edgePadding = {
    paddingBottom: bottom + space.md,
    paddingLeft: left + space.lg,
    paddingRight: right + space.lg,
  }
  // The negative offset takes the bottom inset off the space made for the phone's keyboard,
  // because `edgePadding` already contains it. Without it, an empty strip as high as the inset
  // would appear between the keys and the keyboard. The strip of keys persists taps so that the
  // first tap presses a key instead of only dismissing the keyboard.
  return (
    <KeyboardAvoid behavior="padding" keyboardVerticalOffset={-bottom} style={styles.place}>
      <View style={[styles.bar, edgePadding]}>
        <LiveTextField session={session} />
        <ScrollView
          horizontal
          keyboardShouldPersistTaps="always"
          showsHorizontalScrollIndicator={false}
          style={styles.strip}
          contentContainerStyle={styles.keys}
        >
          {session.keyboardItems.map(item => (
            <KeyButton key={item.key} item={item} />
          ))}
        </ScrollView>
        <Pressable
          role="button"
          aria-label={t('Done')}
          onPress={onClose}
          style={({ pressed }) => [styles.done, pressed && styles.pressed]}
        >
          <AppText variant="secondary" tone="accent" style={styles.strong}>
            {t('Done')}
          </AppText>
        </Pressable>
      </View>
    </KeyboardAvoid>
  )
}

/** Text field whose content is sent to the computer while the user types. */
function LiveTextField({ session }: { session: RemoteSessionControls }) {
  const t = useT()
  const styles = useStyles()
  const field = useRef<TextInputHandle>(null)
  // Runs once after mounting. RemoteScreenView mounts the bar only while the keyboard panel is
  // open, so each opening focuses the field and brings up the phone's keyboard without another
  // tap.
  useEffect(() => field.current?.focus(), [])
  // Input methods, for example for Japanese, change the text several times before a word is final.
  // The session is told when such a composition starts and ends, because the change handler alone
  // can't tell interim text from final text.
  useComposition(field, session.handleLiveCompositionStart, session.handleLiveCompositionEnd)
  // The session owns the value, and each edit goes back to it through `handleLiveTextChange`.
  // Automatic correction and capitalization are off because they would alter text that is meant to
  // reach the computer as typed. Enter is passed on as a key press, and the field keeps its focus
  // so that the user can continue typing.
  return (
    <RemoteScreenTextInput
      ref={field}
      value={session.liveTextValue}
      onChangeText={session.handleLiveTextChange}
      aria-label={t('Type text to send to your computer…')}
      placeholder={t('Type text to send to your computer…')}
      autoCapitalize="none"
      autoCorrect={false}
      spellCheck={false}
      returnKeyType="send"
      submitBehavior="submit"
      // React Native for Web doesn't support `submitBehavior`, only this older prop.
      blurOnSubmit={false}
      onSubmitEditing={session.pressEnter}
      style={styles.field}
    />
  )
}

/**
 * `text` is what the key shows, while `label` is what a screen reader announces. The focus props
 * leave the focus in LiveTextField when a key is pressed; otherwise the phone's keyboard would
 * close after each key.
 */
function KeyButton({ item: { label, text, selected, press } }: { item: KeyboardItem }) {
  const styles = useStyles()
  return (
    <Pressable
      role="button"
      aria-label={label}
      {...toggleProps(selected)}
      {...keepTextFieldFocusedProps}
      onPress={press}
      style={({ pressed }) => [styles.key, selected && styles.down, pressed && styles.pressed]}
    >
      <AppText variant="secondary" tone={selected ? 'onColor' : 'ink'} style={styles.strong}>
        {text}
      </AppText>
    </Pressable>
  )
}

/**
 * Only the strip of keys is flexible. The text field has a fixed width and the strip takes the
 * remaining space, so a long list of keys scrolls instead of pushing the Done button off the
 * screen.
 */
const useStyles = themedStyles(colors => ({
  place: { position: 'absolute', left: 0, right: 0, bottom: 0 },
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    paddingTop: space.md,
    backgroundColor: colors.popoverSolid,
  },
  field: { width: 104 },
  strip: { flex: 1 },
  keys: { gap: space.sm },
  key: {
    alignItems: 'center',
    justifyContent: 'center',
    minWidth: sizes.touch,
    minHeight: sizes.touch,
    paddingHorizontal: space.lg,
    borderRadius: radii.card,
    backgroundColor: colors.fillSecondary,
  },
  down: { backgroundColor: colors.accent },
  pressed: { opacity: 0.72 },
  done: { justifyContent: 'center', minHeight: sizes.touch, paddingHorizontal: space.sm },
  strong: { fontWeight: weights.medium },
}))
