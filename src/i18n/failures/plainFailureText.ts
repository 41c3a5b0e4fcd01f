// Turns any failure into one short sentence in the user's language.
import { isKnownText, t, tMaybe } from '../translate'
import {
  agentStoppedText,
  computerErrorText,
  computerUnreachableText,
  phoneErrorText,
  phoneUnpairedText,
  replyStillFinishingText,
  serviceBusyText,
} from './commonFailureTexts'
import {
  COMPUTER_UNREACHABLE_PHRASES,
  extractNativeErrorCause,
  includesAnyPhrase,
  isNetworkFailure,
  isTransientProcessShutdownError,
  NOT_A_GIT_REPOSITORY_PATTERN,
  NOT_A_GIT_REPOSITORY_TEXT,
  PAIRING_REMOVED_PHRASES,
  SERVICE_BUSY_PHRASES,
  SIGN_OUT_UNFINISHED_TEXT,
  TURN_RUNNING_PHRASES,
} from './knownFailureMessages'
import { hasMessageWrittenByApp, hasQuotedMessage } from './userFacingError'

/** The first rule whose `accepts` function returns true for the original message provides the sentence. */
const RULES: readonly (readonly [
  accepts: (raw: string, failure: unknown) => boolean,
  sentence: (raw: string) => string,
])[] = [
  // This message contains "disconnected", so its rule must come before the one for an unreachable computer.
  [
    raw => raw === SIGN_OUT_UNFINISHED_TEXT || raw === t(SIGN_OUT_UNFINISHED_TEXT),
    () => t(SIGN_OUT_UNFINISHED_TEXT),
  ],
  [raw => includesAnyPhrase(raw, TURN_RUNNING_PHRASES), replyStillFinishingText],
  [
    raw => includesAnyPhrase(raw, ['pending approval', 'user input interaction']),
    () => t('Tarn is waiting for your answer first.'),
  ],
  [raw => includesAnyPhrase(raw, SERVICE_BUSY_PHRASES), serviceBusyText],
  [isTransientProcessShutdownError, agentStoppedText],
  // If the computer reports a network error, it has failed to reach another server.
  [
    (raw, failure) =>
      !hasQuotedMessage(failure) &&
      (includesAnyPhrase(raw, COMPUTER_UNREACHABLE_PHRASES) || isNetworkFailure(raw)),
    computerUnreachableText,
  ],
  [raw => includesAnyPhrase(raw, PAIRING_REMOVED_PHRASES), phoneUnpairedText],
  [raw => NOT_A_GIT_REPOSITORY_PATTERN.test(raw), () => t(NOT_A_GIT_REPOSITORY_TEXT)],
  [(raw, failure) => raw !== '' && (hasMessageWrittenByApp(failure) || isKnownText(raw)), tMaybe],
]

/** Phone and computer both use SQLite, so these messages can come from either. */
const DATABASE_FAILURE_PHRASES = ['database is locked', 'sqlite', 'NativeStatement', 'NativeDatabase']

/** The trimmed message of an error, or the text itself. Empty for all other values. */
export function failureMessage(errorOrMessage: unknown): string {
  const text = errorOrMessage instanceof Error ? errorOrMessage.message : errorOrMessage
  return typeof text === 'string' ? text.trim() : ''
}

export function plainFailure(errorOrMessage: unknown): string {
  const raw = failureMessage(errorOrMessage)
  const row = RULES.find(([accepts]) => accepts(raw, errorOrMessage))
  if (row) return row[1](raw)
  if (!includesAnyPhrase(raw, DATABASE_FAILURE_PHRASES))
    return extractNativeErrorCause(raw) === null ? computerErrorText() : phoneErrorText()
  if (hasQuotedMessage(errorOrMessage))
    return t('Your computer couldn’t do that right now. Try again in a moment.')
  return t("This phone couldn't save that just now. Try again, or reopen Tarn.")
}
