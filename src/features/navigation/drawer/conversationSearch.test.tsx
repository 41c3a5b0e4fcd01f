// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ConnectionContext } from '@/features/connection/useConnection'
import { WorkspaceContext } from '@/features/sessions/useWorkspace'
import type { Project } from '@/tarn/adapter/records'
import { REMOTE_SEARCH_DELAY, useChatSearch, useThreadFullTextSearch } from './conversationSearch'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

const command = vi.fn(async () => ({ hits: [{ threadId: 'said' }] }))
const workspace = { listSessions: async () => ({ sessions: [{ id: 'titled' }], hasMore: false }) }
const projects = [{ id: 'lamp' }] as Project[]

function Found() {
  const titled = useChatSearch('fog', projects).map(({ id }) => id)
  return [...titled, ...useThreadFullTextSearch('fog').map(({ threadId }) => threadId)].join()
}

test('the phone knows all titles while the computer is away, which alone knows what was said', async () => {
  vi.useFakeTimers()
  let phone = { connected: false, command }
  let tell = () => {}
  const connection = {
    subscribe(listener: () => void) {
      tell = listener
      return () => {}
    },
    value: () => phone,
  }
  const page = document.createElement('div')
  const root = createRoot(page)
  const settle = () => act(() => vi.advanceTimersByTimeAsync(REMOTE_SEARCH_DELAY))
  await act(async () =>
    root.render(
      <ConnectionContext value={connection as never}>
        <WorkspaceContext value={{ subscribe: () => () => {}, value: () => workspace } as never}>
          <Found />
        </WorkspaceContext>
      </ConnectionContext>,
    ),
  )
  await settle()
  expect([page.textContent, command.mock.calls.length]).toEqual(['titled', 0])
  phone = { connected: true, command }
  await act(async () => tell())
  await settle()
  expect(page.textContent).toBe('titled,said')
  await act(async () => root.unmount())
  vi.useRealTimers()
})
