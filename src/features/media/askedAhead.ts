// What a screen will ask is on its way while the screen is still being built.
import type { Command, CommandName, ParamsOf, ReplyOf } from '@/tarn/methods/vocabulary'

/** An answer that nobody came for in this time is none that a screen would want: it may have run out. */
const KEPT_MS = 10_000

interface Asker {
  command: Command
  deviceKey: string
}

const asked = new Map<string, Promise<unknown>>()

const keyOf = (...question: readonly unknown[]) => JSON.stringify(question)

/** For what a tap or an address has just opened. What is under way already is not asked again. */
export function askAhead<Name extends CommandName>(asker: Asker, name: Name, params: ParamsOf<Name>): void {
  const key = keyOf(asker.deviceKey, name, params)
  if (asked.has(key)) return
  const answer = asker.command(name, params)
  // Whoever comes for it hears of the failure.
  answer.catch(() => {})
  asked.set(key, answer)
  setTimeout(() => asked.get(key) === answer && asked.delete(key), KEPT_MS)
}

/** What was asked ahead is given once: whoever asks again wants news. */
export function ask<Name extends CommandName>(
  { command, deviceKey }: Asker,
  name: Name,
  params: ParamsOf<Name>,
): Promise<ReplyOf<Name>> {
  const key = keyOf(deviceKey, name, params)
  const answer = asked.get(key)
  asked.delete(key)
  return answer ? (answer as Promise<ReplyOf<Name>>) : command(name, params)
}
