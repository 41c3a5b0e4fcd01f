// Describes a failure in a plain sentence. If there is no such sentence, returns the computer's own message.
import { failureMessage, plainFailure } from './plainFailure'
import { computerFailedText } from './sentences'

/** `fallback` is shown for failures without a message. */
export function detailedFailure(failure: unknown, fallback = computerFailedText()): string {
  const raw = failureMessage(failure)
  if (raw === '') return fallback
  const plain = plainFailure(failure)
  return plain === computerFailedText() ? raw : plain
}
