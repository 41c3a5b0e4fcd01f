// Two events for code that has to react before or after the keyboard is hidden.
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
