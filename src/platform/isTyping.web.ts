// Whether a field of the app has the focus.
import { useSyncExternalStore } from 'react'

/** From one field to the next, or to the same one after its message was sent, the typing goes on. */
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

// A field keeps its place while the whole window is left, and is typed into again afterwards.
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
