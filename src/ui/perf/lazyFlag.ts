// A flag that is found out once, in the background, the first time somebody asks.
export interface LazyFlag {
  /** Runs at once when the flag is on, later when it turns out on, never when it is off. */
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
