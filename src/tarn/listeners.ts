// A set of listeners. They are called synchronously, in the order in which they were added.
import type { Stop } from './clock'

export class ListenerSet {
  // Each listener has its own object, so that the same function can be added twice and removed separately.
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

/** Resolves once `condition` returns true. Checks it now, and whenever `subscribe` reports a change. */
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
