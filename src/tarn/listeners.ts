// Who wants to hear of changes. They are told in the order they came, within the call that made the change.
import type { Stop } from './clock'

export class Listeners {
  // Wrapped, so that one function may listen twice and each stop ends only its own.
  private readonly entries = new Set<{ notify: () => void }>()

  get count(): number {
    return this.entries.size
  }

  add(listener: () => void): Stop {
    const entry = { notify: listener }
    this.entries.add(entry)
    return () => {
      this.entries.delete(entry)
    }
  }

  notify(): void {
    for (const entry of [...this.entries]) entry.notify()
  }
}

/** Resolves once it is so: that is looked at now, and whenever `subscribe` tells. */
export function waitUntil(
  subscribe: (listener: () => void) => Stop,
  condition: () => boolean,
): Promise<void> {
  return new Promise(resolve => {
    const check = () => {
      if (!condition()) return
      stop()
      resolve()
    }
    const stop = subscribe(check)
    check()
  })
}
