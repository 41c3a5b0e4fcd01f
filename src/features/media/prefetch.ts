// What a screen will ask is on its way while the screen is still being built.
import type { CommandParams, CommandResult, ComputerCommandName, RunCommand } from '@/tarn/methods/command'

/** An answer that nobody came for in this time is none that a screen would want: it may have run out. */
const MAX_AGE_MS = 10_000

interface Requester {
  command: RunCommand
  deviceKey: string
}

const prefetched = new Map<string, Promise<unknown>>()

const requestKey = (...parts: readonly unknown[]) => JSON.stringify(parts)

/** For what a tap or an address has just opened. What is under way already is not asked again. */
export function prefetch<Name extends ComputerCommandName>(
  requester: Requester,
  name: Name,
  params: CommandParams<Name>,
): void {
  const key = requestKey(requester.deviceKey, name, params)
  if (prefetched.has(key)) return
  const response = requester.command(name, params)
  // Whoever comes for it hears of the failure.
  response.catch(() => {})
  prefetched.set(key, response)
  setTimeout(() => prefetched.get(key) === response && prefetched.delete(key), MAX_AGE_MS)
}

/** What was asked ahead is given once: whoever asks again wants news. */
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
