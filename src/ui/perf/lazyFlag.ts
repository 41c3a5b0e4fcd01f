// A flag whose value is determined once, in the background, when it's first needed.
export interface LazyFlag {
  /** Calls `run` at once if the flag is known to be on, or later if it turns out to be on. */
  whenOn(run: () => void): void
  isOn(): boolean
  prime(): void
}

export function createLazyFlag(loadFlag: () => Promise<boolean>): LazyFlag {
  let value: boolean | null = null
  let pendingRead: Promise<void> | null = null
  const readOnce = () => {
    pendingRead ??= loadFlag()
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
