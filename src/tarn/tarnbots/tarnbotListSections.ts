// Arranges Tarnbots and rooms in sections: first the lead, which is the Tarnbot that the user wants to see first, then
// the user's folders, the rooms' sections on the computer, and the rest.
import { normalizeForSearch } from '@/i18n/normalizeForSearch'
import type { Tarnbot, TarnbotRoom } from '../adapter/workspaceCatalog'

export type RosterEntry = {
  /** Identifies the conversation in the user's preferences, such as folders and hidden conversations. */
  key: string
  /** When something last happened in the conversation. */
  at: number
} & ({ kind: 'tarnbot'; tarnbot: Tarnbot } | { kind: 'room'; room: TarnbotRoom })

export interface RosterSection {
  /** "lead", "rest", "folder:" followed by the folder's ID, or "section:" followed by the title. */
  id: string
  /** "section" stands for the user's folders as well as for the computer's sections. */
  kind: 'lead' | 'section' | 'rest'
  /** Only for the sections of folders. */
  folderId?: string
  /** Empty for the lead and the rest. */
  title: string
  /** Newest first. */
  entries: RosterEntry[]
}

interface TarnbotListOptions {
  tarnbots: readonly Tarnbot[]
  rooms: readonly TarnbotRoom[]
  leadId: string | null
  /** In the user's order. */
  folders: readonly { id: string; name: string }[]
  /** Folder ID for each conversation key. */
  folderByConversation: Readonly<Record<string, string>>
  hiddenKeys: readonly string[]
  showHidden: boolean
  /** Empty if the user isn't searching. */
  query: string
}

export function rosterSections(listOptions: TarnbotListOptions): RosterSection[] {
  const { leadId, folders, folderByConversation } = listOptions
  const query = normalizeForSearch(listOptions.query.trim())
  const lead: RosterEntry[] = []
  const rest: RosterEntry[] = []
  const entriesByFolderId = new Map(folders.map(({ id }) => [id, [] as RosterEntry[]]))
  const entriesBySectionTitle = new Map<string, RosterEntry[]>()
  for (const entry of shownEntries(listOptions, query)) {
    const folderEntries = entriesByFolderId.get(folderIdOf(folderByConversation, entry.key))
    const sectionTitle = entry.kind === 'room' ? entry.room.section : ''
    if (entry.kind === 'tarnbot' && entry.tarnbot.id === leadId) lead.push(entry)
    else if (folderEntries) folderEntries.push(entry)
    else if (sectionTitle)
      entriesBySectionTitle.set(sectionTitle, [...(entriesBySectionTitle.get(sectionTitle) ?? []), entry])
    else rest.push(entry)
  }
  return [
    ...(lead.length > 0 ? [{ id: 'lead', kind: 'lead', title: '', entries: lead } as const] : []),
    ...folders.flatMap(({ id, name }): RosterSection[] => {
      const entries = entriesByFolderId.get(id) ?? []
      // A search hides folders without results.
      if (query && entries.length === 0) return []
      return [{ id: `folder:${id}`, kind: 'section', folderId: id, title: name, entries }]
    }),
    ...[...entriesBySectionTitle]
      .sort(([a], [b]) => a.localeCompare(b))
      .map(([title, entries]) => ({ id: `section:${title}`, kind: 'section', title, entries }) as const),
    ...(rest.length > 0 ? [{ id: 'rest', kind: 'rest', title: '', entries: rest } as const] : []),
  ]
}

function shownEntries(
  { tarnbots, rooms, hiddenKeys, showHidden }: TarnbotListOptions,
  query: string,
): RosterEntry[] {
  const hidden = new Set(showHidden ? [] : hiddenKeys)
  const entries = [
    ...tarnbots.map((tarnbot): RosterEntry => {
      return { kind: 'tarnbot', key: `tarnbot:${tarnbot.id}`, tarnbot, at: tarnbot.lastActiveAt }
    }),
    ...rooms.map((room): RosterEntry => {
      return { kind: 'room', key: `room:${room.id}`, room, at: room.lastActiveAt }
    }),
  ]
  const nameOf = (entry: RosterEntry) => (entry.kind === 'room' ? entry.room : entry.tarnbot).name
  return entries
    .filter(entry => !hidden.has(entry.key) && normalizeForSearch(nameOf(entry)).includes(query))
    .sort((a, b) => b.at - a.at)
}

function folderIdOf(folderByConversation: TarnbotListOptions['folderByConversation'], key: string): string {
  return Object.hasOwn(folderByConversation, key) ? (folderByConversation[key] ?? '') : ''
}
