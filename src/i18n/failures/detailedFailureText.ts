// Describes a failure in a plain sentence. If there is no such sentence, returns the computer's own message.

import { computerErrorText } from './commonFailureTexts'
import { isNetworkFailure } from './knownFailureMessages'
import { failureMessage, plainFailure } from './plainFailureText'

/** `fallbackText` is shown for failures without a message. */
export function detailedFailure(errorOrMessage: unknown, fallbackText = computerErrorText()): string {
  const raw = failureMessage(errorOrMessage)
  if (raw === '') return fallbackText
  const plain = plainFailure(errorOrMessage)
  return plain === computerErrorText() ? computerMessageText(raw) : plain
}

/**
 * Returns a message from the computer in full, unless it is one like "fetch failed", which doesn't tell users more than
 * the plain sentence. Several lines always do, because they are the output of a program.
 */
export const computerMessageText = (raw: string): string =>
  isNetworkFailure(raw) && !raw.includes('\n') ? computerErrorText() : raw
