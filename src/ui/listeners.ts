// Who wants to hear of a change. Listeners are called in the order they came, within the call that made the change.
export interface Listeners {
  /** Returns how to stop hearing. */
  subscribe(listener: () => void): () => void
  notify(): void
}

/** `whileHeard` runs when the first listener comes; what it returns runs when the last one left. */
export function createListeners(whileHeard?: () => () => void): Listeners {
  // Wrapped, so that one function may subscribe twice and each stop ends only its own.
  const entries = new Set<{ listener: () => void }>()
  let rest: (() => void) | undefined
  return {
    subscribe(listener) {
      const entry = { listener }
      if (entries.size === 0) rest = whileHeard?.()
      entries.add(entry)
      return () => {
        if (!entries.delete(entry) || entries.size > 0) return
        rest?.()
        rest = undefined
      }
    },
    notify() {
      for (const { listener } of [...entries]) listener()
    },
  }
}
