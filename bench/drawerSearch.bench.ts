// A letter typed into the drawer's search: finding, merging and ordering the rows of 450 chats must stay within a frame.
// One look at each title takes a slow phone about a millisecond.

import type { Project, SessionSummary } from '@/tarn/adapter/records'
import { resultRows } from '../src/features/navigation/drawer/drawerRows'
import { searchResults } from '../src/features/navigation/drawer/searchResults'
import { compare } from './measure'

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
const nothing = { found: [], tarnbots: [], rooms: [], edited: (session: SessionSummary) => session }
const queries = ['fog hor', 'fog horn']
let letters = 0

compare(
  `a letter more in a search through ${CHATS} chats, against one look at each title`,
  () => sessions.filter(({ title }) => title.toLowerCase().includes(queries[letters++ % 2] ?? '')),
  () =>
    resultRows(
      searchResults({ ...nothing, query: queries[letters++ % 2] ?? '', sessions, hits, projects }),
      true,
    ),
  { atMost: 15 },
)
