// What time it is on the computer, whose clock dates all that is shown here. A phone's may be minutes off.

/** A message takes its time on the way, and clocks that agree this well need no correction. */
const TOLERANCE_MS = 5000
const MAX_SAMPLES = 10

/** How much later it was here when something arrived than when it happened there. */
let timeDifferences: readonly number[] = []

/** `computerTime` is the computer's time of something that is told as it happens. */
export function updateClockOffset(computerTime: number, phoneTime: number): void {
  timeDifferences = [...timeDifferences, phoneTime - computerTime].slice(-MAX_SAMPLES)
}

/** Another computer has another clock. */
export function resetClockOffset(): void {
  timeDifferences = []
}

// The quickest message tells most of the clocks, and least of the way.
const clockOffset = () => (timeDifferences.length > 0 ? Math.min(...timeDifferences) : 0)

export function computerNow(phoneNow = Date.now()): number {
  return Math.abs(clockOffset()) > TOLERANCE_MS ? phoneNow - clockOffset() : phoneNow
}

/**
 * Dates what is sent there. A message from a phone that is a second ahead would come after its own answer, one from a
 * phone that is a second behind before what its writer had read.
 */
export const toComputerTime = (phoneTime: number): number => phoneTime - clockOffset()
