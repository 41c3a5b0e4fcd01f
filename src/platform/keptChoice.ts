// What the user chose and this phone keeps, through updates too: one value under one key.
//
//   const density = keptChoice('density', oneOf('roomy', 'tight'), 'roomy')
//   const [now, choose] = useKept(density)
import { useSyncExternalStore } from 'react'
import { otherWindows } from './otherWindows'
import { store } from './store'

interface KeptChoice<Value> {
  /** The same object until it changes. */
  get(): Value
  /** For whoever changes a part of it: what another window of the browser has just written stays. */
  latest(): Value
  set(next: Value): void
  /** Back to the default, whatever that is in later versions. */
  forget(): void
  subscribe(listener: () => void): () => void
}

/** Makes the choice of what was kept, in this version or an earlier one: JSON, or else the text itself. Null when
 * nothing usable is there. `source` names it to developers. */
type ReadChoice<Value> = (kept: unknown, source: string) => Value | null

/** Of every choice that was read: each looks whether another window has changed it. */
const readAgain: (() => void)[] = []

function followOtherWindows(): void {
  for (const read of readAgain) read()
}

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
  /** With the text that was stored when it was read or set. */
  let held: { value: Value; text: string | null } | undefined

  function stored(): string | null {
    try {
      return store.get(key)
    } catch {
      return null
    }
  }

  function valueIn(text: string | null): Value {
    try {
      return (text === null ? null : read(parsed(text), key)) ?? fallback
    } catch {
      return fallback
    }
  }

  function tellAll(): void {
    for (const { tell } of [...listeners]) tell()
  }

  function change(value: Value, keep: () => void): void {
    try {
      keep()
    } catch {
      // It holds until the app ends.
    }
    hold(value, stored())
    tellAll()
  }

  function hold(value: Value, text: string | null): void {
    if (!held && readAgain.push(latest) === 1) otherWindows.onStored(followOtherWindows)
    held = { value, text }
  }

  const get = () => (held ? held.value : latest())

  function latest(): Value {
    const text = stored()
    if (held?.text === text) return held.value
    const isNews = held !== undefined
    hold(valueIn(text), text)
    if (isNews) tellAll()
    return get()
  }

  return {
    get,
    latest,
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
