// Handles mentions in messages to a room, which are names of members with "@" before them.

import type { RoomMember } from '../adapter/workspaceCatalog'
import { patternWithAnyQuotes } from '../escapeRegExp'

// What may precede a mention. Chinese has no spaces between words, so a mention may follow a Chinese character
// directly.
const BEFORE_MENTION = String.raw`(?:^|[\s([{"'«“\p{Script=Han}，。！？、：；（])`
// What may follow a mention. Includes the typographic apostrophes and dashes that phones insert, as in "Ann’s".
export const END_OF_MENTION_PATTERN = String.raw`(?=$|[\s.,!?;:)\]}"'’…–—»”，。！？、：；）\p{Script=Han}])`

/** Returns false for a mention of another member whose name is longer: "@Ann Lee" doesn't mention Ann. */
export function hasWholeMention(
  text: string,
  mentionedName: string,
  memberNames: readonly string[],
): boolean {
  const mention = new RegExp(
    `${BEFORE_MENTION}@${patternWithAnyQuotes(mentionedName)}${END_OF_MENTION_PATTERN}`,
    'iu',
  )
  if (!mention.test(text)) return false
  const start = mentionedName.toLowerCase()
  const longerNames = memberNames.filter(
    other => other.length > mentionedName.length && other.toLowerCase().startsWith(start),
  )
  if (longerNames.length === 0) return true
  const longerMentions = new RegExp(
    `@(?:${longerNames.map(patternWithAnyQuotes).join('|')})${END_OF_MENTION_PATTERN}`,
    'giu',
  )
  return mention.test(text.replace(longerMentions, ''))
}

/** Returns mentions of the picked members that the text doesn't mention. */
export function missingMentions(
  text: string,
  members: readonly RoomMember[],
  pickedIds: readonly string[],
): string {
  const names = trimmedNames(members)
  const pickedNames = trimmedNames(members.filter(({ id }) => pickedIds.includes(id)))
  const missingNames = [...new Set(pickedNames)].filter(name => !hasWholeMention(text, name, names))
  return missingNames.map(formatMention).join(' ')
}

const trimmedNames = (members: readonly RoomMember[]) =>
  members.map(({ name }) => name.trim()).filter(Boolean)

/** Returns the text to send. Mentions of the picked members are added if the text lacks them. */
export function addressedText(
  text: string,
  members: readonly RoomMember[],
  pickedIds: readonly string[],
): string {
  const exactText = withExactQuotes(text.trim(), trimmedNames(members))
  return [missingMentions(text, members, pickedIds), exactText].filter(Boolean).join(' ')
}

/**
 * Writes each mentioned name with the member's own quotation marks. Phones insert curly ones, and the computer would
 * read "@Ann’s clerk" as a mention of Ann.
 */
function withExactQuotes(text: string, memberNames: readonly string[]): string {
  let result = text
  for (const name of memberNames.filter(each => /['‘’"“”]/.test(each))) {
    const mention = new RegExp(`@${patternWithAnyQuotes(name)}${END_OF_MENTION_PATTERN}`, 'giu')
    result = result.replace(mention, () => `@${name}`)
  }
  return result
}

/**
 * Returns the mention of a member, such as "@Ann Lee". The computer only recognizes full names. Names that are long or
 * have more than two words are put in quotes, because they could be read as a sentence.
 */
export const formatMention = (memberName: string): string =>
  /^\S{1,30}(?: \S{1,20})?$/.test(memberName) ? `@${memberName}` : `“@${memberName}”`

/** Returns the IDs of the members that a text clearly mentions. If members share a name, the user has to pick one. */
export function mentionedMemberIds(text: string, members: readonly RoomMember[]): string[] {
  const names = members.map(({ name }) => name.trim())
  const isUniqueName = (name: string) =>
    names.filter(each => each.toLowerCase() === name.toLowerCase()).length === 1
  return members.flatMap(({ id }, index) => {
    const name = names[index]
    return name && isUniqueName(name) && hasWholeMention(text, name, names) ? [id] : []
  })
}

/** Returns the members that a text mentions by a name that several members have. The user has to say who is meant. */
export function membersWithAmbiguousMention(text: string, members: readonly RoomMember[]): RoomMember[] {
  if (!text.includes('@')) return []
  const names = members.map(({ name }) => name.trim())
  const sharesName = ({ name }: RoomMember) =>
    names.filter(each => each.toLowerCase() === name.trim().toLowerCase()).length > 1
  return members.filter(
    member => member.name.trim() && sharesName(member) && hasWholeMention(text, member.name.trim(), names),
  )
}
