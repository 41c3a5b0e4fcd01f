// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ConnectionContext } from '@/features/connection/useConnection'
import { WorkspaceContext } from '@/features/sessions/useWorkspace'
import type { Project } from '@/tarn/adapter/workspaceCatalog'
import { REMOTE_SEARCH_DELAY, useChatSearch, useThreadFullTextSearch } from './conversationSearch'

// React checks this global to know that updates are wrapped in `act`. Without it, each `act` call
// below would log a warning.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.mock('expo-router', () => ({ useFocusEffect: () => {} }))

const projects = [{ id: 'lamp' }] as Project[]
/**
 * Null gives "?" and an empty list gives an empty string, so the expected texts tell "no result
 * yet" from "nothing found".
 */
const ids = (items: readonly { id: string }[] | null) => items?.map(({ id }) => id).join() ?? '?'

/**
 * Renders both searches as one line: title matches, a space, full-text matches, then "…" while the
 * full-text search is loading.
 */
function SearchResults({ query }: { query: string }) {
  const titleMatches = useChatSearch(query, projects)
  const { data, loading } = useThreadFullTextSearch(query)
  return `${ids(titleMatches)} ${ids(data?.map(({ threadId: id }) => ({ id })) ?? null)}${loading ? '…' : ''}`
}

test('title matches work offline and follow the chat lists; a full-text request is sent only after typing pauses', async () => {
  vi.useFakeTimers()
  const requests: { query: string; respond: (reply: object) => void }[] = []
  // Keeps each request open until the test answers it, so replies can arrive late or out of order.
  const command = vi.fn((_: string, { query }: { query: string }) => {
    return new Promise(respond => requests.push({ query, respond }))
  })
  let connection: object = { connected: false, command, era: {}, pairing: {}, lostAt: null }
  let titles = ['fog horn', 'fog lamp']
  // The title doubles as the id, so the rendered ids can be read as titles.
  const listSessions = async (_: string, query: string) => ({
    sessions: titles.filter(title => title.includes(query)).map(id => ({ id })),
  })
  let workspace = { listSessions, sessions: [] }
  // Both contexts share this set, so one notification makes the readers of the connection and of
  // the workspace look again.
  const listeners = new Set<() => void>()
  const subscribe = (listener: () => void) => {
    listeners.add(listener)
    return () => listeners.delete(listener)
  }
  const notifyListeners = () => act(async () => listeners.forEach(listener => void listener()))
  const page = document.createElement('div')
  const root = createRoot(page)
  // Renders into the same root each time, so the hooks keep their state from one query to the
  // next, as they do while a user types.
  const type = (query: string) =>
    act(async () =>
      root.render(
        <ConnectionContext value={{ subscribe, value: () => connection } as never}>
          <WorkspaceContext value={{ subscribe, value: () => workspace } as never}>
            <SearchResults query={query} />
          </WorkspaceContext>
        </ConnectionContext>,
      ),
    )
  const waitForDebounce = () => act(() => vi.advanceTimersByTimeAsync(REMOTE_SEARCH_DELAY))

  await type('fog')
  expect(page.textContent).toBe('? ?…')
  await waitForDebounce()
  expect(page.textContent).toBe('fog horn,fog lamp ?…')
  // The new `sessions` array is what triggers the second title search, since the effect depends on
  // its identity. No pause is awaited, because the query itself hasn't changed.
  titles = ['fog lamp', 'horn']
  workspace = { ...workspace, sessions: [] }
  await notifyListeners()
  expect([page.textContent, requests.length]).toEqual(['fog lamp ?…', 0])

  connection = { ...connection, connected: true }
  await notifyListeners()
  await type('fo')
  await type('f')
  await waitForDebounce()
  // "fog" was sent once the connection was up, and "f" after the pause. "fo" was replaced before
  // its pause ended, so it never became a request.
  expect(requests.map(({ query }) => query)).toEqual(['fog', 'f'])
  // The reply to "fog" arrives when the query is already "f". It must not appear, and the search
  // must still count as loading.
  await act(async () => requests[0]?.respond({ hits: [{ threadId: 'late' }] }))
  expect(page.textContent).toBe('fog lamp ?…')
  await act(async () => requests[1]?.respond({ hits: [] }))
  expect(page.textContent).toBe('fog lamp ')
  await act(async () => root.unmount())
  vi.useRealTimers()
})
