// What failed, as the computer said it, where no plain sentence says more. A browser's own words never show.
import { plainFailure, rawFailure } from './plainFailure'
import { wentWrong } from './sentences'

/** `otherwise` stands in for a failure without words. */
export function saidFailure(failure: unknown, otherwise = wentWrong()): string {
  const raw = rawFailure(failure)
  if (raw === '') return otherwise
  const plain = plainFailure(failure)
  return plain === wentWrong() ? raw : plain
}
