// When the user last stopped everything. What was wanted before must not set an agent to work by itself afterwards.
let pressedAt = 0

export const lastEmergencyStop = (): number => pressedAt

/** Also one that was pressed before the app was opened, or in another window. */
export function recallEmergencyStop(at: number): void {
  pressedAt = at
}

/** On a clock that was set back, nothing could be said until it has caught up. */
export const isStoppedSince = (wantedAt: number, now: number): boolean =>
  wantedAt < pressedAt && pressedAt <= now
