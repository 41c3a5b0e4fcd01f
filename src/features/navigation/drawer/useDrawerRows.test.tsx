// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ConnectionContext } from '@/features/connection/useConnection'
import { WorkspaceContext } from '@/features/sessions/useWorkspace'
import { REMOTE_SEARCH_DELAY } from './conversationSearch'
import { INITIAL_DRAWER_EXPANSION } from './drawerRows'
import { useDrawerRows } from './useDrawerRows'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.mock('expo-router', () => ({ useFocusEffect: () => {} }))
vi.mock('@/features/roster/roster', () => ({ useTarnbotRoster: () => ({ rooms: [] }) }))

function Drawer() {
  const { search } = useDrawerRows('fog', INITIAL_DRAWER_EXPANSION, [])
  return search.loading ? 'loading' : search.error
}

test("a search in an app that was started offline doesn't wait for the computer's lists", async () => {
  vi.useFakeTimers()
  const subscribe = () => () => {}
  const connection = { computer: {}, connected: false, era: {}, pairing: {}, lostAt: 0 }
  const never = () => new Promise(() => {})
  const workspace = { sessions: [], projects: [], routeProjects: [], tarnbots: [], listSessions: never }
  const page = document.createElement('div')
  const root = createRoot(page)
  await act(async () =>
    root.render(
      <ConnectionContext value={{ subscribe, value: () => connection } as never}>
        <WorkspaceContext value={{ subscribe, value: () => workspace } as never}>
          <Drawer />
        </WorkspaceContext>
      </ConnectionContext>,
    ),
  )
  expect(page.textContent).toBe('loading')
  await act(() => vi.advanceTimersByTimeAsync(REMOTE_SEARCH_DELAY))
  expect(page.textContent).toContain('offline')
  await act(async () => root.unmount())
  vi.useRealTimers()
})
