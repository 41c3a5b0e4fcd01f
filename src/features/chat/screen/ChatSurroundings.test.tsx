// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { useFileOpener } from '@/features/markdown/contexts'
import { type Workspace, WorkspaceContext } from '@/features/sessions/useWorkspace'
import { ReplyBlock } from '@/features/transcript/rows/ReplyBlock'
import { connection, leave, read } from '@/features/transcript/testing/reader'
import type { Turn } from '@/tarn/conversation/types'
import { ChatSurroundings } from './ChatSurroundings'

/**
 * Vitest moves `vi.mock` above the imports. `vi.hoisted` moves `push` up as well, so it exists
 * when the mocked router is first used.
 */
const push = vi.hoisted(() => vi.fn())
vi.mock('expo-router', () => ({ router: {}, useRouter: () => ({ push }), usePathname: () => '/' }))
afterEach(leave)

let open: ReturnType<typeof useFileOpener>
/**
 * Renders nothing. It hands the opener from the context to the test, which can then open a file by
 * name without a link.
 */
function Reply() {
  open = useFileOpener()
  return null
}

test('a file opens from the folder that the agent works in, though it has only searched another one', async () => {
  const there = new Set(['out/rota.csv'])
  // Stands in for the computer: only 'out/rota.csv' exists and becomes '/shop/out/rota.csv'. Any
  // other path gives null at its own position, so the reply stays as long as the request.
  vi.spyOn(connection, 'command').mockImplementation((async (_: string, { paths }: { paths: string[] }) => ({
    paths: paths.map(path => (there.has(path) ? `/shop/${path}` : null)),
  })) as never)
  const turns = [{ id: 't', items: [], copyText: '', knownAbsolutePaths: ['/shop/src', '/shop/src/a.ts'] }]
  // One object for all reads: a hook that reads a store through `useSyncExternalStore` would
  // render without end if each read returned a new one.
  const value = { sessions: [] }
  const workspace = { subscribe: () => () => {}, value: () => value, turns: () => ({ turns }) }
  const readIn = (findFolder?: () => Promise<string>) =>
    read(
      <WorkspaceContext value={workspace as unknown as Workspace}>
        <ChatSurroundings sessionId="chat" projectId="shop" findFolder={findFolder}>
          <Reply />
          <ReplyBlock
            itemId="r"
            text="I searched /home/me: [the rota](out/rota.csv)"
            turn={turns[0] as Turn}
          />
        </ChatSurroundings>
      </WorkspaceContext>,
    )
  await readIn()
  // Each call is awaited in an `act` of its own, so the order of the pushes is fixed. The click on
  // the rendered link below adds the fourth.
  for (const name of ['out/rota.csv', 'lib/b.ts', 'a.ts']) await act(async () => open?.(name))
  await act(async () => document.querySelector<HTMLElement>('[role=link]')?.click())
  const opened = push.mock.calls.map(([{ params }]) => params.path)
  // 'lib/b.ts' is unknown and is joined to the known folder '/shop/src', while 'a.ts' matches a
  // path that the turn already knows.
  expect(opened).toEqual(['out/rota.csv', '/shop/src/lib/b.ts', '/shop/src/a.ts', 'out/rota.csv'])

  // A Tarnbot works in a folder of its own: a namesake in its project is another file.
  await readIn(async () => 'shop')
  await act(async () => open?.('out/rota.csv'))
  expect(push.mock.lastCall?.[0].params.path).toBe('/shop/src/out/rota.csv')
})
