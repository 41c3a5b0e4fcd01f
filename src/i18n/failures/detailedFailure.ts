// What failed, as the computer said it, where no plain sentence says more. A browser's own words never show.
import { failureMessage, plainFailure } from './plainFailure'
import { computerFailedText } from './sentences'

/** `fallback` stands in for a failure without words. */
export function detailedFailure(failure: unknown, fallback = computerFailedText()): string {
  const raw = failureMessage(failure)
  if (raw === '') return fallback
  const plain = plainFailure(failure)
  return plain === computerFailedText() ? raw : plain
}
