// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ConnectionContext } from '@/features/connection/useConnection'
import { WorkspaceContext } from '@/features/sessions/useWorkspace'
import { REMOTE_SEARCH_DELAY } from './conversationSearch'
import { INITIAL_DRAWER_EXPANSION } from './drawerRows'
import { useDrawerRows } from './useDrawerRows'

// React expects this global to be true where `act` is used and warns about state updates
// otherwise.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.mock('expo-router', () => ({ useFocusEffect: () => {} }))
vi.mock('@/features/roster/roster', () => ({ useTarnbotRoster: () => ({ rooms: [] }) }))

/** What the drawer has shown during the search. */
let shown: string[]
/**
 * Records during rendering what a user would see. Rows win over the loading state, and loading
 * wins over an error. A repeated content is recorded once, so `shown` holds the changes and not
 * the number of renders.
 */
function Drawer() {
  const { rows, search } = useDrawerRows('fog', INITIAL_DRAWER_EXPANSION, [])
  const content = rows.length > 0 ? 'results' : search.loading ? 'loading' : search.error ? 'no matches' : ''
  if (shown.at(-1) !== content) shown.push(content)
  return null
}

const project = { id: 'shop', name: 'Shop' }
/**
 * Only 'shop' has a chat. The drawer adds a placeholder project to the ones it searches, and an
 * empty list for that one keeps the chat from being found twice.
 */
const findChat = async (projectId: string) => ({
  sessions: projectId === 'shop' ? [{ id: 'old', projectId, title: 'fog', updatedAt: 1 }] : [],
})

test.each([
  [
    "doesn't wait for the computer's lists if the app was started offline",
    false,
    () => new Promise(() => {}),
  ],
  ['waits for old chats that the phone knows', true, findChat],
])('a search without a connection %s', async (_, hasEverOpened, listSessions) => {
  // Must come before rendering, so that the delay of the search runs on the fake clock.
  vi.useFakeTimers()
  shown = []
  const subscribe = () => () => {}
  const connection = { computer: {}, connected: false, hasEverOpened, era: {}, pairing: {}, lostAt: 0 }
  const lists = { sessions: [], projects: [project], routeProjects: [project], tarnbots: [] }
  const workspace = { ...lists, listSessions, edited: (chat: object) => chat }
  const root = createRoot(document.createElement('div'))
  await act(async () =>
    root.render(
      <ConnectionContext value={{ subscribe, value: () => connection } as never}>
        <WorkspaceContext value={{ subscribe, value: () => workspace } as never}>
          <Drawer />
        </WorkspaceContext>
      </ConnectionContext>,
    ),
  )
  // The clock moves inside `act`, so that the state updates set off by the timers are rendered
  // before the check.
  await act(() => vi.advanceTimersByTimeAsync(REMOTE_SEARCH_DELAY))
  // Offline from the start, the title search never settles, so loading has to end with the error
  // of the text search. In the other case loading lasts until the old chat arrives, and 'no
  // matches' must not flash up in between.
  expect(shown).toEqual(['loading', hasEverOpened ? 'results' : 'no matches'])
  await act(async () => root.unmount())
  vi.useRealTimers()
})
