// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ScriptedPhone } from '@/features/connection/testing/scriptedPhone'
import { ConnectionContext } from '@/features/connection/useConnection'
import type { SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { TarnRpcError } from '@/tarn/link/requestErrors'
import { sampleProject, sampleThread } from '@/tarn/testing/sampleThreads'
import { removedChatIds, useResetTabOfRemovedChat } from './removedChats'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
/**
 * Vitest moves vi.mock calls above the imports, so the set that the mocked clearRememberedChatPath
 * fills is created with vi.hoisted, which runs just as early. Each id in it is a chat that the
 * Chat tab has been told to forget.
 */
const removedIds = vi.hoisted(() => new Set<string>())
vi.mock('./navigateToTab', () => ({ clearRememberedChatPath: (id: string) => removedIds.add(id) }))
let phone: ScriptedPhone
// The factory reads phone only when adapterFor is called, so the hook reaches the phone that
// beforeEach made for the current test.
vi.mock('@/features/connection/connectionDependencies', () => ({ adapterFor: () => phone.computer.adapter }))

const chat = (id: string, updatedAt = '2026-01-01T00:00:00.000Z') =>
  sampleThread({ id, projectId: 'shop', title: id, updatedAt })
/**
 * All 65 chats share one date in 2026, and the old chat is from 2020. It therefore sorts behind
 * them and falls outside the newest ones.
 */
const newest = Array.from({ length: 65 }, (_, index) => chat(`newer-${index}`))
const old = chat('old', '2020-01-01T00:00:00.000Z')

async function reportThreads(...threads: (typeof old)[]): Promise<void> {
  phone.computer.setLists([sampleProject({ id: 'shop' })], threads)
  await phone.clock.advance(150)
}
const workspace = () => phone.workspace.value()
const row = (id: string) => workspace().sessions.find(session => session.id === id)!
const startChat = () =>
  phone.outgoing.outbox.submitMessage({
    conversationId: 'new',
    text: 'begin',
    start: { projectId: 'shop', choice: {} },
  })

let root: Root
function TabBar() {
  useResetTabOfRemovedChat()
  return null
}

beforeEach(async () => {
  removedIds.clear()
  phone = new ScriptedPhone()
  phone.computer.link.respond('orchestration.getShellSnapshot', () => ({}))
  phone.computer.setLists([sampleProject({ id: 'shop' })], [...newest, old])
  await phone.start()
  root = createRoot(document.createElement('div'))
  // The async act lets the effect of useResetTabOfRemovedChat subscribe before a test changes any
  // list.
  await act(async () =>
    root.render(
      <ConnectionContext value={phone.connection}>
        <TabBar />
      </ConnectionContext>,
    ),
  )
  // The user opens the old chat.
  const { sessions } = await workspace().listSessions('shop', 'old', 0)
  // The hook only examines chats that were in the previous list. Without this step the old chat
  // would not be in it, and its removal could not be noticed.
  workspace().rememberSession(sessions[0]!)
})
afterEach(() => act(async () => root.unmount()))

test.each([
  ['deleted at the computer', () => reportThreads(...newest)],
  ['archived at the computer', () => reportThreads(...newest, { ...old, archivedAt: old.updatedAt })],
])('the Chat tab does not lead back to an old chat that was %s', async (_, remove) => {
  await remove()
  // The old chat is older than the listed ones, so its date proves nothing and the computer's live
  // threads decide.
  expect([...removedIds]).toEqual(['old'])
})

test.each([
  ['delete', () => workspace().deleteSession(row('old'))],
  ['archive', () => workspace().archiveSession('old')],
])('the Chat tab still leads back to a chat that the computer refused to %s', async (_, remove) => {
  phone.computer.link.respond('orchestration.dispatchCommand', () => {
    throw new TarnRpcError('No')
  })
  await expect(remove()).rejects.toThrow('No')
  // One comparison checks two things: the refused chat still has its row, and removedIds is empty,
  // since an extra id would make the array longer.
  expect([row('old').id, ...removedIds]).toEqual(['old'])
})

test('the Chat tab leads back to a new chat that the computer does not list yet, and to one that became old', async () => {
  void startChat()
  await phone.clock.advance(60_000)
  expect([phone.outgoing.outbox.messages.ofChat('new'), row('new')]).toEqual([[], undefined])
  await reportThreads(chat('new', '2026-01-02T00:00:00.000Z'), ...newest, old)
  // The new chat takes the first of 60 places and newer-0 to newer-58 take the rest, so newer-59
  // drops out. It still exists on the computer and must not count as removed.
  expect([row('new').id, row('newer-59')]).toEqual(['new', undefined])
  expect([...removedIds]).toEqual([])
})

test('a deleted chat is detected, but not a chat that is just too old for the list', () => {
  const row = (at: number) => ({ id: `c${at}`, updatedAt: at }) as SessionSummary
  // Builds rows from newest to oldest, without the upper bound: rows(10, 70) gives the 60 chats
  // c69 to c10.
  const rows = (from: number, to: number) => Array.from({ length: to - from }, (_, i) => row(to - 1 - i))
  const full = rows(10, 70)
  const isOnComputer = (id: string) => id === 'c10'
  // c70 pushes out c10. The 60th row is now c11, and 10 is not above 11, so isOnComputer is asked
  // and keeps c10.
  expect(removedChatIds(full, [row(70), ...full.slice(0, -1)], isOnComputer)).toEqual([])
  // A chat that waits for the user or is open comes after the newest ones, however old it is.
  expect(removedChatIds(full, [row(70), ...full.slice(0, -1), row(2)], isOnComputer)).toEqual([])
  expect(removedChatIds(full, [...full.filter(({ id }) => id !== 'c30'), row(9)], isOnComputer)).toEqual([
    'c30',
  ])
  // Four rows do not fill the list, so the age limit falls back to 0. The date of c0 is not above
  // it, and only isOnComputer reveals the removal.
  expect(removedChatIds(rows(0, 5), rows(1, 5), isOnComputer)).toEqual(['c0'])
})
