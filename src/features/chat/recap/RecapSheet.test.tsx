// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { type Workspace, WorkspaceContext } from '@/features/sessions/useWorkspace'
import { connection, leave, read } from '@/features/transcript/testing/reader'
import { createListeners } from '@/ui/listeners'
import { RecapSheet } from './RecapSheet'

vi.mock('expo-router', () => ({ router: {}, usePathname: () => '/', useIsFocused: () => true }))
afterEach(leave)

test('a chat that is still on its way is summed up once it is there', async () => {
  const command = vi.spyOn(connection, 'command')
  const listeners = createListeners()
  const value = { projects: [] }
  let status = { known: false, error: null }
  let said = { turns: [] as object[] }
  const workspace = {
    subscribe: listeners.subscribe,
    value: () => value,
    turns: () => said,
    status: () => status,
  }
  await read(
    <WorkspaceContext value={workspace as unknown as Workspace}>
      <RecapSheet open onClose={() => {}} sessionId="chat" cwd="/lamp" />
    </WorkspaceContext>,
  )
  expect(command).not.toHaveBeenCalled()
  await act(async () => {
    said = { turns: [{ id: '1', items: [{ type: 'user', text: 'Hello' }] }] }
    status = { ...status, known: true }
    listeners.notify()
  })
  expect(command.mock.calls).toEqual([
    ['chat.recap', { threadId: 'chat', cwd: '/lamp', material: 'You: Hello' }],
  ])
})
