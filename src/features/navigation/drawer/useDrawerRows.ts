// Reads what the drawer lists: the workspace's own lists, or what a search finds.
import type { Reading } from '@/features/connection/reading'
import { usePinnedProjectIds } from '@/features/projects/projectPreferences'
import { useTarnbotRoster } from '@/features/roster/roster'
import { noProject } from '@/features/sessions/chatPlace'
import { recentConversations } from '@/features/sessions/recentConversations'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import type { Project } from '@/tarn/adapter/records'
import { MOST_HITS, useChatSearch, useThreadFullTextSearch } from './conversationSearch'
import { buildDrawerPinnedItems, buildProjectDrawerGroups, type DrawerPage } from './drawerData'
import { browseRows, type DrawerRow, type Folding, resultRows } from './drawerRows'
import { searchResults } from './searchResults'

const MOST_RECENTS = 200
/** Where a chat without a project is filed until the computer has it. */
const STARTING: Project = noProject()

export function useDrawerRows(
  query: string,
  folding: Folding,
  spacePages: readonly DrawerPage[],
): { rows: DrawerRow[]; search: Reading<unknown> } {
  const { sessions, projects, routeProjects, tarnbots, edited } = useWorkspace()
  const { pinnedIds } = usePinnedProjectIds()
  const { rooms } = useTarnbotRoster()
  const places = [...routeProjects.filter(({ container }) => container), ...projects, STARTING]
  const found = useChatSearch(query, places)
  const said = useThreadFullTextSearch(query)
  const search = { ...said, loading: said.loading || found === null }
  const lists = { projects: places, tarnbots, rooms }
  if (query) {
    const hits = said.data ?? []
    const results = searchResults({ ...lists, query, sessions, found: found ?? [], hits, edited })
    return { rows: resultRows(results, hits.length >= MOST_HITS), search }
  }

  const recents = recentConversations({ ...lists, chats: sessions, limit: MOST_RECENTS })
  const { projectGroups, standaloneRows } = buildProjectDrawerGroups({ projects, recents })
  const pinned = buildDrawerPinnedItems({
    pinnedChats: [],
    tarnbots: [],
    projects,
    spacePages,
    pinnedProjectIds: pinnedIds,
  })
  return { rows: browseRows({ groups: projectGroups, pinned, recents: standaloneRows }, folding), search }
}
