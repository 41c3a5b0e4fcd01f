// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { useFileOpener } from '@/features/markdown/markdownContexts'
import { type ObservableWorkspace, WorkspaceContext } from '@/features/sessions/useWorkspace'
import { ReplyBlock } from '@/features/transcript/rows/ReplyBlock'
import { TranscriptTurn } from '@/features/transcript/TranscriptTurn'
import { connection, renderRows, unmount } from '@/features/transcript/testing/renderRows'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import { referencedFiles } from '@/tarn/files/referencedFiles'
import { TranscriptProviders } from './TranscriptProviders'

/**
 * `vi.mock` is moved above the imports, so its factory can only use variables that exist by then.
 * `vi.hoisted` creates `push` early enough for that.
 */
const push = vi.hoisted(() => vi.fn())
vi.mock('expo-router', () => ({ router: { push }, usePathname: () => '/' }))
afterEach(unmount)

/**
 * Reply stores the opener from the context here on each render, so the test can call it without a
 * link to click.
 */
let open: ReturnType<typeof useFileOpener>
function Reply() {
  open = useFileOpener()
  return null
}

// Covers both ways to open a file: a direct call of the context's opener, which knows only the
// chat's turns, and a click on a link, which also has the text around it.
test('a file name in a reply opens at once, in the folder that it most likely refers to', async () => {
  const turns = [{ id: 't', items: [], copyText: '', knownAbsolutePaths: ['/shop/src', '/shop/src/a.ts'] }]
  // Created once, so each `value()` call returns the same object. A new object per call would look
  // like a changed workspace to a reader that compares by identity.
  const value = { sessions: [] }
  const workspace = { subscribe: () => () => {}, value: () => value, turns: () => ({ turns }) }
  await renderRows(
    <WorkspaceContext value={workspace as unknown as ObservableWorkspace}>
      <TranscriptProviders sessionId="chat" projectId="shop">
        <Reply />
        <ReplyBlock
          itemId="r"
          text="I searched /home/me: [the rota](out/rota.csv:3)"
          turn={turns[0] as Turn}
        />
      </TranscriptProviders>
    </WorkspaceContext>,
  )
  // Neither call passes a line or a text. `a.ts` matches a known file, while `out/rota.csv`
  // matches none and is expected below the known folder `/shop/src`.
  for (const name of ['out/rota.csv', 'a.ts']) await act(async () => open?.(name))
  // The reply's own text names `/home/me`, so the same `out/rota.csv` is now expected in that
  // folder instead of `/shop/src`. The suffix `:3` becomes the route parameter `line`, as a
  // string.
  await act(async () => document.querySelector<HTMLElement>('[role=link]')?.click())
  const chatParams = { projectId: 'shop', threadId: 'chat' }
  expect(push.mock.calls.map(([{ params }]) => params)).toEqual([
    { ...chatParams, path: '/shop/src/out/rota.csv', named: 'out/rota.csv' },
    { ...chatParams, path: '/shop/src/a.ts', named: 'a.ts' },
    { ...chatParams, path: '/home/me/out/rota.csv', named: 'out/rota.csv', line: '3' },
  ])
})

test("a link to another chat's output opens the file of that chat", async () => {
  // All tests in this file share the one `push` mock, so calls from earlier tests would otherwise
  // be counted here.
  push.mockClear()
  // The query names the chat and the file, and the fragment `#L3` names the line.
  const text = '[the report](/api/thread-output?threadId=worker&file=report.md#L3)'
  const item = { type: 'text' as const, id: 'r', text, fileScope: {} }
  // The open chat knows a file with the same name. The expected parameters still hold the bare
  // `report.md` with the thread `worker`, so this path must not be used.
  const knownAbsolutePaths = ['/shop/report.md']
  await renderChat('coordinator', () => [{ id: 't', items: [item], copyText: '', knownAbsolutePaths }])
  await act(async () => document.querySelector<HTMLElement>('[role=link]')?.click())
  // `toEqual` ignores undefined properties but rejects additional defined ones, so this also
  // checks that no `projectId` of the open chat is sent.
  expect(push.mock.calls.map(([{ params }]) => params)).toEqual([
    { path: 'report.md', threadId: 'worker', line: '3' },
  ])
})

test("sends both the name and the guessed path, so that a file with this name in the chat's folder takes precedence", async () => {
  const requests: unknown[] = []
  // Returns the question itself, so the `paths` of the reply are the names that were asked about.
  vi.spyOn(connection, 'command').mockImplementation((async (_: string, question: { paths: string[] }) => {
    requests.push(question)
    return question
  }) as never)
  push.mockClear()
  // Mentions `README.md` twice by name and once within an absolute path. That absolute path is the
  // only source for the guess, because the turn itself knows just the folder `/shop`.
  const text =
    'I brought [it](README.md) up to date, in the style of /home/me/logbook/README.md. See `README.md`.'
  const turn: Turn = {
    id: 't',
    items: [{ type: 'text', id: 'r', text, fileScope: {} }],
    copyText: '',
    knownAbsolutePaths: ['/shop'],
  }
  await renderChat('spoken of', () => [turn])
  await act(async () => document.querySelector<HTMLElement>('[role=link]')?.click())
  const expectedFile = { path: '/home/me/logbook/README.md', named: 'README.md' }
  expect(push.mock.calls.map(([{ params }]) => params)).toMatchObject([expectedFile])
  // `toMatchObject` compares array lengths too, so there must be exactly one request with one
  // name, although the text mentions `README.md` twice.
  expect(requests).toMatchObject([{ paths: [expectedFile.named], guesses: [expectedFile.path] }])
  // The list of referenced files must agree with the link: one entry, with the same path and name.
  expect(referencedFiles(text, turn).map(({ ref }) => ref)).toMatchObject([expectedFile])
})

