// Decides what happens to a message when the user presses "Send".
import { t } from '@/i18n'
import { MAX_ATTACHMENTS } from './attachments'

export interface MessageSendConditions {
  /** True if there is text or an attachment. */
  content: boolean
  /** True if an error message covers the text field. */
  errorShown: boolean
  /** True if the message has more than `MAX_ATTACHMENTS` files. */
  tooManyFiles: boolean
  online: boolean
  /** True if the message can wait on the phone until the computer is online. */
  sendsOffline: boolean
  /** True if the user has already pressed "Send", and the files are still being uploaded. */
  waitingForUploads: boolean
  uploads: 'none' | 'uploading' | 'failed' | 'done'
  /** True if new messages of this chat wait until the running turn has ended. */
  queues: boolean
  /** True if this text field can queue messages at all. */
  canQueue: boolean
}

type HoldReasonCode = 'error' | 'too-many-files' | 'offline' | 'uploading' | 'upload-failed'

export type SendDecision =
  | { readonly do: 'none' | 'upload-then-send' | 'queue' | 'send' }
  | { readonly do: 'hold'; readonly reason: HoldReasonCode }

const hold = (reason: HoldReasonCode): SendDecision => ({ do: 'hold', reason })

/** The first matching rule decides. */
const RULES: readonly (readonly [when: (facts: MessageSendConditions) => boolean, decision: SendDecision])[] =
  [
    [({ content }) => !content, { do: 'none' }],
    [({ errorShown }) => errorShown, hold('error')],
    [({ tooManyFiles }) => tooManyFiles, hold('too-many-files')],
    [({ online, sendsOffline }) => !online && !sendsOffline, hold('offline')],
    [({ waitingForUploads }) => waitingForUploads, hold('uploading')],
    // If messages can wait on the phone (`sendsOffline`), their files wait with them. The user then doesn't have to
    // wait for the upload.
    [({ online, uploads }) => online && uploads === 'failed', hold('upload-failed')],
    [
      ({ online, uploads, sendsOffline }) => online && uploads === 'uploading' && !sendsOffline,
      { do: 'upload-then-send' },
    ],
    [({ queues, canQueue }) => queues && canQueue, { do: 'queue' }],
  ]

export function decideSend(conditions: MessageSendConditions): SendDecision {
  return RULES.find(([when]) => when(conditions))?.[1] ?? { do: 'send' }
}

const HOLD_REASON_TEXTS: Record<HoldReasonCode, () => string> = {
  error: () => t('Close the error above first, then send.'),
  'too-many-files': () => t('A message can carry up to {n} files.', { n: MAX_ATTACHMENTS }),
  offline: () => t('Available once your computer reconnects'),
  uploading: () => t('It is sent as soon as its attachments finish uploading.'),
  'upload-failed': () => t("An attachment didn't upload. Tap it to try again, or remove it."),
}

export const holdReason = (code: HoldReasonCode): string => HOLD_REASON_TEXTS[code]()
