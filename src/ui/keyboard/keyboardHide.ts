// Two events for code that has to react before or after the keyboard is hidden. Nothing in the app emits them yet, so
// subscribers also have to listen to React Native's own `keyboardDidHide` event.
function createSignal() {
  const listeners = new Set<() => void>()
  return {
    subscribe(listener: () => void): () => void {
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    },
    notify(): void {
      for (const listener of [...listeners]) listener()
    },
  }
}

const willHide = createSignal()
const didHide = createSignal()

export const onKeyboardWillHide = willHide.subscribe
export const onKeyboardDidHide = didHide.subscribe
export const emitKeyboardWillHide = willHide.notify
export const emitKeyboardDidHide = didHide.notify
