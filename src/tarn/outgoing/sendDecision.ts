// What a press of send does with the message.
import { t } from '@/i18n'

export interface SendConditions {
  /** There is text or an attachment. */
  content: boolean
  /** An error notice lies over the field. */
  errorShown: boolean
  online: boolean
  /** The message may wait on the phone for the computer. */
  sendsOffline: boolean
  /** An earlier press still waits for its files. */
  waitingForUploads: boolean
  uploads: 'none' | 'uploading' | 'failed' | 'done'
  /** New messages of this chat wait behind its running turn. */
  queues: boolean
  canQueue: boolean
}

type HoldReason = 'error' | 'offline' | 'uploading' | 'upload-failed'

export type SendDecision =
  | { readonly do: 'none' | 'upload-then-send' | 'queue' | 'send' }
  | { readonly do: 'hold'; readonly reason: HoldReason }

const hold = (reason: HoldReason): SendDecision => ({ do: 'hold', reason })

/** The first row whose condition holds decides. */
const RULES: readonly (readonly [when: (facts: SendConditions) => boolean, decision: SendDecision])[] = [
  [({ content }) => !content, { do: 'none' }],
  [({ errorShown }) => errorShown, hold('error')],
  [({ online, sendsOffline }) => !online && !sendsOffline, hold('offline')],
  [({ waitingForUploads }) => waitingForUploads, hold('uploading')],
  // Where messages may wait on the phone, their files travel with them: nobody waits at the field for a slow link.
  [({ online, uploads }) => online && uploads === 'failed', hold('upload-failed')],
  [
    ({ online, uploads, sendsOffline }) => online && uploads === 'uploading' && !sendsOffline,
    { do: 'upload-then-send' },
  ],
  [({ queues, canQueue }) => queues && canQueue, { do: 'queue' }],
]

export function decideSend(conditions: SendConditions): SendDecision {
  return RULES.find(([when]) => when(conditions))?.[1] ?? { do: 'send' }
}

const HOLD_TEXTS: Record<HoldReason, () => string> = {
  error: () => t('Close the error above first, then send.'),
  offline: () => t('Available once your computer reconnects'),
  uploading: () => t('It is sent as soon as its attachments finish uploading.'),
  'upload-failed': () => t("An attachment didn't upload. Tap it to try again, or remove it."),
}

export const holdReason = (reason: HoldReason): string => HOLD_TEXTS[reason]()
