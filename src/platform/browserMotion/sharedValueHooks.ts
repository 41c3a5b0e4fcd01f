// Hooks for shared values, and for code that runs when they change, without rendering the component again.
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

/**
 * On phones, animations run on a separate thread, and use this function to call the app. Browsers have only one thread,
 * so it just calls the function right after the current code.
 */
export function scheduleOnRN<Args extends unknown[]>(run: (...args: Args) => void, ...args: Args): void {
  queueMicrotask(() => run(...args))
}
