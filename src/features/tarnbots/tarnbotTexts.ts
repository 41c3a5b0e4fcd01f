// Texts about Tarnbots and rooms that several screens use, and the questions to confirm before restarting or deleting
// them.

import { plainText } from '@/features/markdown/text/plainText'
import { type TextKey, t } from '@/i18n'
import { detailedFailure } from '@/i18n/failures/detailedFailureText'
import { roomActivity } from '@/tarn/adapter/activityStatus'
import type { Tarnbot, TarnbotRoom } from '@/tarn/adapter/workspaceCatalog'
import { ComputerReportedError } from '@/tarn/link/requestErrors'
import { ROOM_ERRORS, roomErrorCode } from '@/tarn/tarnbots/roomErrors'
import type { RosterSection } from '@/tarn/tarnbots/tarnbotListSections'
import { hasReplied, type TarnbotAlertRow } from '@/tarn/tarnbots/tarnbotStatusDotsAndAlerts'
import { firstChars } from '@/tarn/tools/payloadValues'
import { ask, failureDialogTitle, tell } from '@/ui/dialogs/dialogQueue'

/** Returns an empty text if the section needs no heading. */
export function rosterSectionTitle(
  { kind, title }: RosterSection,
  sections: readonly RosterSection[],
): string {
  if (kind === 'lead') return t('Lead')
  if (kind === 'section') return title
  return sections.length > 1 ? t('Ungrouped') : ''
}

const MAX_PREVIEW_CHARS = 300

/** Start of a message as plain text, for the second line of a list row. */
export const messageToPreviewLine = (message: string) => plainText(message.slice(0, MAX_PREVIEW_CHARS))

/** Second line of a Tarnbot's row in lists. Empty until its last message is known. */
export function tarnbotRowSubtitle({ status, lastMessage, asOf, harness }: Tarnbot): string {
  if (status !== 'idle') return status === 'working' ? t('Working…') : t('Needs you')
  const hasChat = harness !== undefined
  return messageToPreviewLine(lastMessage) || (hasChat && !asOf ? '' : t('No messages yet'))
}

const MAX_NOTIFICATION_CHARS = 240

export function tarnbotNotificationText({ tarnbot, kind }: TarnbotAlertRow): string {
  if (kind === 'needs-you') return t('Needs you')
  if (!hasReplied(tarnbot)) return t('No reply')
  // If the reply has no text, the last message is the user's own.
  const reply = tarnbot.isLastMessageOwn ? '' : tarnbot.lastMessage
  return plainText(firstChars(reply, MAX_NOTIFICATION_CHARS)).trim() || t('Finished')
}

/** Second line of a room's row in lists. */
export function roomDetail(room: TarnbotRoom): string {
  const { lastMessage, lastCarries, members } = room
  const activity = roomActivity(room)
  if (activity !== 'idle') return activity === 'waiting' ? t('Needs you') : t('Working…')
  const speaker = members.find(({ name }) => name && lastMessage.startsWith(`${name}: `))
  const speakerPrefix = speaker ? `${speaker.name}: ` : ''
  const messageLine = messageToPreviewLine(lastMessage.slice(speakerPrefix.length))
  if (messageLine) return speakerPrefix + messageLine
  if (lastCarries) return lastCarries === 'photo' ? t('[Photo]') : t('[File]')
  return t('{n} Tarnbot|{n} Tarnbots', { n: members.length })
}

/**
 * Returns the text to show for an error. `failure` is an error, or an object with the code and the message that the
 * computer has reported.
 */
export function tarnbotErrorText(failure: unknown): string {
  const errorKey = ROOM_ERRORS.get(roomErrorCode(failure) ?? '')
  if (errorKey) return t(errorKey)
  if (!(failure instanceof Object)) return String(failure ?? '')
  // Pass the error itself instead of its text, because its class shows whether the phone or the computer has failed.
  if (failure instanceof Error) return detailedFailure(failure, '')
  return 'message' in failure && typeof failure.message === 'string'
    ? detailedFailure(new ComputerReportedError(failure.message), '')
    : ''
}

export function alertFailure(failure: unknown): void {
  tell(failureDialogTitle(failure, t('Couldn’t do that')), tarnbotErrorText(failure))
}

interface ConfirmationTexts {
  title: TextKey
  message: TextKey
  confirm: TextKey
  destructive?: boolean
}

/** Creates a function that asks the user to confirm an action, and calls `onConfirm` if the user agrees. */
const createConfirmation =
  ({ title, message, confirm, destructive }: ConfirmationTexts) =>
  async (name: string, onConfirm: () => void): Promise<void> => {
    const question = { title: t(title, { name }), message: t(message), confirm: t(confirm), destructive }
    if (await ask(question)) onConfirm()
  }

export const confirmRestart = createConfirmation({
  title: 'Restart {name}?',
  message: 'Its session on your computer starts afresh. The chat, its memory and its library stay.',
  confirm: 'Restart',
})

export const confirmDeleteTarnbot = createConfirmation({
  title: 'Delete {name}?',
  message:
    'This removes the Tarnbot, its conversation, memory and scheduled tasks from your computer. Linked projects stay unchanged.',
  confirm: 'Delete',
  destructive: true,
})

export const confirmDeleteRoom = createConfirmation({
  title: 'Delete {name}?',
  message: 'The group chat and its messages are removed. The Tarnbots in it stay.',
  confirm: 'Delete',
  destructive: true,
})
