// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { type ObservableWorkspace, WorkspaceContext } from '@/features/sessions/useWorkspace'
import {
  connection,
  findButton,
  pressButton,
  renderRows,
  unmount,
} from '@/features/transcript/testing/renderRows'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import { createPagedChat, userTurn } from '../testing/createPagedChat'
import { ChatFilesSheet } from './ChatFilesSheet'

// Renders the sheet over a chat that loads in pages and reads the resulting document as a user
// would: by its text and its buttons. `openSheet` puts a workspace into the context, so the tests
// choose the turns and the loading status. The router is replaced because no navigation exists
// here; Vitest hoists this call above the imports, so the components get the replacement.
vi.mock('expo-router', () => ({ router: {}, usePathname: () => '/', useIsFocused: () => true }))
afterEach(unmount)

/**
 * One id serves the turn, its item, the file and the attachment, so it has to be unique within a
 * chat.
 */
const turnWithFile = (id: string, name: string): Turn => ({
  id,
  items: [{ type: 'files', id, own: true, files: [{ id, name, size: 1, ref: { attachmentId: id } }] }],
  copyText: '',
})

/**
 * `status` is spread last and so overrides whatever the paged chat has under that name. The cast
 * is needed because this object has only part of a workspace.
 */
async function openSheet(chat: readonly Turn[], status: object = { known: true }) {
  const workspace = { ...createPagedChat(chat), status: () => status }
  await renderRows(
    <WorkspaceContext value={workspace as unknown as ObservableWorkspace}>
      <ChatFilesSheet open onClose={() => {}} sessionId="chat" />
    </WorkspaceContext>,
  )
}

const EMPTY_TEXT = 'No files or media in this chat yet.'
const SEARCH_LABEL = 'Search older messages too'

// The tap has to go on past the first page: both names must appear, in the order of the chat, and
// the button must vanish once nothing older is left.
test("one tap finds all files of a long chat; until then, the sheet doesn't say that there are none", async () => {
  await openSheet([
    turnWithFile('1', 'plan.pdf'),
    userTurn('2'),
    turnWithFile('3', 'lens.pdf'),
    userTurn('4'),
  ])
  expect(document.body.textContent).not.toContain(EMPTY_TEXT)
  await pressButton(SEARCH_LABEL)
  expect(document.body.textContent).toMatch(/plan\.pdf.*lens\.pdf/)
  expect(document.body.textContent).not.toContain(SEARCH_LABEL)
})

// While loading, the expected text is '' and not undefined: the element for the empty state has to
// be there, just without words.
test.each([
  ['that there are none', { known: true }, EMPTY_TEXT],
  ['no text while the chat is loading', { known: false, error: null }, ''],
  ['why the chat could not be loaded', { known: false, error: 'This chat is gone.' }, 'This chat is gone.'],
])('shows the right text for a chat without files that is %s', async (_, status, text) => {
  await openSheet([userTurn('1')], status)
  expect(document.querySelector('[data-testid=chat-files-empty]')?.textContent).toBe(text)
})

test('a file that was deleted on the computer is gone when the sheet opens again', async () => {
  const path = '/shop/plan.md'
  let paths: (string | null)[] = [path]
  // The mock reads `paths` at each call, so the assignment further down changes the answer for the
  // second opening.
  vi.spyOn(connection, 'command').mockImplementation((async () => ({ paths })) as never)
  const ref = { path, projectId: 'shop', named: 'plan.md' }
  const files = [{ id: 'plan', name: 'plan.md', ref }]
  const reply: Turn = { id: '1', items: [{ type: 'files', id: '1', files }], copyText: '' }
  const isListed = () => findButton('plan.md') !== undefined
  await openSheet([reply])
  expect(isListed()).toBe(true)
  // Reopening has to be a new mount, since that is what makes the sheet ask the computer again.
  unmount()
  paths = [null]
  await openSheet([reply])
  expect(isListed()).toBe(false)
})
