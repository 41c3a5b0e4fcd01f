// Values that belong to a component, and what follows them without drawing it again.
import { useEffect, useRef, useState } from 'react'
import { SharedValue, watch } from './values'

export function makeMutable<T>(first: T): SharedValue<T> {
  return new SharedValue(first)
}

export function cancelAnimation<T>(value: SharedValue<T>): void {
  value.stop()
}

export function useSharedValue<T>(first: T): SharedValue<T> {
  const [value] = useState(() => makeMutable(first))
  useEffect(() => () => value.stop(), [value])
  return value
}

export function useDerivedValue<T>(compute: () => T): SharedValue<T> {
  const [value] = useState(() => makeMutable(compute()))
  useEffect(() => watch(compute, now => value.set(now)), [value, compute])
  return value
}

export function useAnimatedReaction<T>(look: () => T, react: (now: T, before: T | null) => void): void {
  const last = useRef<T | null>(null)
  useEffect(
    () =>
      watch(look, now => {
        const before = last.current
        last.current = now
        react(now, before)
      }),
    [look, react],
  )
}

export function useAnimatedScrollHandler<E>(scrolled: (event: E) => void) {
  return (event: { nativeEvent: E }) => scrolled(event.nativeEvent)
}

/** Phones run what moves beside the app; a browser has only one place to run things. */
export function scheduleOnRN<Args extends unknown[]>(run: (...args: Args) => void, ...args: Args): void {
  queueMicrotask(() => run(...args))
}
