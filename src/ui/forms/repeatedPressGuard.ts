// Lets a button act as soon as it is touched, without acting again on release.

/** A release within this time after a touch belongs to the same press. */
export const PRESS_WINDOW_MS = 1500

interface RepeatedPressGuard {
  pressIn(act: () => void): void
  press(act: () => void): void
}

/** Returns the guard for a button. Create it once for each button, not for each press. */
export function pressOnce(readClock: () => number = Date.now): RepeatedPressGuard {
  let pressedInAt = Number.NEGATIVE_INFINITY
  return {
    pressIn(act) {
      pressedInAt = readClock()
      act()
    },
    press(act) {
      const hasActed = readClock() - pressedInAt <= PRESS_WINDOW_MS
      pressedInAt = Number.NEGATIVE_INFINITY
      if (!hasActed) act()
    },
  }
}
