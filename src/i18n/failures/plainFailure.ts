// Turns any failure into one short sentence in the user's language.
import { isKnownText, t, tMaybe } from '../translate'
import { agentStopped, removed, serviceBusy, stillFinishing, unreachable, wentWrong } from './sentences'
import {
  COMPUTER_UNREACHABLE,
  isNetworkFailure,
  isTransientProcessShutdownError,
  mentions,
  PAIRING_GONE,
  SERVICE_BUSY,
  SIGN_OUT_UNFINISHED,
  TURN_STILL_RUNNING,
  UPDATE_TARN,
} from './signs'

/** What the phone itself says for people, in either language: it is shown as it stands. */
const SAID_AS_IS = new Set([
  "This isn't available on the phone yet.",
  '手机上暂时不能用这个功能。',
  'This message has attachments. Send it again from your computer.',
  '这条消息带有附件，请在电脑上重新发送。',
])
/** The first row whose test accepts the raw text words it. */
const ROWS: readonly (readonly [accepts: (raw: string) => boolean, sentence: (raw: string) => string])[] = [
  [raw => SAID_AS_IS.has(raw) || raw === t(UPDATE_TARN), raw => raw],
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
  [raw => raw !== '' && isKnownText(raw), tMaybe],
  [
    raw => mentions(raw, ['database is locked', 'sqlite', 'NativeStatement', 'NativeDatabase']),
    () => t("This phone couldn't save that just now. Try again, or reopen Tarn."),
  ],
]

/** The words of an error or a text, without the space around them; anything else says nothing. */
export function rawFailure(failure: unknown): string {
  const text = failure instanceof Error ? failure.message : failure
  return typeof text === 'string' ? text.trim() : ''
}

export function plainFailure(failure: unknown): string {
  const raw = rawFailure(failure)
  const row = ROWS.find(([accepts]) => accepts(raw))
  return row ? row[1](raw) : wentWrong()
}
