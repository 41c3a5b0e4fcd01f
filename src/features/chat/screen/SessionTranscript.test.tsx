// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { type Workspace, WorkspaceContext } from '@/features/sessions/useWorkspace'
import { NothingSaid } from '@/features/transcript/list/TranscriptLoading'
import { deleteLocalMessage } from '@/features/transcript/menus/deletedMessages'
import { leave, read } from '@/features/transcript/testing/reader'
import type { Turn } from '@/tarn/conversation/types'
import { createListeners } from '@/ui/listeners'
import { SessionTranscript } from './SessionTranscript'

vi.mock('expo-router', () => ({
  router: {},
  useRouter: () => ({}),
  usePathname: () => '/',
  useIsFocused: () => true,
}))
afterEach(leave)

const said = (id: string): Turn => ({
  id,
  items: [{ type: 'user', id: `${id}:m`, text: id, at: 0 }],
  copyText: '',
})

test('who has hidden the newest messages of a chat sees those before them', async () => {
  const chat = ['first', 'second', 'third'].map(said)
  const listeners = createListeners()
  const loadOlder = async () => {
    now = showing(now.turns.length + 1)
    listeners.notify()
  }
  const showing = (count: number) => ({
    turns: chat.slice(-count),
    hasOlder: count < chat.length,
    loadOlder,
  })
  let now = showing(1)
  const value = { sessions: [], allTarnbots: [], routeProjects: [], projects: [] }
  const workspace = { subscribe: listeners.subscribe, value: () => value, turns: () => now }
  for (const id of ['third:m', 'second:m']) deleteLocalMessage('chat', id)
  await read(
    <WorkspaceContext value={workspace as unknown as Workspace}>
      <SessionTranscript
        sessionId="chat"
        projectId="p"
        busy={false}
        failed={false}
        greeting={<NothingSaid />}
      />
    </WorkspaceContext>,
  )
  expect(now.hasOlder).toBe(false)
  expect(document.body.textContent).toBe('first')
})
