// What is said of Tarnbots and rooms in many places, and what is asked before something of theirs is lost.

import { plainText } from '@/features/markdown/text/plainText'
import { type TextKey, t } from '@/i18n'
import { saidFailure } from '@/i18n/failures/saidFailure'
import type { Tarnbot, TarnbotRoom } from '@/tarn/adapter/records'
import { roomStanding } from '@/tarn/adapter/standing'
import { ROOM_ERRORS, roomErrorCode } from '@/tarn/tarnbots/roomErrors'
import type { RosterSection } from '@/tarn/tarnbots/roster'
import { ask, tell, titleAfter } from '@/ui/dialogs/dialogQueue'

/** Empty for what needs no heading. */
export function rosterSectionTitle(
  { kind, title }: RosterSection,
  sections: readonly RosterSection[],
): string {
  if (kind === 'lead') return t('Lead')
  if (kind === 'section') return title
  return sections.length > 1 ? t('Ungrouped') : ''
}

const LONGEST_LINE = 300

/** What somebody said, as the second line of a list shows it. */
export const lineOf = (message: string) => plainText(message.slice(0, LONGEST_LINE))

/** The second line of a Tarnbot in lists. Empty until its chat was read. */
export function tarnbotDetail({ status, lastMessage, asOf, harness }: Tarnbot): string {
  if (status !== 'idle') return status === 'working' ? t('Working…') : t('Needs you')
  const hasChat = harness !== undefined
  return lineOf(lastMessage) || (hasChat && !asOf ? '' : t('No messages yet'))
}

/** The second line of a room in lists. */
export function roomDetail(room: TarnbotRoom): string {
  const { lastMessage, lastCarries, members } = room
  const standing = roomStanding(room)
  if (standing !== 'idle') return standing === 'waiting' ? t('Needs you') : t('Working…')
  const speaker = members.find(({ name }) => name && lastMessage.startsWith(`${name}: `))
  const head = speaker ? `${speaker.name}: ` : ''
  const said = lineOf(lastMessage.slice(head.length))
  if (said) return head + said
  if (lastCarries) return lastCarries === 'photo' ? t('[Photo]') : t('[File]')
  return t('{n} Tarnbot|{n} Tarnbots', { n: members.length })
}

/** Of an error, or of a record with a code and a message. */
export function tarnbotErrorText(failure: unknown): string {
  const known = ROOM_ERRORS.get(roomErrorCode(failure) ?? '')
  if (known) return t(known)
  if (!(failure instanceof Object)) return String(failure ?? '')
  // Whose words they are tells the error, not its text.
  if (failure instanceof Error) return saidFailure(failure, '')
  return 'message' in failure && typeof failure.message === 'string' ? saidFailure(failure.message, '') : ''
}

export function alertFailure(failure: unknown): void {
  tell(titleAfter(failure, t('Couldn’t do that')), tarnbotErrorText(failure))
}

interface Question {
  title: TextKey
  message: TextKey
  confirm: TextKey
  destructive?: boolean
}

const confirming =
  ({ title, message, confirm, destructive }: Question) =>
  async (name: string, act: () => void): Promise<void> => {
    const question = { title: t(title, { name }), message: t(message), confirm: t(confirm), destructive }
    if (await ask(question)) act()
  }

export const confirmRestart = confirming({
  title: 'Restart {name}?',
  message: 'Its session on your computer starts afresh. The chat, its memory and its library stay.',
  confirm: 'Restart',
})

export const confirmDeleteTarnbot = confirming({
  title: 'Delete {name}?',
  message:
    'This removes the Tarnbot, its conversation, memory and scheduled tasks from your computer. Linked projects stay unchanged.',
  confirm: 'Delete',
  destructive: true,
})

export const confirmDeleteRoom = confirming({
  title: 'Delete {name}?',
  message: 'The group chat and its messages are removed. The Tarnbots in it stay.',
  confirm: 'Delete',
  destructive: true,
})
