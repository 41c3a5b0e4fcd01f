// Whom a message into a room speaks to: its members' names with "@" before them.

import type { RoomMember } from '../adapter/records'
import { escapeRegExp } from '../escapeRegExp'

// Chinese has no blanks between words: a name may stand right between two of its characters.
const BEFORE_MENTION = String.raw`(?:^|[\s([{"'«“\p{Script=Han}，。！？、：；（])`
// Phones write "Ann's" and "Ann--" with signs of their own.
export const END_OF_MENTION_PATTERN = String.raw`(?=$|[\s.,!?;:)\]}"'’…–—»”，。！？、：；）\p{Script=Han}])`

/** Also where one member's name is the beginning of another's: "@Ann Lee" doesn't mention Ann. */
export function hasWholeMention(
  text: string,
  mentionedName: string,
  memberNames: readonly string[],
): boolean {
  const mention = new RegExp(
    `${BEFORE_MENTION}@${escapeRegExp(mentionedName)}${END_OF_MENTION_PATTERN}`,
    'iu',
  )
  if (!mention.test(text)) return false
  const start = mentionedName.toLowerCase()
  const longer = memberNames.filter(
    other => other.length > mentionedName.length && other.toLowerCase().startsWith(start),
  )
  if (longer.length === 0) return true
  const longerMentions = new RegExp(
    `@(?:${longer.map(escapeRegExp).join('|')})${END_OF_MENTION_PATTERN}`,
    'giu',
  )
  return mention.test(text.replace(longerMentions, ''))
}

/** The text as it is sent: it names everyone who was picked to answer. */
export function addressedText(
  text: string,
  members: readonly RoomMember[],
  pickedIds: readonly string[],
): string {
  const names = members.map(({ name }) => name.trim()).filter(Boolean)
  const picked = members.filter(({ id }) => pickedIds.includes(id)).map(({ name }) => name.trim())
  const missingNames = [...new Set(picked)].filter(name => name && !hasWholeMention(text, name, names))
  return [...missingNames.map(formatMention), text.trim()].filter(Boolean).join(' ')
}

/** The computer knows them by the whole name. One that could be taken for a sentence stands in quotes. */
export const formatMention = (memberName: string): string =>
  /^\S{1,30}(?: \S{1,20})?$/.test(memberName) ? `@${memberName}` : `“@${memberName}”`

/** Whom a text names without doubt. Where two share a name, the user has to pick. */
export function mentionedMemberIds(text: string, members: readonly RoomMember[]): string[] {
  const names = members.map(({ name }) => name.trim())
  const isUniqueName = (name: string) =>
    names.filter(each => each.toLowerCase() === name.toLowerCase()).length === 1
  return members.flatMap(({ id }, index) => {
    const name = names[index]
    return name && isUniqueName(name) && hasWholeMention(text, name, names) ? [id] : []
  })
}

/** Those that a text names with a name that isn't theirs alone: only the user knows who is meant. */
export function membersWithAmbiguousMention(text: string, members: readonly RoomMember[]): RoomMember[] {
  if (!text.includes('@')) return []
  const names = members.map(({ name }) => name.trim())
  const sharesName = ({ name }: RoomMember) =>
    names.filter(each => each.toLowerCase() === name.trim().toLowerCase()).length > 1
  return members.filter(
    member => member.name.trim() && sharesName(member) && hasWholeMention(text, member.name.trim(), names),
  )
}
