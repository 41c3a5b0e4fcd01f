// Whom a message into a room speaks to: its members' names with "@" before them.

import type { RoomMember } from '../adapter/records'
import { escapeRegExp } from '../escapeRegExp'

// Chinese has no blanks between words: a name may stand right between two of its characters.
const BEFORE = String.raw`(?:^|[\s([{"'«“\p{Script=Han}，。！？、：；（])`
// Phones write "Ann's" and "Ann--" with signs of their own.
export const AFTER_MENTION = String.raw`(?=$|[\s.,!?;:)\]}"'’…–—»”，。！？、：；）\p{Script=Han}])`

/** Also where one member's name is the beginning of another's: "@Ann Lee" doesn't mention Ann. */
export function hasWholeMention(text: string, name: string, names: readonly string[]): boolean {
  const mention = new RegExp(`${BEFORE}@${escapeRegExp(name)}${AFTER_MENTION}`, 'iu')
  if (!mention.test(text)) return false
  const start = name.toLowerCase()
  const longer = names.filter(other => other.length > name.length && other.toLowerCase().startsWith(start))
  if (longer.length === 0) return true
  const theirs = new RegExp(`@(?:${longer.map(escapeRegExp).join('|')})${AFTER_MENTION}`, 'giu')
  return mention.test(text.replace(theirs, ''))
}

/** The text as it is sent: it names everyone who was picked to answer. */
export function addressedText(
  text: string,
  members: readonly RoomMember[],
  pickedIds: readonly string[],
): string {
  const names = members.map(({ name }) => name.trim()).filter(Boolean)
  const picked = members.filter(({ id }) => pickedIds.includes(id)).map(({ name }) => name.trim())
  const unnamed = [...new Set(picked)].filter(name => name && !hasWholeMention(text, name, names))
  return [...unnamed.map(memberMention), text.trim()].filter(Boolean).join(' ')
}

/** The computer knows them by the whole name. One that could be taken for a sentence stands in quotes. */
export const memberMention = (name: string): string =>
  /^\S{1,30}(?: \S{1,20})?$/.test(name) ? `@${name}` : `“@${name}”`

/** Whom a text names without doubt. Where two share a name, the user has to pick. */
export function mentionedMembers(text: string, members: readonly RoomMember[]): string[] {
  const names = members.map(({ name }) => name.trim())
  const isOnly = (name: string) =>
    names.filter(each => each.toLowerCase() === name.toLowerCase()).length === 1
  return members.flatMap(({ id }, place) => {
    const name = names[place]
    return name && isOnly(name) && hasWholeMention(text, name, names) ? [id] : []
  })
}

/** Those that a text names with a name that isn't theirs alone: only the user knows who is meant. */
export function doubtfulMembers(text: string, members: readonly RoomMember[]): RoomMember[] {
  if (!text.includes('@')) return []
  const names = members.map(({ name }) => name.trim())
  const sharesName = ({ name }: RoomMember) =>
    names.filter(each => each.toLowerCase() === name.trim().toLowerCase()).length > 1
  return members.filter(
    member => member.name.trim() && sharesName(member) && hasWholeMention(text, member.name.trim(), names),
  )
}
