// Who wants to hear of changes. They are told in the order they came, within the call that made the change.
import type { Stop } from './clock'

export class Listeners {
  // Wrapped, so that one function may listen twice and each stop ends only its own.
  private readonly entries = new Set<{ tell: () => void }>()

  get count(): number {
    return this.entries.size
  }

  add(listener: () => void): Stop {
    const entry = { tell: listener }
    this.entries.add(entry)
    return () => {
      this.entries.delete(entry)
    }
  }

  tell(): void {
    for (const entry of [...this.entries]) entry.tell()
  }
}
