// When the user last touched the app, for what must not be answered by a finger that was on its way to something else.
import { createListeners } from '../listeners'

const listeners = createListeners()
let last = Number.NEGATIVE_INFINITY
let held = false

/** `isHeld` as long as the finger stays. */
export function noteTouch(isHeld: boolean): void {
  last = performance.now()
  held = isHeld
  listeners.notify()
}

export const onTouch = listeners.subscribe

export const isHeld = () => held

export const msSinceTouch = () => performance.now() - last
