// Words the failure of a turn: what happened, what the user can do, and what the desktop said.
import { isKnownText, t, tMaybe } from '../translate'
import {
  agentStopped,
  removed,
  serviceBusy,
  serviceDropped,
  stillFinishing,
  unreachable,
  wentWrong,
} from './sentences'
import {
  COMPUTER_UNREACHABLE,
  isTransientProcessShutdownError,
  mentions,
  PAIRING_GONE,
  SERVICE_BUSY,
  TURN_STILL_RUNNING,
} from './signs'

export interface SessionErrorContent {
  title: string
  message: string
  /** Present only when the user has to do something before the conversation can go on. */
  recovery?: string
  /** What the desktop said, when it says more than the message. */
  technical?: string
}

const ROWS: readonly (readonly [accepts: (raw: string) => boolean, sentence: (raw: string) => string])[] = [
  [
    raw => /could not confirm what the provider did|stopped waiting\.\s*It was not sent again/i.test(raw),
    () =>
      t(
        'Tarn timed out waiting for the AI service to respond, and your message was not sent again. Try sending it again.',
      ),
  ],
  [
    raw => /Timed out waiting for|request failed.*timed out|ETIMEDOUT|\btimed out\b/i.test(raw),
    () => t('The AI service took too long to respond. Try again in a moment.'),
  ],
  [
    raw => mentions(raw, ['previous agent process had not stopped']),
    () =>
      t("The previous agent process hadn't stopped yet, so this message wasn't sent. You can send it again."),
  ],
  [raw => mentions(raw, TURN_STILL_RUNNING), stillFinishing],
  [raw => /usage limit/i.test(raw), () => t('Usage limit reached')],
  [
    raw => /rate limit|too many requests|\b429\b/i.test(raw),
    () => t('The service is limiting requests. Try again soon.'),
  ],
  [raw => mentions(raw, [...SERVICE_BUSY, '模型服务暂时过载']), serviceBusy],
  [
    raw =>
      /stream disconnected before completion|upstream error:\s*terminated|ECONNRESET|socket hang up/i.test(
        raw,
      ),
    serviceDropped,
  ],
  [isTransientProcessShutdownError, agentStopped],
  [raw => mentions(raw, COMPUTER_UNREACHABLE), unreachable],
  [raw => mentions(raw, PAIRING_GONE), removed],
  [raw => raw !== '' && isKnownText(raw), tMaybe],
]

export function sessionErrorContent(rawText: string): SessionErrorContent {
  const technical = rawText.trim()
  if (/\bremoved provider account\b/i.test(technical)) {
    return {
      title: t('Account unavailable'),
      message: t('The account used for this conversation has been removed.'),
      recovery: t(
        'Tap the model in the composer, open Account, and choose another account to start a new conversation.',
      ),
    }
  }
  const row = ROWS.find(([accepts]) => accepts(technical))
  const message = row ? row[1](technical) : wentWrong()
  return {
    title: t('Couldn’t continue'),
    message,
    ...(technical && technical !== message && { technical }),
  }
}
