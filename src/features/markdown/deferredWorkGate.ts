// Delays slow work while a chat opens. Such work waits until the transcript has rendered its first rows and calls
// `markSettled`.
import { createContext } from 'react'

interface DeferredWorkGate {
  isSettled(): boolean
  /**
   * Calls back when the gate settles, or immediately if it is already settled. Returns a function that removes the
   * callback.
   */
  onSettled(callback: () => void): () => void
  markSettled(): void
}

export function createTransitionGate(): DeferredWorkGate {
  let settled = false
  const pendingCallbacks = new Set<() => void>()
  return {
    isSettled: () => settled,
    onSettled(callback) {
      if (settled) callback()
      else pendingCallbacks.add(callback)
      return () => {
        pendingCallbacks.delete(callback)
      }
    },
    markSettled() {
      settled = true
      const callbacks = [...pendingCallbacks]
      pendingCallbacks.clear()
      for (const callback of callbacks) callback()
    },
  }
}

/** Null if there is nothing to wait for. */
export const TranscriptTransitionGate = createContext<DeferredWorkGate | null>(null)
