// A request whose answer was lost has not failed. Where the computer does the same request only once, it is simply asked
// again; elsewhere it is asked for what shows that it was done.
import type { RequestOptions } from '../link/desktopLink'
import { deliveryAfter, Unconfirmed, unreachable } from '../link/failures'

/** A computer that stays away for longer is not waited for: the user is told that the end isn't known. */
const SOON: RequestOptions = { leavesWithinMs: 10_000 }
const MOST_TRIES = 3

export async function untilKnown<Answer>(
  ask: (options?: RequestOptions) => Promise<Answer>,
  /** The computer tells by an id that it is the same request: what it refuses then was never done. */
  isSame: boolean,
  /** For what would be done twice. Null when it wasn't done: then it is for the user to ask again. */
  found?: (options: RequestOptions) => Promise<Answer | null>,
): Promise<Answer> {
  try {
    return await ask()
  } catch (failure) {
    if (deliveryAfter(failure) !== 'unsure') throw failure
  }
  for (let tries = 2; tries <= MOST_TRIES; tries++) {
    let answer: Answer | null
    try {
      answer = await (found ?? ask)(SOON)
    } catch (failure) {
      const delivery = deliveryAfter(failure)
      if (delivery === 'refused' && isSame && !found) throw failure
      if (delivery === 'unsure') continue
      break
    }
    if (answer === null) throw unreachable()
    return answer
  }
  throw new Unconfirmed()
}
