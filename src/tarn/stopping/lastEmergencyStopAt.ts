// When the user last stopped everything. What was wanted before must not set an agent to work by itself afterwards.
let pressedAt = 0

export const lastEmergencyStopAt = (): number => pressedAt

/** Also one that was pressed before the app was opened, or in another window. */
export function setLastEmergencyStopAt(pressedAtMs: number): void {
  pressedAt = pressedAtMs
}

/** On a clock that was set back, nothing could be said until it has caught up. */
export const hasEmergencyStopSince = (requestedAt: number, now: number): boolean =>
  requestedAt < pressedAt && pressedAt <= now
