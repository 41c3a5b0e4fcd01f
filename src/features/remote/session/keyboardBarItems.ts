// The row of keys above the phone's keyboard.
import type { useT } from '@/i18n'
import type { ModifierKeyId } from '@/tarn/remote/control/inputEvents'
import { MODIFIER_KEYS, QUICK_KEYS, type QuickKey } from '@/tarn/remote/session/keyboardBarKeys'
import type { RemoteSession } from '@/tarn/remote/session/RemoteSession'

export interface KeyboardItem {
  key: string
  /** Accessibility label. */
  label: string
  text: string
  /** Only set for modifier keys, which stay pressed until the next click or key. */
  selected?: boolean
  press: () => void
}

/**
 * Builds the list from its arguments, without reading the session's state. Callers must pass the
 * current `activeModifiers` and call it again after a change, or `selected` is outdated.
 */
export function keyboardItems(
  session: RemoteSession,
  activeModifiers: readonly ModifierKeyId[],
  t: ReturnType<typeof useT>,
): KeyboardItem[] {
  // A quick key without its own short text shows its translated label instead.
  const quickKeyItem = ({ computerKey, label, text }: QuickKey): KeyboardItem => ({
    key: computerKey,
    label: t(label),
    text: text ?? t(label),
    press: () => session.pressKey(computerKey),
  })
  const modifiers = MODIFIER_KEYS.map(({ id, label }) => ({
    key: id,
    label: t(label),
    text: t(label),
    selected: activeModifiers.includes(id),
    press: () => session.toggleModifier(id),
  }))
  const paste = {
    key: 'paste',
    label: t('Paste'),
    text: t('Paste'),
    // The promise is dropped, because `press` returns nothing to wait for.
    press: () => void session.pastePhoneClipboardToRemote(),
  }
  // The first two quick keys come before the modifier keys. With five quick keys, the order is 1,
  // 2, modifiers, 3, 4, 5, paste.
  const [firstQuickKeys, otherQuickKeys] = [QUICK_KEYS.slice(0, 2), QUICK_KEYS.slice(2)]
  return [...firstQuickKeys.map(quickKeyItem), ...modifiers, ...otherQuickKeys.map(quickKeyItem), paste]
}
