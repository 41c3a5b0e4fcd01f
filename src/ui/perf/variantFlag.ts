// A flag that is found out once, in the background, the first time somebody asks.
export interface VariantFlag {
  /** Runs at once when the flag is on, later when it turns out on, never when it is off. */
  whenOn(run: () => void): void
  isOn(): boolean
  prime(): void
}

export function onceSettled(read: () => Promise<boolean>): VariantFlag {
  let value: boolean | null = null
  let settling: Promise<void> | null = null
  const settle = () => {
    settling ??= read()
      .catch(() => false)
      .then(on => {
        value = on
      })
    return settling
  }
  return {
    isOn: () => value === true,
    prime: () => {
      if (value === null) void settle()
    },
    whenOn(run) {
      if (value !== null) {
        if (value) run()
        return
      }
      void settle().then(() => {
        if (value) run()
      })
    },
  }
}
