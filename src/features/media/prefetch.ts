// Sends the first request of a screen while the screen is still being rendered.
import type { CommandParams, CommandResult, ComputerCommandName, RunCommand } from '@/tarn/methods/command'

/** Unused responses are dropped after this time, because their content may have expired. */
const MAX_AGE_MS = 10_000

interface Requester {
  command: RunCommand
  deviceKey: string
}

const prefetched = new Map<string, Promise<unknown>>()

const requestKey = (...parts: readonly unknown[]) => JSON.stringify(parts)

/** Called when the user opens something. Does nothing if the same request has already been sent. */
export function prefetch<Name extends ComputerCommandName>(
  requester: Requester,
  name: Name,
  params: CommandParams<Name>,
): void {
  const key = requestKey(requester.deviceKey, name, params)
  if (prefetched.has(key)) return
  const response = requester.command(name, params)
  // `queryWithPrefetch` returns the same promise, so its caller handles the error.
  response.catch(() => {})
  prefetched.set(key, response)
  setTimeout(() => prefetched.get(key) === response && prefetched.delete(key), MAX_AGE_MS)
}

/**
 * Returns the prefetched response if there is one. Each response is used only once, because a caller that asks again
 * wants current data.
 */
export function queryWithPrefetch<Name extends ComputerCommandName>(
  { command, deviceKey }: Requester,
  name: Name,
  params: CommandParams<Name>,
): Promise<CommandResult<Name>> {
  const key = requestKey(deviceKey, name, params)
  const response = prefetched.get(key)
  prefetched.delete(key)
  return response ? (response as Promise<CommandResult<Name>>) : command(name, params)
}
