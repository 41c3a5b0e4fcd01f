// Describes a failure in a plain sentence. If there is no such sentence, returns the computer's own message.

import { computerErrorText } from './commonFailureTexts'
import { isNetworkFailure } from './knownFailureMessages'
import { failureMessage, plainFailure } from './plainFailureText'

/** `fallbackText` is shown for failures without a message. */
export function detailedFailure(errorOrMessage: unknown, fallbackText = computerErrorText()): string {
  const raw = failureMessage(errorOrMessage)
  if (raw === '') return fallbackText
  const plain = plainFailure(errorOrMessage)
  // Messages such as "fetch failed" don't tell users more than the plain sentence.
  return plain === computerErrorText() && !isNetworkFailure(raw) ? raw : plain
}
