// A boolean whose value is determined once, in the background, when it's first needed.
export interface LazyBoolean {
  /** Calls `run` at once if the value is known to be true, or later if it turns out to be true. */
  whenOn(run: () => void): void
  isOn(): boolean
  /** Starts to determine the value, so that it's known when it's needed. */
  prime(): void
}

export function createLazyBoolean(loadValue: () => Promise<boolean>): LazyBoolean {
  let value: boolean | null = null
  let pendingRead: Promise<void> | null = null
  const readOnce = () => {
    pendingRead ??= loadValue()
      .catch(() => false)
      .then(on => {
        value = on
      })
    return pendingRead
  }
  return {
    isOn: () => value === true,
    prime: () => {
      if (value === null) void readOnce()
    },
    whenOn(run) {
      if (value !== null) {
        if (value) run()
        return
      }
      void readOnce().then(() => {
        if (value) run()
      })
    },
  }
}
