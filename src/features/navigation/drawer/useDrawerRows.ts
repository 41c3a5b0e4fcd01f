// Returns the rows of the drawer: the workspace lists, or the results of a search.
import type { QueryResult } from '@/features/connection/queryResult'
import { useConnection } from '@/features/connection/useConnection'
import { usePinnedProjectIds, useProjectNotificationPrefs } from '@/features/projects/preferencesByProject'
import { useTarnbotRoster } from '@/features/roster/roster'
import { noProject } from '@/features/sessions/chatProject'
import { recentConversations } from '@/features/sessions/recentConversations'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import type { Project } from '@/tarn/adapter/workspaceCatalog'
import { MAX_SEARCH_HITS, useChatSearch, useThreadFullTextSearch } from './conversationSearch'
import { buildDrawerPinnedItems, buildProjectDrawerGroups, type SpacePageSummary } from './drawerItems'
import {
  buildBrowseRows,
  buildSearchResultRows,
  type DrawerExpansionState,
  type DrawerRow,
} from './drawerRows'
import { mergeSearchResults } from './mergeSearchResults'

const MAX_RECENTS = 200
/** Placeholder project. New chats without a project belong to it until they have reached the computer. */
const NO_PROJECT: Project = noProject()

export function useDrawerRows(
  query: string,
  expansion: DrawerExpansionState,
  spacePages: readonly SpacePageSummary[],
): { rows: DrawerRow[]; search: QueryResult<unknown> } {
  const { sessions, projects, routeProjects, tarnbots, edited } = useWorkspace()
  const { pinnedIds } = usePinnedProjectIds()
  const { mutedIds } = useProjectNotificationPrefs()
  const { rooms } = useTarnbotRoster()
  const allProjects = [...routeProjects.filter(({ container }) => container), ...projects, NO_PROJECT]
  const titleMatches = useChatSearch(query, allProjects)
  const textSearch = useThreadFullTextSearch(query)
  const { hasEverOpened } = useConnection()
  // If the app was started offline, the search by title waits for the computer's lists. Don't show this as loading.
  const isTitleSearchRunning = titleMatches === null && (hasEverOpened || textSearch.error === null)
  const search = { ...textSearch, loading: textSearch.loading || isTitleSearchRunning }
  const lists = { projects: allProjects, tarnbots, rooms }
  if (query) {
    const hits = textSearch.data ?? []
    const results = mergeSearchResults({
      ...lists,
      query,
      sessions,
      titleMatches: titleMatches ?? [],
      hits,
      edited,
    })
    return { rows: buildSearchResultRows(results, hits.length >= MAX_SEARCH_HITS), search }
  }

  const recents = recentConversations({ ...lists, chats: sessions, limit: MAX_RECENTS })
  const { projectGroups, standaloneRows } = buildProjectDrawerGroups({ projects, recents, mutedIds })
  // The "Pinned" section contains only projects and pages. Pinned chats come first in their own lists instead, and
  // Tarnbots are listed with the chats.
  const pinned = buildDrawerPinnedItems({
    pinnedChats: [],
    tarnbots: [],
    projects,
    spacePages,
    pinnedProjectIds: pinnedIds,
  })
  return {
    rows: buildBrowseRows({ groups: projectGroups, pinned, recents: standaloneRows }, expansion),
    search,
  }
}
