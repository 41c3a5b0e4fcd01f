// The computer's last answers: screens that open again begin with them.
import { useSyncExternalStore } from 'react'
import type { CommandName, ReplyOf } from '@/tarn/methods/vocabulary'
import type { Pairing } from '@/tarn/pairing/records'
import { structuralEqual } from '@/tarn/structuralEqual'
import { createListeners } from '@/ui/listeners'

/** Some are as long as all that changed in a project. */
const ANSWERS_KEPT = 60

const answers = new Map<string, unknown>()
const listeners = createListeners()

/** Names one question to one computer. */
export function questionKey(pairing: Pairing | null, method: CommandName, params: object = {}): string {
  return [pairing?.desktop.deviceId, method, JSON.stringify(params)].join('\n')
}

/** An answer that says the same as the last one redraws nothing. */
export function keepAnswer(key: string, answer: unknown): void {
  if (structuralEqual(answers.get(key), answer)) return
  answers.delete(key)
  answers.set(key, answer)
  const [oldest] = answers.keys()
  if (answers.size > ANSWERS_KEPT && oldest !== undefined) answers.delete(oldest)
  listeners.notify()
}

/** Null before the first one. `key` names a question by this very method. */
export function useAnswer<Name extends CommandName>(key: string): ReplyOf<Name> | null {
  const read = () => (answers.get(key) as ReplyOf<Name> | undefined) ?? null
  return useSyncExternalStore(listeners.subscribe, read, read)
}
