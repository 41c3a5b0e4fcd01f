// Describes a failure in a plain sentence. If there is no such sentence, returns the computer's own message.

import { computerFailedText } from './commonFailureTexts'
import { failureMessage, plainFailure } from './plainFailureText'

/** `fallbackText` is shown for failures without a message. */
export function detailedFailure(failure: unknown, fallbackText = computerFailedText()): string {
  const raw = failureMessage(failure)
  if (raw === '') return fallbackText
  const plain = plainFailure(failure)
  return plain === computerFailedText() ? raw : plain
}
