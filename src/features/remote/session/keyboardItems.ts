// The row of keys above a phone's own keyboard.
import type { useT } from '@/i18n'
import type { ModifierId } from '@/tarn/remote/control/inputEvents'
import { MODIFIER_KEYS, QUICK_KEYS, type QuickKey } from '@/tarn/remote/session/keys'
import type { RemoteSession } from '@/tarn/remote/session/RemoteSession'

export interface KeyboardItem {
  key: string
  /** Read aloud. */
  label: string
  text: string
  /** Given for keys that stay down until the next click or key. */
  selected?: boolean
  press: () => void
}

/**
 * `selected` comes from `held` and not from the session, so the caller has to build the items
 * again when the held keys change.
 */
export function keyboardItems(
  session: RemoteSession,
  held: readonly ModifierId[],
  t: ReturnType<typeof useT>,
): KeyboardItem[] {
  // `text` falls back to the translated label if a quick key has no text of its own.
  const quick = ({ computerKey, label, text }: QuickKey): KeyboardItem => ({
    key: computerKey,
    label: t(label),
    text: text ?? t(label),
    press: () => session.pressKey(computerKey),
  })
  const modifiers = MODIFIER_KEYS.map(({ id, label }) => ({
    key: id,
    label: t(label),
    text: t(label),
    selected: held.includes(id),
    press: () => session.toggleModifier(id),
  }))
  const paste = {
    key: 'paste',
    label: t('Paste'),
    text: t('Paste'),
    // Pasting is asynchronous, but `press` returns nothing, so the promise is discarded here.
    press: () => void session.pastePhoneClipboardToRemote(),
  }
  // Splits the quick keys so that two stand before the modifier keys. If there are only two or
  // fewer, `then` is empty and paste follows the modifiers directly.
  const [first, then] = [QUICK_KEYS.slice(0, 2), QUICK_KEYS.slice(2)]
  return [...first.map(quick), ...modifiers, ...then.map(quick), paste]
}
