// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { type Workspace, WorkspaceContext } from '@/features/sessions/useWorkspace'
import { connection, leave, read } from '@/features/transcript/testing/reader'
import { createListeners } from '@/ui/listeners'
import { RecapSheet } from './RecapSheet'

vi.mock('expo-router', () => ({ router: {}, usePathname: () => '/', useIsFocused: () => true }))
afterEach(leave)

/** What the computer is asked while it tells of the chat. */
async function open() {
  const command = vi.spyOn(connection, 'command').mockClear()
  const listeners = createListeners()
  const value = { projects: [] }
  let status: { known: boolean; error: string | null } = { known: false, error: null }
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
  const tell = (next: Partial<typeof status>, turns = said.turns) =>
    act(async () => {
      said = { turns }
      status = { ...status, ...next }
      listeners.notify()
    })
  return { asked: command.mock.calls, tell }
}

test('a chat that is still on its way is summed up once it is there', async () => {
  const { asked, tell } = await open()
  expect(asked).toEqual([])
  await tell({ known: true }, [{ id: '1', items: [{ type: 'user', text: 'Hello' }] }])
  expect(asked).toEqual([['chat.recap', { threadId: 'chat', cwd: '/lamp', material: 'You: Hello' }]])
})

test('a chat that comes late, after a failure, costs no second recap', async () => {
  const { asked, tell } = await open()
  await tell({ error: 'Out of reach' })
  await tell({ error: null })
  await tell({ known: true })
  expect(asked).toHaveLength(1)
})
