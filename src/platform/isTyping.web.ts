// Whether a text field of the app has the focus.
import { useSyncExternalStore } from 'react'

/**
 * If another text field gets the focus within this time, the user still counts as typing. The same applies if the field
 * gets it back after a message was sent.
 */
const BETWEEN_FIELDS_MS = 300

const listeners = new Set<() => void>()
let isTyping = false

export const isTextField = (element: unknown) =>
  element instanceof HTMLElement && element.matches('input, textarea, [contenteditable]')

function updateIsTyping(): void {
  const now = isTextField(document.activeElement)
  if (now === isTyping) return
  isTyping = now
  for (const listener of listeners) listener()
}

// Checks a moment after a text field has lost the focus. If the user has switched to another window, the field is still
// the active element, and the user still counts as typing.
const updateLater = () => setTimeout(updateIsTyping, BETWEEN_FIELDS_MS)

function subscribe(listener: () => void): () => void {
  if (listeners.size === 0) {
    document.addEventListener('focusin', updateIsTyping)
    document.addEventListener('focusout', updateLater)
  }
  listeners.add(listener)
  updateIsTyping()
  return () => {
    listeners.delete(listener)
    if (listeners.size > 0) return
    document.removeEventListener('focusin', updateIsTyping)
    document.removeEventListener('focusout', updateLater)
  }
}

export const useIsTyping = () => useSyncExternalStore(subscribe, () => isTyping)
