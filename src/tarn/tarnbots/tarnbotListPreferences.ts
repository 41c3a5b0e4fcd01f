// How the user has arranged the Tarnbots and rooms of one computer. Stored on the phone only.
import type { TarnbotRoom } from '../adapter/workspaceCatalog'
import { entries, id, list, number, or, record, type ShapeValidator, text } from '../shapes/shapes'
import { firstChars } from '../tools/payloadValues'

export interface TarnbotFolder {
  id: string
  name: string
}

export interface TarnbotPrefs {
  /** The Tarnbot that is shown before all others. */
  readonly leadId: string | null
  /** Tarnbots that don't cause notifications. */
  readonly mutedIds: readonly string[]
  /** When each room was last seen, in milliseconds, by room ID. */
  readonly roomSeen: Readonly<Record<string, number>>
  /** In the user's order. */
  readonly folders: readonly TarnbotFolder[]
  /** Folder ID for each conversation key, which is "tarnbot:" or "room:" followed by the ID. */
  readonly folderByConversation: Readonly<Record<string, string>>
  readonly collapsedFolderIds: readonly string[]
  /** Conversation keys, as in `folderByConversation`. */
  readonly hiddenKeys: readonly string[]
}

/** A damaged field is replaced by its default, and the others are kept. */
export const tarnbotPrefsShape: ShapeValidator<TarnbotPrefs> = record({
  leadId: or<string | null>(id, null),
  mutedIds: or(list(id), []),
  roomSeen: or(entries(number), {}),
  folders: or(list(record({ id, name: text })), []),
  folderByConversation: or(entries(id), {}),
  collapsedFolderIds: or(list(id), []),
  hiddenKeys: or(list(id), []),
})

export const DEFAULT_TARNBOT_PREFS: TarnbotPrefs = {
  leadId: null,
  mutedIds: [],
  roomSeen: {},
  folders: [],
  folderByConversation: {},
  collapsedFolderIds: [],
  hiddenKeys: [],
}

const MAX_NAME_CHARS = 60
const MAX_SLUG_CHARS = 24

const withValueIf = (values: readonly string[], value: string, isIncluded: boolean) => {
  const others = values.filter(each => each !== value)
  return isIncluded ? [...others, value] : others
}

/** Sets the Tarnbot that is shown before all others. Null if there should be none. */
export function withLeadTarnbot(prefs: TarnbotPrefs, leadId: string | null): TarnbotPrefs {
  return { ...prefs, leadId }
}

export function withTarnbotMuted(prefs: TarnbotPrefs, tarnbotId: string, muted: boolean): TarnbotPrefs {
  return { ...prefs, mutedIds: withValueIf(prefs.mutedIds, tarnbotId, muted) }
}

export function withConversationHidden(
  prefs: TarnbotPrefs,
  conversationKey: string,
  hidden: boolean,
): TarnbotPrefs {
  return { ...prefs, hiddenKeys: withValueIf(prefs.hiddenKeys, conversationKey, hidden) }
}

export function withFolderCollapsed(prefs: TarnbotPrefs, folderId: string, collapsed: boolean): TarnbotPrefs {
  return { ...prefs, collapsedFolderIds: withValueIf(prefs.collapsedFolderIds, folderId, collapsed) }
}

/** Whether the Tarnbots have written something since the user last read the room, or last wrote there. */
export function isRoomUnread(room: TarnbotRoom, seenTimes: TarnbotPrefs['roomSeen']): boolean {
  const { id, working, lastMessage, lastCarries, lastActiveAt, saidAt = 0 } = room
  const seenAt = Object.hasOwn(seenTimes, id) ? (seenTimes[id] ?? 0) : 0
  return !working && (lastMessage !== '' || lastCarries !== null) && lastActiveAt > Math.max(seenAt, saidAt)
}

/** Whether a badge must be shown for the room. Ignores unread messages if the user has hidden the room. */
export const roomNeedsAttention = (
  room: TarnbotRoom,
  { roomSeen, hiddenKeys }: Pick<TarnbotPrefs, 'roomSeen' | 'hiddenKeys'>,
): boolean => room.waiting || (isRoomUnread(room, roomSeen) && !hiddenKeys.includes(`room:${room.id}`))

/** Never replaces the time with an earlier one. */
export function withRoomSeen(prefs: TarnbotPrefs, roomId: string, seenAt: number): TarnbotPrefs {
  const lastSeenAt = Object.hasOwn(prefs.roomSeen, roomId) ? (prefs.roomSeen[roomId] ?? 0) : 0
  return lastSeenAt >= seenAt ? prefs : { ...prefs, roomSeen: { ...prefs.roomSeen, [roomId]: seenAt } }
}

/** Returns the trimmed name, or null if it is blank or another folder has it. */
function availableFolderName(
  { folders }: TarnbotPrefs,
  newName: string,
  renamedFolderId?: string,
): string | null {
  const name = firstChars(newName.trim(), MAX_NAME_CHARS)
  const isTaken = folders.some(
    each => each.id !== renamedFolderId && each.name.toLowerCase() === name.toLowerCase(),
  )
  return name && !isTaken ? name : null
}

export function withNewFolder(
  prefs: TarnbotPrefs,
  newName: string,
  now: number,
  key?: string,
): { prefs: TarnbotPrefs; folder: TarnbotFolder } | null {
  const name = availableFolderName(prefs, newName)
  if (!name) return null
  const slug = name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, MAX_SLUG_CHARS)
  const folder = { id: `f-${slug || 'group'}-${now.toString(36)}`, name }
  const next = { ...prefs, folders: [...prefs.folders, folder] }
  return { folder, prefs: key ? withConversationInFolder(next, key, folder.id) : next }
}

export function withFolderRenamed(
  prefs: TarnbotPrefs,
  folderId: string,
  newName: string,
): TarnbotPrefs | null {
  const name = availableFolderName(prefs, newName, folderId)
  if (!name) return null
  return { ...prefs, folders: prefs.folders.map(each => (each.id === folderId ? { ...each, name } : each)) }
}

/** Deletes a folder. Its conversations return to the sections that they were in before. */
export function withoutFolder(prefs: TarnbotPrefs, folderId: string): TarnbotPrefs {
  return {
    ...withFolderCollapsed(prefs, folderId, false),
    folders: prefs.folders.filter(({ id }) => id !== folderId),
    folderByConversation: Object.fromEntries(
      Object.entries(prefs.folderByConversation).filter(([, assignedId]) => assignedId !== folderId),
    ),
  }
}

export function withFolderMoved(prefs: TarnbotPrefs, folderId: string, positionChange: number): TarnbotPrefs {
  const from = prefs.folders.findIndex(({ id }) => id === folderId)
  const folder = prefs.folders[from]
  const to = from + positionChange
  if (!folder || to < 0 || to >= prefs.folders.length) return prefs
  return { ...prefs, folders: prefs.folders.toSpliced(from, 1).toSpliced(to, 0, folder) }
}

export function withConversationInFolder(
  prefs: TarnbotPrefs,
  key: string,
  folderId: string | null,
): TarnbotPrefs {
  const { [key]: _, ...others } = prefs.folderByConversation
  return { ...prefs, folderByConversation: folderId ? { ...others, [key]: folderId } : others }
}
