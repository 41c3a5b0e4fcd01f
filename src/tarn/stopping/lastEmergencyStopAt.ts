// When the user last pressed the emergency stop. Work that was requested before the stop must not start by itself after
// the stop.
let pressedAt = 0

export const lastEmergencyStopAt = (): number => pressedAt

/** Also called for a stop that was pressed before the app was opened, or in another window. */
export function setLastEmergencyStopAt(pressedAtMs: number): void {
  pressedAt = pressedAtMs
}

/**
 * Returns whether the emergency stop was pressed after the request. If the phone's clock was set back, the stop may be
 * in the future. It is then ignored, or it would block all messages until that time.
 */
export const wasEmergencyStoppedSince = (requestedAtMs: number, nowMs: number): boolean =>
  requestedAtMs < pressedAt && pressedAt <= nowMs
