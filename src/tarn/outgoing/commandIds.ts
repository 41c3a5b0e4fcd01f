// Gives a command that failed and is soon repeated its first id again, so that the computer does it only once.
export const RETRY_WINDOW_MS = 60_000
const KEYS_KEPT = 128

export interface CommandIds {
  /** The id for this command now. The key tells what is an identical repetition. */
  take(key: string): string
  /** Tells how the command that had this id ended. */
  settle(key: string, id: string, succeeded: boolean): void
}

export function createCommandIds(newId: () => string, now: () => number = Date.now): CommandIds {
  const failed = new Map<string, { id: string; at: number }>()
  const inFlight = new Set<string>()
  return {
    take(key) {
      const before = failed.get(key)
      failed.delete(key)
      const again = before && !inFlight.has(before.id) && now() - before.at <= RETRY_WINDOW_MS
      const id = again ? before.id : newId()
      inFlight.add(id)
      return id
    },
    settle(key, id, succeeded) {
      inFlight.delete(id)
      if (succeeded) return
      failed.set(key, { id, at: now() })
      const [oldest] = failed.keys()
      if (failed.size > KEYS_KEPT && oldest !== undefined) failed.delete(oldest)
    },
  }
}
