// After each letter typed into the drawer's search, finding, merging and sorting the rows of 450 chats must take less
// than a frame. The baseline, a search through all titles, takes a slow phone about a millisecond.

import type { Project, SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { buildSearchResultRows } from '../src/features/navigation/drawer/drawerRows'
import { mergeSearchResults } from '../src/features/navigation/drawer/mergeSearchResults'
import { compareSpeed } from './compareSpeed'

const CHATS = 450
const projects = Array.from(
  { length: 12 },
  (_, at) => ({ id: `p${at}`, name: `Lighthouse ${at}` }) as Project,
)
const sessions = Array.from({ length: CHATS }, (_, at): SessionSummary => {
  return {
    id: `chat-${at}`,
    projectId: `p${at % projects.length}`,
    title: `Night ${at}: why does the lamp flicker when the fog horn sounds?`,
    harness: 'claude',
    model: 'default',
    branch: '',
    updatedAt: (at * 7919) % 100_000,
    busy: at % 50 === 0,
  }
})
const hits = sessions.slice(0, 30).map(({ id }) => ({ threadId: id, excerpt: 'the fog horn', matchCount: 1 }))
const noOtherMatches = {
  titleMatches: [],
  tarnbots: [],
  rooms: [],
  edited: (session: SessionSummary) => session,
}
const queries = ['fog hor', 'fog horn']
let typedLetters = 0

compareSpeed(
  `a letter more in a search through ${CHATS} chats, against one look at each title`,
  () => sessions.filter(({ title }) => title.toLowerCase().includes(queries[typedLetters++ % 2] ?? '')),
  () =>
    buildSearchResultRows(
      mergeSearchResults({
        ...noOtherMatches,
        query: queries[typedLetters++ % 2] ?? '',
        sessions,
        hits,
        projects,
      }),
      true,
    ),
  { maxRatio: 15 },
)
