// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { type Workspace, WorkspaceContext } from '@/features/sessions/useWorkspace'
import { leave, press, read } from '@/features/transcript/testing/reader'
import type { Turn } from '@/tarn/conversation/types'
import { growingChat, said } from '../testing/growingChat'
import { ChatFilesSheet } from './ChatFilesSheet'

vi.mock('expo-router', () => ({ router: {}, usePathname: () => '/', useIsFocused: () => true }))
afterEach(leave)

const gave = (id: string, name: string): Turn => ({
  id,
  items: [{ type: 'files', id, own: true, files: [{ id, name, size: 1, ref: { attachmentId: id } }] }],
  copyText: '',
})

async function open(chat: readonly Turn[], status: object = { known: true }) {
  const workspace = { ...growingChat(chat), status: () => status }
  await read(
    <WorkspaceContext value={workspace as unknown as Workspace}>
      <ChatFilesSheet open onClose={() => {}} sessionId="chat" />
    </WorkspaceContext>,
  )
}

const NONE = 'No files or media in this chat yet.'
const SEARCH = 'Search older messages too'

test('one tap finds every file of a long chat, and until then nobody says that there is none', async () => {
  await open([gave('1', 'plan.pdf'), said('2'), gave('3', 'lens.pdf'), said('4')])
  expect(document.body.textContent).not.toContain(NONE)
  await press(SEARCH)
  expect(document.body.textContent).toMatch(/plan\.pdf.*lens\.pdf/)
  expect(document.body.textContent).not.toContain(SEARCH)
})

test.each([
  ['known', { known: true }, NONE],
  ['on its way', { known: false, error: null }, ''],
  ['not to be had', { known: false, error: 'This chat is gone.' }, 'This chat is gone.'],
])('of a chat without files that is %s', async (_, status, words) => {
  await open([said('1')], status)
  expect(document.querySelector('[data-testid=chat-files-empty]')?.textContent).toBe(words)
})
