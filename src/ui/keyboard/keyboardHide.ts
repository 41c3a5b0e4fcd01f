// Two signals for whoever has to settle before or after the keyboard leaves.
function signal() {
  const listeners = new Set<() => void>()
  return {
    listen(listener: () => void): () => void {
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    },
    raise(): void {
      for (const listener of [...listeners]) listener()
    },
  }
}

const willHide = signal()
const didHide = signal()

export const onKeyboardWillHide = willHide.listen
export const onKeyboardDidHide = didHide.listen
export const emitKeyboardWillHide = willHide.raise
export const emitKeyboardDidHide = didHide.raise
