// What time it is on the computer, whose clock dates all that is shown here. A phone's may be minutes off.

/** A message takes its time on the way, and clocks that agree this well need no correction. */
const TOLERANCE_MS = 5000
const KEPT = 10

/** How much later it was here when something arrived than when it happened there. */
let delays: readonly number[] = []

/** `at` is the computer's time of something that is told as it happens. */
export function noteHeard(at: number, now: number): void {
  delays = [...delays, now - at].slice(-KEPT)
}

/** Another computer has another clock. */
export function forgetHeard(): void {
  delays = []
}

// The quickest message tells most of the clocks, and least of the way.
const difference = () => (delays.length > 0 ? Math.min(...delays) : 0)

export function computerNow(now = Date.now()): number {
  return Math.abs(difference()) > TOLERANCE_MS ? now - difference() : now
}

/**
 * Dates what is sent there. A message from a phone that is a second ahead would come after its own answer, one from a
 * phone that is a second behind before what its writer had read.
 */
export const dateThere = (now: number): number => now - difference()
