// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ConnectionContext } from '@/features/connection/useConnection'
import { WorkspaceContext } from '@/features/sessions/useWorkspace'
import type { Project } from '@/tarn/adapter/records'
import { REMOTE_SEARCH_DELAY, useChatSearch, useThreadFullTextSearch } from './conversationSearch'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.mock('expo-router', () => ({ useFocusEffect: () => {} }))

const projects = [{ id: 'lamp' }] as Project[]
const ids = (some: readonly { id: string }[] | null) => some?.map(({ id }) => id).join() ?? '?'

function Found({ query }: { query: string }) {
  const titled = useChatSearch(query, projects)
  const { data, loading } = useThreadFullTextSearch(query)
  return `${ids(titled)} ${ids(data?.map(({ threadId: id }) => ({ id })) ?? null)}${loading ? '…' : ''}`
}

test('titles are known without the computer and follow the lists; what was said is asked when typing pauses', async () => {
  vi.useFakeTimers()
  const asked: { query: string; answer: (reply: object) => void }[] = []
  const command = vi.fn((_: string, { query }: { query: string }) => {
    return new Promise(answer => asked.push({ query, answer }))
  })
  let connection: object = { connected: false, command, era: {}, pairing: {}, lostAt: null }
  let titles = ['fog horn', 'fog lamp']
  const listSessions = async (_: string, query: string) => ({
    sessions: titles.filter(title => title.includes(query)).map(id => ({ id })),
  })
  let workspace = { listSessions, sessions: [] }
  const listeners = new Set<() => void>()
  const subscribe = (listener: () => void) => {
    listeners.add(listener)
    return () => listeners.delete(listener)
  }
  const tell = () => act(async () => listeners.forEach(listener => void listener()))
  const page = document.createElement('div')
  const root = createRoot(page)
  const type = (query: string) =>
    act(async () =>
      root.render(
        <ConnectionContext value={{ subscribe, value: () => connection } as never}>
          <WorkspaceContext value={{ subscribe, value: () => workspace } as never}>
            <Found query={query} />
          </WorkspaceContext>
        </ConnectionContext>,
      ),
    )
  const pause = () => act(() => vi.advanceTimersByTimeAsync(REMOTE_SEARCH_DELAY))

  await type('fog')
  expect(page.textContent).toBe('? ?…')
  await pause()
  expect(page.textContent).toBe('fog horn,fog lamp ?…')
  titles = ['fog lamp', 'horn']
  workspace = { ...workspace, sessions: [] }
  await tell()
  expect([page.textContent, asked.length]).toEqual(['fog lamp ?…', 0])

  connection = { ...connection, connected: true }
  await tell()
  await type('fo')
  await type('f')
  await pause()
  expect(asked.map(({ query }) => query)).toEqual(['fog', 'f'])
  await act(async () => asked[0]?.answer({ hits: [{ threadId: 'late' }] }))
  expect(page.textContent).toBe('fog lamp ?…')
  await act(async () => asked[1]?.answer({ hits: [] }))
  expect(page.textContent).toBe('fog lamp ')
  await act(async () => root.unmount())
  vi.useRealTimers()
})
