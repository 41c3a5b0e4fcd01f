// The keys that are missing on a phone's keyboard, and their names on the computer and in browsers.
import type { TextKey } from '@/i18n'
import type { KeyboardKeyName, ModifierKeyId } from '../control/inputEvents'

export interface QuickKey {
  computerKey: KeyboardKeyName
  label: TextKey
  /** Shown instead of the label. */
  text?: string
}

/** The first two keys are at the start of the key row, the others at its end. */
export const QUICK_KEYS: readonly QuickKey[] = [
  { computerKey: 'escape', label: 'Esc' },
  { computerKey: 'tab', label: 'Tab' },
  { computerKey: 'enter', label: 'Enter' },
  { computerKey: 'arrowup', label: 'Arrow up', text: '↑' },
  { computerKey: 'arrowdown', label: 'Arrow down', text: '↓' },
  { computerKey: 'arrowleft', label: 'Arrow left', text: '←' },
  { computerKey: 'arrowright', label: 'Arrow right', text: '→' },
]

export const MODIFIER_KEYS: readonly { id: ModifierKeyId; label: TextKey }[] = [
  { id: 'ctrl', label: 'Ctrl' },
  { id: 'alt', label: 'Alt' },
  { id: 'shift', label: 'Shift' },
  { id: 'meta', label: 'Meta' },
]

/** `code` is the same as `key` unless it is given. */
const DOM_KEYS = new Map<string, { key: string; code?: string; keyCode: number }>([
  ['escape', { key: 'Escape', keyCode: 27 }],
  ['tab', { key: 'Tab', keyCode: 9 }],
  ['enter', { key: 'Enter', keyCode: 13 }],
  ['backspace', { key: 'Backspace', keyCode: 8 }],
  ['space', { key: ' ', code: 'Space', keyCode: 32 }],
  ['arrowup', { key: 'ArrowUp', keyCode: 38 }],
  ['arrowdown', { key: 'ArrowDown', keyCode: 40 }],
  ['arrowleft', { key: 'ArrowLeft', keyCode: 37 }],
  ['arrowright', { key: 'ArrowRight', keyCode: 39 }],
] satisfies [KeyboardKeyName, object][])

/**
 * Returns the fields that a browser's keyboard events have. `keyName` is the name of a key, such as "escape", or a
 * character. With Shift, the `key` of a letter is its capital.
 */
export function domKeyboardEventFields(
  keyName: string,
  isShiftPressed: boolean,
): { key: string; code: string; keyCode: number } {
  const domKey = DOM_KEYS.get(keyName)
  if (domKey) return { code: domKey.key, ...domKey }
  const upper = keyName.toUpperCase()
  const code = /^[A-Z]$/.test(upper) ? `Key${upper}` : /^\d$/.test(keyName) ? `Digit${keyName}` : ''
  return { key: isShiftPressed ? upper : keyName, code, keyCode: code ? upper.charCodeAt(0) : 0 }
}
