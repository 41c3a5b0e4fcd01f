// What is said of Tarnbots and rooms in many places, and what is asked before something of theirs is lost.

import { plainText } from '@/features/markdown/text/plainText'
import { type TextKey, t } from '@/i18n'
import { detailedFailure } from '@/i18n/failures/detailedFailure'
import { roomActivity } from '@/tarn/adapter/activityStatus'
import type { Tarnbot, TarnbotRoom } from '@/tarn/adapter/records'
import { ROOM_ERRORS, roomErrorCode } from '@/tarn/tarnbots/roomErrors'
import type { RosterSection } from '@/tarn/tarnbots/tarnbotRoster'
import { ask, failureDialogTitle, tell } from '@/ui/dialogs/dialogQueue'

/** Empty for what needs no heading. */
export function rosterSectionTitle(
  { kind, title }: RosterSection,
  sections: readonly RosterSection[],
): string {
  if (kind === 'lead') return t('Lead')
  if (kind === 'section') return title
  return sections.length > 1 ? t('Ungrouped') : ''
}

const MAX_LINE_CHARS = 300

/** What somebody said, as the second line of a list shows it. */
export const messageToPreviewLine = (message: string) => plainText(message.slice(0, MAX_LINE_CHARS))

/** The second line of a Tarnbot in lists. Empty until its chat was read. */
export function tarnbotRowSubtitle({ status, lastMessage, asOf, harness }: Tarnbot): string {
  if (status !== 'idle') return status === 'working' ? t('Working…') : t('Needs you')
  const hasChat = harness !== undefined
  return messageToPreviewLine(lastMessage) || (hasChat && !asOf ? '' : t('No messages yet'))
}

/** The second line of a room in lists. */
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

/** Of an error, or of a record with a code and a message. */
export function tarnbotErrorText(failure: unknown): string {
  const known = ROOM_ERRORS.get(roomErrorCode(failure) ?? '')
  if (known) return t(known)
  if (!(failure instanceof Object)) return String(failure ?? '')
  // Whose words they are tells the error, not its text.
  if (failure instanceof Error) return detailedFailure(failure, '')
  return 'message' in failure && typeof failure.message === 'string'
    ? detailedFailure(failure.message, '')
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
