// Values that belong to a component, and what follows them without drawing it again.
import { useEffect, useRef, useState } from 'react'
import { SharedValue, watchSharedValues } from './sharedValue'

export function makeMutable<T>(initial: T): SharedValue<T> {
  return new SharedValue(initial)
}

export function cancelAnimation<T>(value: SharedValue<T>): void {
  value.stopAnimation()
}

export function useSharedValue<T>(initial: T): SharedValue<T> {
  const [value] = useState(() => makeMutable(initial))
  useEffect(() => () => value.stopAnimation(), [value])
  return value
}

export function useDerivedValue<T>(compute: () => T): SharedValue<T> {
  const [value] = useState(() => makeMutable(compute()))
  useEffect(() => watchSharedValues(compute, now => value.set(now)), [value, compute])
  return value
}

export function useAnimatedReaction<T>(prepare: () => T, react: (now: T, before: T | null) => void): void {
  const last = useRef<T | null>(null)
  useEffect(
    () =>
      watchSharedValues(prepare, now => {
        const before = last.current
        last.current = now
        react(now, before)
      }),
    [prepare, react],
  )
}

export function useAnimatedScrollHandler<E>(onScroll: (event: E) => void) {
  return (event: { nativeEvent: E }) => onScroll(event.nativeEvent)
}

/** Phones run what moves beside the app; a browser has only one place to run things. */
export function scheduleOnRN<Args extends unknown[]>(run: (...args: Args) => void, ...args: Args): void {
  queueMicrotask(() => run(...args))
}
