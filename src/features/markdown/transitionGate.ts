// Holds slow work back while a chat opens: a latch that the transcript opens once its first rows are drawn.
import { createContext } from 'react'

interface TransitionGate {
  isSettled(): boolean
  /** Calls back once it is settled, at once when it is. Answers how to take that back. */
  onSettled(callback: () => void): () => void
  markSettled(): void
}

export function createTransitionGate(): TransitionGate {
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

/** Where there is none, nothing has to wait. */
export const TranscriptTransitionGate = createContext<TransitionGate | null>(null)
