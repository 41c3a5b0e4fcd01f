// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ConnectionContext } from '@/features/connection/useConnection'
import { WorkspaceContext } from '@/features/sessions/useWorkspace'
import type { SessionListPage, SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { type SessionPages, useSessionPages, visibleSessions } from './paginatedSessionList'

// React expects this flag wherever `act` is used. Without it, React warns that the environment
// isn't set up for `act`.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// Vitest moves this call above the imports, so the modules under test already get the replacement.
// Nothing that is tied to screen focus runs in these tests.
vi.mock('expo-router', () => ({ useFocusEffect: () => {} }))

/**
 * The empty `modelName` matters: only `undefined` marks a chat as still starting, so chats made
 * here count as known to the computer unless a test overrides the field.
 */
const chat = (id: string, fields: Partial<SessionSummary> = {}) =>
  ({ id, projectId: 'p', title: id, model: '', modelName: '', branch: '', ...fields }) as SessionSummary
const page = (hasMore: boolean, ...ids: string[]): SessionListPage => {
  return { sessions: ids.map(id => chat(id)), hasMore }
}

/** Runs an action and waits until its effects have been rendered. */
async function actAndSettle(begin: () => unknown): Promise<void> {
  // `void` discards the promise of `begin`. `loadMore` stays pending until the test answers its
  // request, so waiting for it here would block the test forever.
  await act(async () => void begin())
  // Promise callbacks and effects that follow the action get 5 ms inside `act`, so their state
  // updates are rendered before the test goes on.
  await act(() => new Promise(resolve => setTimeout(resolve, 5)))
}

interface PageProps {
  projectId: string
  show: (pages: SessionPages | null) => void
}

function Page({ projectId, show }: PageProps) {
  // Reports during each render, so the test sees the result of the latest one, including null
  // before the first page is known.
  show(useSessionPages(projectId))
  return null
}

let requests: { offset: number; limit: number; answer: (page: SessionListPage) => Promise<void> }[]
/**
 * Shared by all tests, so a test that changes `connected` must set it back.
 */
const phone = {
  era: {},
  connected: true,
  command: (_: string, { offset, limit }: { offset: number; limit: number }) =>
    new Promise<SessionListPage>(resolve => {
      // The request stays open until the test calls `answer`, which lets a test answer requests in
      // a different order than they were made.
      requests.push({ offset, limit, answer: answer => actAndSettle(() => resolve(answer)) })
    }),
}

/** Opens a page with a project's chats. The test answers the page's requests. */
function openPage(projectId: string) {
  // A new array for each opened page. An earlier page's handle keeps its own array, so its
  // requests can still be inspected. Loaded pages can outlive an unmounted page, so each test uses
  // its own project id.
  requests = []
  let listed = [chat('a')]
  // Nothing is ever announced to subscribers. A list changed with `list` is noticed only at the
  // next `draw`.
  const workspace = { subscribe: () => () => {}, value: () => ({ sessions: listed }) }
  const connection = { subscribe: () => () => {}, value: () => phone }
  let latestPages: SessionPages | null = null
  const show: PageProps['show'] = pages => {
    latestPages = pages
  }
  const root = createRoot(document.createElement('div'))
  const draw = () =>
    actAndSettle(() =>
      root.render(
        <ConnectionContext value={connection as never}>
          <WorkspaceContext value={workspace as never}>
            <Page projectId={projectId} show={show} />
          </WorkspaceContext>
        </ConnectionContext>,
      ),
    )
  return {
    requests,
    draw,
    ids: () => latestPages?.sessions.map(({ id }) => id),
    // Takes `loadMore` from the latest render, as a tap would. Before the first page is known, it
    // does nothing.
    more: () => actAndSettle(() => latestPages?.loadMore()),
    list: (...chats: SessionSummary[]) => {
      listed = chats
    },
    leave: () => actAndSettle(() => root.unmount()),
  }
}

test('shows the loaded chats at once on the next visit and reloads all of them', async () => {
  const newer = Array.from({ length: 30 }, (_, index) => `newer ${index}`)
  const first = openPage('visits')
  await first.draw()
  expect(first.ids()).toBeUndefined()
  await first.requests[0]?.answer(page(true, ...newer))
  await first.more()
  await first.more()
  // The second `more` came while the first request was still open, so it sent none. The offset 30
  // is the number of chats loaded by then.
  expect(first.requests.map(({ offset }) => offset)).toEqual([0, 30])
  await first.requests[1]?.answer(page(true, 'newer 29', 'deleted', 'old'))
  await first.leave()

  const second = openPage('visits')
  await second.draw()
  expect(second.ids()).toEqual([...newer, 'deleted', 'old'])
  // 30 chats plus the two new ones of the second page make 32, as "newer 29" was already loaded.
  // The reload asks for all 32 at once, so that "deleted" can disappear from the list.
  expect(second.requests.map(({ offset, limit }) => [offset, limit])).toEqual([[0, 32]])
  await second.requests[0]?.answer(page(false, ...newer, 'old'))
  expect(second.ids()).toEqual([...newer, 'old'])
})

test("lists a project's chats while the computer is offline", async () => {
  phone.connected = false
  const { requests, draw, ids } = openPage('tunnel')
  await draw()
  await requests[0]?.answer(page(false, 'a', 'b'))
  expect([requests.length, ids()]).toEqual([1, ['a', 'b']])
  phone.connected = true
})

test('a late older page is dropped if the first page was reloaded meanwhile', async () => {
  const { requests, draw, ids, more, list } = openPage('gap')
  await draw()
  await requests[0]?.answer(page(true, 'a', 'b'))
  await more()
  // The chat must belong to the project "gap". Only then does the joined list of ids change, which
  // starts the reload as request 2.
  list(chat('new', { projectId: 'gap' }))
  await draw()
  await requests[2]?.answer(page(true, 'new', 'a'))
  // This page was requested behind "a" and "b". Appended to "new" and "a", it would hide that "b"
  // is missing, so `loadMore` drops it and the next call asks again from offset 2.
  await requests[1]?.answer(page(false, 'c'))
  expect(ids()).toEqual(['new', 'a'])
  await more()
  await requests[3]?.answer(page(false, 'b', 'c'))
  expect(ids()).toEqual(['new', 'a', 'b', 'c'])
})

test('current data of a chat takes precedence over its data from the page', () => {
  const live = [chat('a', { title: 'Fresh', busy: true }), chat('c', { branch: 'fog' })]
  const edited = (row: SessionSummary) => (row.id === 'deleted' ? null : { ...row, pinned: true })
  const visible = visibleSessions(page(true, 'a', 'deleted', 'b'), live, '', edited)
  // "a" is taken from `live`, so `edited` never sees it and `pinned` stays undefined. "deleted" is
  // removed because `edited` returns null, and "c" is left out because it is neither in the page
  // nor starting.
  expect(visible.map(({ title, pinned }) => `${title} ${pinned}`)).toEqual(['Fresh undefined', 'b true'])
  expect(visibleSessions(null, live, ' FOG', edited)).toEqual([live[1]])
})

test('a chat that was started offline is listed until the computer lists it, and the list is then reloaded', async () => {
  const starting = chat('new', { projectId: 'offline', modelName: undefined })
  const edited = (row: SessionSummary) => row
  const idsWith = (live: SessionSummary, ...loaded: string[]) =>
    visibleSessions(page(false, ...loaded), [live, chat('old')], '', edited).map(({ id }) => id)
  // "new" is put on top because it is starting and not in the page. "old" isn't starting, so being
  // in `live` alone doesn't list it.
  expect(idsWith(starting, 'a')).toEqual(['new', 'a'])
  expect(idsWith(starting, 'new', 'a')).toEqual(['new', 'a'])

  const { requests, draw, list } = openPage('offline')
  list(starting)
  await draw()
  await requests[0]?.answer(page(false, 'a'))
  // The same id now has a `modelName`, so it enters the ids that `useSessionPages` watches. That
  // change causes the second request.
  list(chat('new', { projectId: 'offline' }))
  await draw()
  expect(requests).toHaveLength(2)
})