/** Takes a function instead of the turns, because a chat can continue while it is open. */
const renderChat = (sessionId: string, currentTurns: () => readonly Turn[]) => {
  const value = { sessions: [] }
  const workspace = {
    subscribe: () => () => {},
    value: () => value,
    // Calls the function on each read, so a name that is resolved after rendering sees the turns
    // of that moment. The rows below keep the turns from the time of the render.
    turns: () => ({ turns: currentTurns() }),
  }
  return renderRows(
    <WorkspaceContext value={workspace as unknown as ObservableWorkspace}>
      <TranscriptProviders sessionId={sessionId} projectId="shop">
        {currentTurns().map(turn => (
          <TranscriptTurn key={turn.id} turn={turn} onError={() => {}} />
        ))}
      </TranscriptProviders>
    </WorkspaceContext>,
  )
}

test('a file name refers to the file of its own turn, even if another turn or chat has a file with the same name', async () => {
  vi.spyOn(connection, 'command').mockImplementation((async (_: string, { paths }: { paths: string[] }) => ({
    paths,
  })) as never)
  push.mockClear()
  // Each text has the name twice, once as code and once as a link, so a turn yields two links. The
  // folder also serves as the turn's id, which keeps the ids distinct across both chats.
  const createTurnIn = (folder: string): Turn => ({
    id: folder,
    items: [
      {
        type: 'text',
        id: `${folder}:text`,
        text: 'It is all in `notes.md`: [read it](notes.md).',
        fileScope: {},
      },
    ],
    copyText: '',
    knownAbsolutePaths: [`/shop/${folder}/notes.md`],
  })
  const chats: Record<string, Turn[]> = {
    one: [createTurnIn('a'), createTurnIn('b')],
    two: [createTurnIn('c')],
  }
  // Clicks the links of one chat before it renders the next, so the pushes arrive in the order of
  // the folders.
  for (const [chat, turns] of Object.entries(chats)) {
    await renderChat(chat, () => turns)
    for (const link of document.querySelectorAll<HTMLElement>('[role=link]'))
      await act(async () => link.click())
  }
  // Two links for each of the three turns give six paths: a, a, b, b, c, c.
  const opened = ['a', 'b', 'c'].flatMap(folder => [`/shop/${folder}/notes.md`, `/shop/${folder}/notes.md`])
  expect(push.mock.calls.map(([{ params }]) => params.path)).toEqual(opened)
})

test.each(['before it writes it', 'while the computer still looks'])(
  'a file name that a turn mentions %s refers to the new file, not to an older one with the same name',
  async when => {
    // Holds back the computer's reply. In the first case it is resolved up front, so the name is
    // looked up while only the older file is known. In the second case the reply arrives after the
    // turns have changed.
    const responseReady = Promise.withResolvers<void>()
    if (when === 'before it writes it') responseReady.resolve()
    vi.spyOn(connection, 'command').mockImplementation((async (_: string, { paths }: { paths: string[] }) => {
      await responseReady.promise
      return { paths }
    }) as never)
    push.mockClear()
    // Sets no `completedAt`, so the turn counts as running and a name in it may still come to mean
    // another file. Item ids depend on the position, so the first text keeps its id when the turn
    // grows.
    const createTurn = (id: string, ...texts: string[]): Turn => ({
      id,
      items: texts.map((text, at) => ({ type: 'text', id: `${id}:${at}`, text, fileScope: {} })),
      copyText: '',
    })
    // The only known `notes.md` at the first render, so the new turn's mention can at first
    // resolve only to this older file.
    const before = {
      ...createTurn('before', 'See `notes.md`.'),
      knownAbsolutePaths: ['/shop/before/notes.md'],
    }
    const announced = 'I will write `notes.md` now.'
    const finishedTurn = createTurn('now', announced, 'Done: `notes.md` is there.')
    let turns = [before, createTurn('now', announced)]
    // The case name doubles as the session id. File checks are cached by computer, session and
    // turn, so the two cases don't share results.
    await renderChat(when, () => turns)
    // Replaces the array before the reply is released. The closure passed to `renderChat` reads
    // the variable, so even the providers from the first render see the new turns.
    turns = [before, { ...finishedTurn, knownAbsolutePaths: ['/shop/now/notes.md'] }]
    // Has no effect in the first case, where the promise is already resolved.
    await act(async () => responseReady.resolve())
    await renderChat(when, () => turns)
    // The last link is the one in the text that the turn added at its end.
    await act(async () => [...document.querySelectorAll<HTMLElement>('[role=link]')].at(-1)?.click())
    expect(push.mock.calls.map(([{ params }]) => params.path)).toEqual(['/shop/now/notes.md'])
  },
)
