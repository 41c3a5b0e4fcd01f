// Turns any failure into one short sentence in the user's language.
import { isKnownText, t, tMaybe } from '../translate'
import { isOwnFailure, OwnFailure } from './ownFailure'
import {
  agentStopped,
  phoneFailed,
  removed,
  serviceBusy,
  stillFinishing,
  unreachable,
  wentWrong,
} from './sentences'
import {
  COMPUTER_UNREACHABLE,
  isNetworkFailure,
  isTransientProcessShutdownError,
  mentions,
  NO_GIT,
  PAIRING_GONE,
  phoneCause,
  SAYS_NO_GIT,
  SERVICE_BUSY,
  SIGN_OUT_UNFINISHED,
  TURN_STILL_RUNNING,
} from './signs'

/** The first row whose test accepts the raw text words it. */
const ROWS: readonly (readonly [
  accepts: (raw: string, isOwn: boolean) => boolean,
  sentence: (raw: string) => string,
])[] = [
  // It says "disconnected", yet it is about something else than an unreachable computer.
  [raw => raw === SIGN_OUT_UNFINISHED || raw === t(SIGN_OUT_UNFINISHED), () => t(SIGN_OUT_UNFINISHED)],
  [raw => mentions(raw, TURN_STILL_RUNNING), stillFinishing],
  [
    raw => mentions(raw, ['pending approval', 'user input interaction']),
    () => t('Tarn is waiting for your answer first.'),
  ],
  [raw => mentions(raw, SERVICE_BUSY), serviceBusy],
  [isTransientProcessShutdownError, agentStopped],
  [raw => mentions(raw, COMPUTER_UNREACHABLE) || isNetworkFailure(raw), unreachable],
  [raw => mentions(raw, PAIRING_GONE), removed],
  [raw => SAYS_NO_GIT.test(raw), () => t(NO_GIT)],
  [(raw, isOwn) => raw !== '' && (isOwn || isKnownText(raw)), tMaybe],
]

/** Phone and computer keep their records alike, and say the same when they can't. */
const STORE_FAILED = ['database is locked', 'sqlite', 'NativeStatement', 'NativeDatabase']

/** The words of an error or a text, without the space around them; anything else says nothing. */
export function rawFailure(failure: unknown): string {
  const text = failure instanceof Error ? failure.message : failure
  return typeof text === 'string' ? text.trim() : ''
}

export function plainFailure(failure: unknown): string {
  const raw = rawFailure(failure)
  const row = ROWS.find(([accepts]) => accepts(raw, isOwnFailure(failure)))
  if (row) return row[1](raw)
  if (!mentions(raw, STORE_FAILED)) return phoneCause(raw) === null ? wentWrong() : phoneFailed()
  if (failure instanceof OwnFailure)
    return t('Your computer couldn’t do that right now. Try again in a moment.')
  return t("This phone couldn't save that just now. Try again, or reopen Tarn.")
}
