// If a failed command is soon repeated, it gets the same id again, so that the computer executes it only once.
export const RETRY_WINDOW_MS = 60_000
const MAX_FAILED_COMMANDS = 128

export interface RetryCommandIdProvider {
  /** Returns the id for the next attempt. Identical commands must have the same `key`. */
  take(key: string): string
  /** Call this when the command with this id has ended. */
  settle(key: string, id: string, succeeded: boolean): void
}

export function createCommandIds(newId: () => string, now: () => number = Date.now): RetryCommandIdProvider {
  const failed = new Map<string, { id: string; at: number }>()
  const inFlight = new Set<string>()
  return {
    take(key) {
      const failure = failed.get(key)
      failed.delete(key)
      const isRetry = failure && !inFlight.has(failure.id) && now() - failure.at <= RETRY_WINDOW_MS
      const id = isRetry ? failure.id : newId()
      inFlight.add(id)
      return id
    },
    settle(key, id, succeeded) {
      inFlight.delete(id)
      if (succeeded) return
      failed.set(key, { id, at: now() })
      const [oldest] = failed.keys()
      if (failed.size > MAX_FAILED_COMMANDS && oldest !== undefined) failed.delete(oldest)
    },
  }
}
