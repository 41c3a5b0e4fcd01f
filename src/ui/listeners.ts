// Who wants to hear of a change. Listeners are called in the order they came, within the call that made the change.
export interface Listeners {
  /** Returns how to stop hearing. */
  subscribe(listener: () => void): () => void
  notify(): void
}

/** `onFirstSubscribe` runs when the first listener comes; what it returns runs when the last one left. */
export function createListeners(onFirstSubscribe?: () => () => void): Listeners {
  // Wrapped, so that one function may subscribe twice and each stop ends only its own.
  const entries = new Set<{ listener: () => void }>()
  let onLastUnsubscribe: (() => void) | undefined
  return {
    subscribe(listener) {
      const entry = { listener }
      if (entries.size === 0) onLastUnsubscribe = onFirstSubscribe?.()
      entries.add(entry)
      return () => {
        if (!entries.delete(entry) || entries.size > 0) return
        onLastUnsubscribe?.()
        onLastUnsubscribe = undefined
      }
    },
    notify() {
      for (const { listener } of [...entries]) listener()
    },
  }
}
