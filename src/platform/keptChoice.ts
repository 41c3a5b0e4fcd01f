// What the user chose and this phone keeps, through updates too: one value under one key.
//
//   const density = keptChoice('density', oneOf('roomy', 'tight'), 'roomy')
//   const [now, choose] = useKept(density)
import { useSyncExternalStore } from 'react'
import { store } from './store'

export interface KeptChoice<Value> {
  /** The same object until it changes. */
  get(): Value
  set(next: Value): void
  /** Back to the default, whatever that is in later versions. */
  forget(): void
  subscribe(listener: () => void): () => void
}

/** Makes the choice of what was kept, in this version or an earlier one: JSON, or else the text itself. Null when
 * nothing usable is there. `source` names it to developers. */
export type ReadChoice<Value> = (kept: unknown, source: string) => Value | null

/** A choice between words, which are kept as they are. */
export function oneOf<const Word extends string>(...words: readonly Word[]): ReadChoice<Word> {
  return kept => words.find(word => word === kept) ?? null
}

/**
 * It is read when somebody first asks for it. `plain` gives what is kept of a value that JSON can't hold.
 * A store that is full or forbidden costs nothing but the next start: the choice then holds until the app ends.
 */
export function keptChoice<Value>(
  key: string,
  read: ReadChoice<Value>,
  fallback: NoInfer<Value>,
  plain: (value: Value) => unknown = value => value,
): KeptChoice<Value> {
  const listeners = new Set<{ tell: () => void }>()
  let held: { value: Value } | undefined

  function stored(): Value {
    try {
      const text = store.get(key)
      return (text === null ? null : read(parsed(text), key)) ?? fallback
    } catch {
      return fallback
    }
  }

  function change(value: Value, keep: () => void): void {
    held = { value }
    try {
      keep()
    } catch {
      // It holds until the app ends.
    }
    for (const { tell } of [...listeners]) tell()
  }

  const get = () => {
    held ??= { value: stored() }
    return held.value
  }

  return {
    get,
    set(next) {
      const kept = plain(next)
      change(next, () => store.set(key, typeof kept === 'string' ? kept : JSON.stringify(kept)))
    },
    forget: () => change(fallback, () => store.remove(key)),
    subscribe(listener) {
      const entry = { tell: listener }
      listeners.add(entry)
      return () => {
        listeners.delete(entry)
      }
    },
  }
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** The same choice for each of several owners, computers mostly: `keptChoices('colour.', …)(computerId)`. */
export function keptChoices<Value>(
  prefix: string,
  read: ReadChoice<Value>,
  fallback: NoInfer<Value>,
): (owner: string) => KeptChoice<Value> {
  const choices = new Map<string, KeptChoice<Value>>()
  return owner => {
    const known = choices.get(owner)
    if (known) return known
    const choice = keptChoice<Value>(prefix + owner, kept => read(kept, prefix), fallback)
    choices.set(owner, choice)
    return choice
  }
}

export function useKept<Value>(choice: KeptChoice<Value>): readonly [Value, (next: Value) => void] {
  return [useSyncExternalStore(choice.subscribe, choice.get, choice.get), choice.set]
}
