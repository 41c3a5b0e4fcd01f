// The keys that a phone's keyboard lacks, as the computer and as a browser know them.
import type { TextKey } from '@/i18n'
import type { ComputerKeyName, ModifierKeyId } from '../control/inputEvents'

export interface QuickKey {
  computerKey: ComputerKeyName
  label: TextKey
  /** What is drawn in place of its label. */
  text?: string
}

/** The row of keys begins with the first two, and ends with the others. */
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

const DOM_KEYS = new Map<string, { key: string; keyCode: number }>([
  ['escape', { key: 'Escape', keyCode: 27 }],
  ['tab', { key: 'Tab', keyCode: 9 }],
  ['enter', { key: 'Enter', keyCode: 13 }],
  ['backspace', { key: 'Backspace', keyCode: 8 }],
  ['arrowup', { key: 'ArrowUp', keyCode: 38 }],
  ['arrowdown', { key: 'ArrowDown', keyCode: 40 }],
  ['arrowleft', { key: 'ArrowLeft', keyCode: 37 }],
  ['arrowright', { key: 'ArrowRight', keyCode: 39 }],
] satisfies [ComputerKeyName, object][])

/** `key`, `code` and `keyCode` as in a browser's own events, of a key by its name or its character. */
export function domKeyboardEventFields(keyName: string): { key: string; code: string; keyCode: number } {
  const known = DOM_KEYS.get(keyName)
  if (known) return { ...known, code: known.key }
  const upper = keyName.toUpperCase()
  const code = /^[A-Z]$/.test(upper) ? `Key${upper}` : /^\d$/.test(keyName) ? `Digit${keyName}` : ''
  return { key: keyName, code, keyCode: code ? upper.charCodeAt(0) : 0 }
}
