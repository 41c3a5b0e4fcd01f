// The texts for a failed turn: what has happened, what the user can do, and the original message.
import { isKnownText, t, tMaybe } from '../translate'
import {
  agentStoppedText,
  computerErrorText,
  phoneUnpairedText,
  replyStillFinishingText,
  serviceBusyText,
  serviceDisconnectedText,
} from './commonFailureTexts'
import {
  includesAnyPhrase,
  isAgentSignInError,
  isTransientProcessShutdownError,
  PAIRING_REMOVED_PHRASES,
  SERVICE_BUSY_PHRASES,
  TURN_RUNNING_PHRASES,
} from './knownFailureMessages'

export interface SessionErrorContent {
  title: string
  /**
   * Falls back to the general computer error when no rule matches, which includes an empty
   * original message.
   */
  message: string
  /** Only set if the user has to do something before the conversation can continue. */
  recovery?: string
  /** The original message from the computer, if it differs from `message`. */
  technical?: string
}

/**
 * The first match wins, so order matters where a message fits several rules. "429: overloaded"
 * gets the sentence about limited requests, because that rule stands before the one for a busy
 * service. Likewise, the first rule must precede the general timeouts, or a message that fits both
 * would lose the hint that nothing was sent again. Texts the app already knows come last and are
 * only translated.
 */
const RULES: readonly (readonly [accepts: (raw: string) => boolean, sentence: (raw: string) => string])[] = [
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
    raw => includesAnyPhrase(raw, ['previous agent process had not stopped']),
    () =>
      t("The previous agent process hadn't stopped yet, so this message wasn't sent. You can send it again."),
  ],
  [raw => includesAnyPhrase(raw, TURN_RUNNING_PHRASES), replyStillFinishingText],
  [raw => /usage limit/i.test(raw), () => t('Usage limit reached')],
  [
    raw => /rate limit|too many requests|\b429\b/i.test(raw),
    () => t('The service is limiting requests. Try again soon.'),
  ],
  [raw => includesAnyPhrase(raw, [...SERVICE_BUSY_PHRASES, '模型服务暂时过载']), serviceBusyText],
  [
    raw =>
      /stream disconnected before completion|upstream error:\s*terminated|ECONNRESET|socket hang up/i.test(
        raw,
      ),
    serviceDisconnectedText,
  ],
  [raw => includesAnyPhrase(raw, PAIRING_REMOVED_PHRASES), phoneUnpairedText],
  [isAgentSignInError, () => t("The agent isn't signed in. Sign in to it on your computer, then try again.")],
  [isTransientProcessShutdownError, agentStoppedText],
  [raw => raw !== '' && isKnownText(raw), tMaybe],
]

export function sessionErrorContent(rawErrorText: string): SessionErrorContent {
  const technical = rawErrorText.trim()
  // Checked before the rules, because this case needs its own title and a recovery step, which a
  // rule can't provide: it returns just one sentence.
  if (/\bremoved provider account\b/i.test(technical)) {
    return {
      title: t('Account unavailable'),
      message: t('The account used for this conversation has been removed.'),
      recovery: t(
        'Tap the model in the composer, open Account, and choose another account to start a new conversation.',
      ),
    }
  }
  const row = RULES.find(([accepts]) => accepts(technical))
  const message = row ? row[1](technical) : computerErrorText()
  // Spreading an empty string or `false` adds no property, so `technical` is missing for an empty
  // message and for one that equals the sentence shown. A message that a rule has reworded stays
  // available here.
  return {
    title: t('Couldn’t continue'),
    message,
    ...(technical && technical !== message && { technical }),
  }
}
