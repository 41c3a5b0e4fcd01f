// Estimates the current time on the computer. All times in the app come from the computer's clock, and the phone's
// clock may be minutes off.

/** Smaller differences aren't corrected, because messages also take time to arrive. */
const TOLERANCE_MS = 5000
const MAX_SAMPLES = 10

/**
 * How far the phone's clock seems to be ahead of the computer's: the phone's time when a message arrived, minus the
 * computer's time when it was sent. One value for each recent message.
 */
let timeDifferences: readonly number[] = []

/** Call this when the computer reports an event as it happens. `computerTime` is the time of the event. */
export function updateClockOffset(computerTime: number, phoneTime: number): void {
  timeDifferences = [...timeDifferences, phoneTime - computerTime].slice(-MAX_SAMPLES)
}

/** Called for a new connection, because it may lead to another computer with another clock. */
export function resetClockOffset(): void {
  timeDifferences = []
}

/**
 * Whether the clocks have been compared. Usually, the first response of each connection contains the computer's time,
 * but browsers may hide it.
 */
export const isComputerTimeKnown = (): boolean => timeDifferences.length > 0

// Use the smallest difference. It comes from the fastest message, so it contains the least transmission time.
const clockOffset = () => (timeDifferences.length > 0 ? Math.min(...timeDifferences) : 0)

export function estimateComputerTime(phoneTimeMs = Date.now()): number {
  return Math.abs(clockOffset()) > TOLERANCE_MS ? phoneTimeMs - clockOffset() : phoneTimeMs
}

/**
 * Converts the time of a sent message to the computer's clock. If the clocks differed, the message could otherwise
 * appear after its own reply, or before the text that it replies to.
 */
export const toComputerTime = (phoneTime: number): number => phoneTime - clockOffset()
