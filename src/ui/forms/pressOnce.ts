// Lets a button act as soon as it is touched, without acting again when the finger leaves it.
export const PRESS_WINDOW_MS = 1500

interface PressGuard {
  pressIn(act: () => void): void
  press(act: () => void): void
}

export function pressOnce(now: () => number = Date.now): PressGuard {
  let actedAt = Number.NEGATIVE_INFINITY
  return {
    pressIn(act) {
      actedAt = now()
      act()
    },
    press(act) {
      const hasActed = now() - actedAt <= PRESS_WINDOW_MS
      actedAt = Number.NEGATIVE_INFINITY
      if (!hasActed) act()
    },
  }
}
