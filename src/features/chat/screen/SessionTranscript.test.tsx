// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { type Workspace, WorkspaceContext } from '@/features/sessions/useWorkspace'
import { NothingSaid } from '@/features/transcript/list/TranscriptLoading'
import { deleteLocalMessage } from '@/features/transcript/menus/deletedMessages'
import { leave, press, read } from '@/features/transcript/testing/reader'
import { growingChat, said } from '../testing/growingChat'
import { SessionTranscript } from './SessionTranscript'

vi.mock('expo-router', () => ({
  router: {},
  useRouter: () => ({}),
  usePathname: () => '/',
  useIsFocused: () => true,
}))
afterEach(leave)

async function open(hidden: string[], searchOpen = false) {
  const value = { sessions: [], allTarnbots: [], routeProjects: [], projects: [] }
  const workspace = { ...growingChat(['first', 'second', 'third'].map(said)), value: () => value }
  const id = hidden.join()
  for (const turn of hidden) deleteLocalMessage(id, `${turn}:m`)
  await read(
    <WorkspaceContext value={workspace as unknown as Workspace}>
      <SessionTranscript
        sessionId={id}
        projectId="p"
        busy={false}
        failed={false}
        searchOpen={searchOpen}
        greeting={<NothingSaid />}
      />
    </WorkspaceContext>,
  )
}

test('who has hidden the newest messages of a chat sees those before them', async () => {
  await open(['third', 'second'])
  expect(document.body.textContent).toBe('first')
})

const lookFor = (text: string) =>
  act(async () => {
    const field = document.querySelector('input')
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, text)
    field?.dispatchEvent(new Event('input', { bubbles: true }))
  })

test('a search for older messages goes on past those that are hidden', async () => {
  await open(['second'], true)
  await lookFor('first')
  await press('Search older messages too')
  expect(document.body.textContent).toContain('1 / 1')
})
