// The computer's error codes for rooms, with the messages that users see.
import type { TextKey } from '@/i18n'

/**
 * Keys are the codes without the "tarnbot." prefix, as `roomErrorCode` returns them. A lookup can
 * still miss, because that function also returns codes that aren't listed here.
 */
export const ROOM_ERRORS: ReadonlyMap<string, TextKey> = new Map<string, TextKey>([
  ['room_not_found', 'This group chat no longer exists.'],
  ['duplicate_member', 'Each Tarnbot can be in a group chat once.'],
  ['name_required', 'Give the group chat a name.'],
  ['not_member', 'That Tarnbot is not in this group chat.'],
  ['no_active_turn', 'Nothing is running in this group chat.'],
  ['message_limit', 'This group chat is full. Start a new one.'],
  ['turn_limit', 'The Tarnbots have answered each other too many times. Send a new message.'],
  ['members_changed', 'The members changed on your computer. Open the chat again.'],
  ['stop_first', 'Stop the reply in progress first.'],
  [
    'assistant_unavailable',
    'A Tarnbot in this chat is paused, archived or deleted. Resume it or pick another.',
  ],
  ['ambiguous_name', 'Two Tarnbots share that name. Pick who should answer.'],
  ['member_turn_failed', 'A Tarnbot could not answer. Check its model on your computer.'],
  ['attachment_unavailable', 'A photo or file could not be sent. Attach it again.'],
  ['message_conflict', 'This message was already sent. Write it again.'],
])

/** Returns the code even if `ROOM_ERRORS` doesn't contain it. Returns null if the failure isn't about rooms. */
export function roomErrorCode(requestError: unknown): string | null {
  const code = requestError instanceof Object && 'code' in requestError ? requestError.code : undefined
  // A string code takes precedence, and the message is then ignored. The message is read only if
  // there is no such code.
  const text = typeof code === 'string' ? code : requestError instanceof Error ? requestError.message : ''
  // The prefix may stand anywhere in the text: "Failed: tarnbot.turn_limit" gives "turn_limit".
  // Without a match, `named` is undefined.
  const [, named] = /tarnbot\.([a-z_]+)/.exec(text) ?? []
  // A code without the prefix counts only if it is listed: "not_member" is returned, but "timeout"
  // gives null.
  return named ?? (typeof code === 'string' && ROOM_ERRORS.has(code) ? code : null)
}
