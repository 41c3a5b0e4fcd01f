// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { type ObservableWorkspace, WorkspaceContext } from '@/features/sessions/useWorkspace'
import { connection, renderRows, unmount } from '@/features/transcript/testing/renderRows'
import { createListeners } from '@/ui/listeners'
import { RecapSheet } from './RecapSheet'

// Vitest hoists this mock above the imports, so the sheet is loaded with a fixed path and a screen
// that always has focus.
vi.mock('expo-router', () => ({ router: {}, usePathname: () => '/', useIsFocused: () => true }))
afterEach(unmount)

/** Opens the sheet. Returns the requests that it sends, and a function that changes the state of the chat. */
async function openSheet() {
  // `connection` is shared by both tests, so calls recorded in the first could otherwise count in
  // the second.
  const command = vi.spyOn(connection, 'command').mockClear()
  const listeners = createListeners()
  const value = { projects: [] }
  let status: { known: boolean; error: string | null } = { known: false, error: null }
  let turnsState = { turns: [] as object[] }
  const workspace = {
    subscribe: listeners.subscribe,
    value: () => value,
    turns: () => turnsState,
    status: () => status,
  }
  await renderRows(
    <WorkspaceContext value={workspace as unknown as ObservableWorkspace}>
      <RecapSheet open onClose={() => {}} sessionId="chat" cwd="/lamp" />
    </WorkspaceContext>,
  )
  // Replaces the state objects instead of mutating them, so a comparison by reference sees the
  // change. Omitted turns stay as they are, and the async `act` lets the effects that follow run
  // before the test goes on.
  const updateChat = (next: Partial<typeof status>, turns = turnsState.turns) =>
    act(async () => {
      turnsState = { turns }
      status = { ...status, ...next }
      listeners.notify()
    })
  return { requests: command.mock.calls, updateChat }
}

test('requests the recap once the chat has loaded', async () => {
  const { requests, updateChat } = await openSheet()
  expect(requests).toEqual([])
  // The turns arrive together with `known`, because the material is built from the turns present
  // when the request starts.
  await updateChat({ known: true }, [{ id: '1', items: [{ type: 'user', text: 'Hello' }] }])
  expect(requests).toEqual([['chat.recap', { threadId: 'chat', cwd: '/lamp', material: 'You: Hello' }]])
})

test('requests only one recap if the chat loads after an error', async () => {
  const { requests, updateChat } = await openSheet()
  // The error alone starts the one request. Clearing it and then loading the chat must not start
  // another.
  await updateChat({ error: 'Out of reach' })
  await updateChat({ error: null })
  await updateChat({ known: true })
  expect(requests).toHaveLength(1)
})
