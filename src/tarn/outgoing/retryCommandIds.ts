// If a failed command is soon repeated, it gets the same id again, so that the computer executes it only once.
export const RETRY_WINDOW_MS = 60_000
const MAX_COMMANDS = 128

export interface RetryCommandIdProvider {
  /**
   * Returns the id for the next attempt. `key` names what the command changes, and `value` the new value. After a
   * command with another value, an earlier one gets a new id, because the computer has to execute it again.
   */
  take(key: string, value?: string): string
  /** Call this when the command with this id has ended. */
  settle(key: string, id: string, succeeded: boolean): void
}

interface LastCommand {
  readonly id: string
  readonly value: string
  /** Undefined while the command is running. */
  readonly failedAt?: number
}

export function createCommandIds(newId: () => string, now: () => number = Date.now): RetryCommandIdProvider {
  const lastCommands = new Map<string, LastCommand>()
  return {
    take(key, value = '') {
      const last = lastCommands.get(key)
      const isRetry =
        last?.failedAt !== undefined && last.value === value && now() - last.failedAt <= RETRY_WINDOW_MS
      const id = isRetry ? last.id : newId()
      lastCommands.set(key, { id, value })
      return id
    },
    settle(key, id, succeeded) {
      const last = lastCommands.get(key)
      if (last?.id !== id) return
      // Add failed commands at the end, because the oldest ones are removed first.
      lastCommands.delete(key)
      if (!succeeded) lastCommands.set(key, { ...last, failedAt: now() })
      const [oldest] = lastCommands.keys()
      if (lastCommands.size > MAX_COMMANDS && oldest !== undefined) lastCommands.delete(oldest)
    },
  }
}
