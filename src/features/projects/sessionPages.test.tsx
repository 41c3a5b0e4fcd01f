// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ConnectionContext } from '@/features/connection/useConnection'
import { WorkspaceContext } from '@/features/sessions/useWorkspace'
import type { SessionPage, SessionSummary } from '@/tarn/adapter/records'
import { acceptFirstPage, type SessionPages, useSessionPages, visibleSessions } from './sessionPages'

// Tells React that updates are wrapped in `act` here. Otherwise it warns about the environment.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/** From "new" on, each is older than the one before. */
const NEWEST_FIRST = ['new', 'a', 'b', 'c', 'd']
const chat = (id: string, fields: Partial<SessionSummary> = {}) => {
  // The place in the list becomes a falling time: "a" gets -1 and "d" gets -4. An id that isn't
  // listed, such as "deleted", gets 1 and so counts as newer than all of them.
  const updatedAt = -NEWEST_FIRST.indexOf(id)
  return { id, projectId: 'p', title: id, model: '', branch: '', updatedAt, ...fields } as SessionSummary
}
const page = (hasMore: boolean, ...ids: string[]): SessionPage => {
  return { sessions: ids.map(id => chat(id)), hasMore }
}

/** Lets what was begun come to its end, and draws it. */
async function settled(begin: () => unknown): Promise<void> {
  // The result of `begin` isn't awaited: `loadMore` ends only after the test has answered, and the
  // test can't answer before this returns.
  await act(async () => void begin())
  // A short real wait inside `act`, so that promise callbacks run and the updates they cause are
  // drawn.
  await act(() => new Promise(resolve => setTimeout(resolve, 5)))
}

interface PageProps {
  projectId: string
  show: (pages: SessionPages | null) => void
}

function Page({ projectId, show }: PageProps) {
  // Called on each render, which keeps `shown` at what was drawn last.
  show(useSessionPages(projectId))
  return null
}

let asked: { offset: number; answer: (page: SessionPage) => Promise<void> }[]
const phone = {
  era: {},
  connected: true,
  // Records the offset and leaves the promise open. The test decides when, and in which order, the
  // answers arrive.
  command: (_: string, { offset }: { offset: number }) =>
    new Promise<SessionPage>(resolve => {
      asked.push({ offset, answer: answer => settled(() => resolve(answer)) })
    }),
}

/** A project's page whose answers the test gives. */
function openPage(projectId: string) {
  // Replaces the array instead of emptying it, so the handle of a page opened earlier still holds
  // that page's requests.
  asked = []
  let listed = [chat('a')]
  // Subscribers are never called, so a changed list takes effect only when the test draws again.
  const workspace = { subscribe: () => () => {}, value: () => ({ sessions: listed }) }
  const connection = { subscribe: () => () => {}, value: () => phone }
  let shown: SessionPages | null = null
  const show: PageProps['show'] = pages => {
    shown = pages
  }
  const root = createRoot(document.createElement('div'))
  const draw = () =>
    settled(() =>
      root.render(
        <ConnectionContext value={connection as never}>
          <WorkspaceContext value={workspace as never}>
            <Page projectId={projectId} show={show} />
          </WorkspaceContext>
        </ConnectionContext>,
      ),
    )
  return {
    asked,
    draw,
    ids: () => shown?.sessions.map(({ id }) => id),
    more: () => settled(() => shown?.loadMore()),
    // Gives the chats the page's own project id. The chat listed at first belongs to "p", which
    // `useSessionPages` filters out for the projects opened here.
    list: (...ids: string[]) => {
      listed = ids.map(id => chat(id, { projectId }))
    },
    leave: () => settled(() => root.unmount()),
  }
}

test('older pages stay while nothing is new, and are shown at once at the next visit', async () => {
  const first = openPage('visits')
  await first.draw()
  expect(first.ids()).toBeUndefined()
  await first.asked[0]?.answer(page(true, 'a', 'b'))
  await first.more()
  await first.more()
  // Two calls of `more` lead to one request, because the second finds `loading` already set. Its
  // offset is 2, the number of chats on the first page.
  expect(first.asked.map(({ offset }) => offset)).toEqual([0, 2])
  // "b" is on both pages, as happens when a newer chat pushes it down. `appendPage` skips the
  // second one.
  await first.asked[1]?.answer(page(false, 'b', 'c'))
  await first.leave()

  const second = openPage('visits')
  await second.draw()
  expect(second.ids()).toEqual(['a', 'b', 'c'])
  await second.asked[0]?.answer(page(true, 'a', 'b'))
  expect(second.ids()).toEqual(['a', 'b', 'c'])
  second.list('new')
  await second.draw()
  await second.asked[1]?.answer(page(true, 'new', 'a'))
  expect(second.ids()).toEqual(['new', 'a', 'b', 'c'])
})

// Each row gives the ids held so far, the ids of the fresh first page and the ids expected. In the
// last row all held chats are older than "a", and "b" lies between them and the fresh page.
test.each([
  ['one that was deleted is gone', ['a', 'b', 'c'], ['a', 'c'], ['a', 'c']],
  ['one that moved up stands there alone', ['a', 'b', 'c', 'd'], ['c', 'a'], ['c', 'a', 'b', 'd']],
  ['a gap is not bridged', ['c', 'd'], ['new', 'a'], ['new', 'a']],
] as const)('of the chats that were shown, %s', (_, held, fresh, shown) => {
  expect(acceptFirstPage(page(false, ...held), page(true, ...fresh)).sessions.map(({ id }) => id)).toEqual(
    shown,
  )
})

test('a late older page leaves no gap behind a first page that is new', async () => {
  const { asked, draw, ids, more, list } = openPage('gap')
  await draw()
  await asked[0]?.answer(page(true, 'a', 'b'))
  await more()
  list('new')
  await draw()
  // Request 1 is the older page, still open. Request 2 is the reload that the changed list
  // started, and it is answered first on purpose.
  await asked[2]?.answer(page(true, 'new', 'a'))
  // By now the cached pages are no longer the ones this request started from, so `loadMore`
  // doesn't append its answer.
  await asked[1]?.answer(page(false, 'c'))
  expect(ids()).toEqual(['new', 'a', 'b'])
  await more()
  await asked[3]?.answer(page(false, 'c'))
  expect(ids()).toEqual(['new', 'a', 'b', 'c'])
})

test('what the phone knows by now counts more than the page', () => {
  const live = [chat('a', { title: 'Fresh', busy: true }), chat('c', { branch: 'fog' })]
  const edited = (row: SessionSummary) => (row.id === 'deleted' ? null : { ...row, pinned: true })
  const shown = visibleSessions(page(true, 'a', 'deleted', 'b'), live, '', edited)
  // "a" comes from `live` and skips `edited`, hence no `pinned`. For "deleted", `edited` returns
  // null, which drops the row. "c" isn't on the page, so it isn't shown.
  expect(shown.map(({ title, pinned }) => `${title} ${pinned}`)).toEqual(['Fresh undefined', 'b true'])
  // Without a page, the live chats are searched. The query is trimmed and its case ignored, so "
  // FOG" finds the branch "fog" of "c".
  expect(visibleSessions(null, live, ' FOG', edited)).toEqual([live[1]])
})
