// A set of listeners for a change. `notify` calls them synchronously, in the order in which they subscribed.
export interface ListenerSet {
  /** Returns a function that ends the subscription. */
  subscribe(listener: () => void): () => void
  notify(): void
}

/**
 * `onFirstSubscribe` runs when the first listener subscribes. The function that it returns runs when the last one has
 * unsubscribed.
 */
export function createListeners(onFirstSubscribe?: () => () => void): ListenerSet {
  // Each subscription has its own object, so that the same function can subscribe twice.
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
