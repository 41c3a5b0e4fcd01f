// @vitest-environment happy-dom
import { act, Profiler } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { TranscriptTurn } from '@/features/transcript/TranscriptTurn'
import {
  findButton,
  pageText,
  pressButton,
  renderRows,
  unmount,
} from '@/features/transcript/testing/renderRows'
import { UserMessageFooterContext } from '@/features/transcript/transcriptContexts'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import type { HubWorkLine } from '@/tarn/hubs/hubWorkerRows'
import type { Thread } from '@/tarn/live/projectAndThreadRecords'
import { HubWorkerAgentStore } from './hubWorkerAgentStore'
import { ProjectWorkLines, ProjectWorkLinesContext } from './ProjectWorkLines'

vi.mock('expo-router', () => ({ router: { push: vi.fn() } }))
afterEach(unmount)

type LinesByMessage = Record<string, HubWorkLine[]>

/**
 * To make a line without a chat, pass `''`. Passing `undefined` would apply the default and use
 * `id` as the chat.
 */
const line = (id: string, state: string, workerThreadId: string | undefined = id): HubWorkLine => ({
  id,
  title: `Worker ${id}`,
  state,
  workerThreadId,
})
/**
 * The message has the same id as its turn, so the keys of `LinesByMessage` and the ids that the
 * profilers report can be compared directly.
 */
const turn = (id: string): Turn => ({
  id,
  items: [{ type: 'user', id, text: `Message ${id}`, at: 0 }],
  copyText: '',
})
const noop = () => {}

/**
 * Renders a chat with these turns. `changeLines` changes the lines and returns the ids of the turns that re-rendered.
 */
async function renderChat(
  turns: readonly Turn[],
  linesByMessage: LinesByMessage,
  onOpen: (line: HubWorkLine) => void = noop,
) {
  // The store's loader reads this object in each request, so a test can change the next response
  // through `told`, or make requests fail through `away`.
  const computer = { told: linesByMessage, away: false }
  const workerStore = new HubWorkerAgentStore(
    async () => {
      if (computer.away) throw new Error('The connection to Tarn dropped. Try again.')
      // Each response consists of new arrays, as if it came over the network. If `told` were
      // returned itself, unchanged lines would be identical anyway, and the test couldn't show
      // that the store compares their contents.
      return structuredClone(computer.told)
    },
    () => undefined,
  )
  // The lines are loaded before the first render, so they are already there when the messages
  // appear.
  await workerStore.refresh('chat')
  const renderedIds = new Set<string>()
  await renderRows(
    <ProjectWorkLinesContext value={{ workerStore, open: onOpen }}>
      <UserMessageFooterContext value={ProjectWorkLines}>
        {turns.map(each => (
          <Profiler key={each.id} id={each.id} onRender={id => renderedIds.add(id)}>
            <TranscriptTurn turn={each} onError={noop} />
          </Profiler>
        ))}
      </UserMessageFooterContext>
    </ProjectWorkLinesContext>,
  )
  return {
    computer,
    async changeLines(next: LinesByMessage) {
      computer.told = next
      // Forgets the first render, so that only messages rendered because of this refresh are
      // returned.
      renderedIds.clear()
      await act(() => workerStore.refresh('chat'))
      return [...renderedIds]
    },
  }
}

test('a new work line re-renders only its own message', async () => {
  const turns = Array.from({ length: 60 }, (_, at) => turn(`${at}`))
  const linesByMessage: LinesByMessage = Object.fromEntries(
    turns.map(({ id }) => [id, [line(`a${id}`, 'working')]]),
  )
  const { changeLines } = await renderChat(turns, linesByMessage)
  // The response is equal but newly copied. The store notifies its listeners, yet each message
  // gets its previous array back and none renders.
  expect(await changeLines(linesByMessage)).toEqual([])
  const more = { ...linesByMessage, 40: [line('a40', 'working'), line('b40', 'starting')] }
  expect(await changeLines(more)).toEqual(['40'])
  expect(pageText()).toContain('2 threads')
  // `more` is spread so that message 40 keeps its two lines. Without it, 40 would change back and
  // be reported as well.
  expect(await changeLines({ ...more, 7: [line('a7', 'completed')] })).toEqual(['7'])
})

test('several workers can be expanded, and each one opens its chat if it has one', async () => {
  const opened = vi.fn()
  // The second worker has a state without a label and no chat.
  const { changeLines, computer } = await renderChat(
    [turn('m')],
    { m: [line('one', 'waiting'), line('two', 'in orbit', '')] },
    opened,
  )
  expect(pageText()).not.toContain('Worker')
  await pressButton('2 threads')
  expect(findButton('2 threads')?.getAttribute('aria-expanded')).toBe('true')
  expect(pageText()).toContain('Worker oneWaiting on you')
  const [one, two] = document.querySelectorAll<HTMLElement>('[role=link]')
  // The line without a chat is clicked first. If it weren't disabled, 'two' would come first in
  // the recorded calls.
  await act(async () => [two, one].map(each => each?.click()))
  expect(opened.mock.calls.map(([each]) => each.id)).toEqual(['one'])

  // The list stays expanded when the workers' states change, and keeps its lines when the connection is lost.
  await changeLines({ m: [line('one', 'working'), line('two', 'failed')] })
  expect(pageText()).toContain('Worker oneIn progressWorker twoFailed')
  computer.away = true
  // If this request succeeded, the empty response would remove all lines. It fails, so the store
  // keeps the old ones.
  await changeLines({})
  expect(pageText()).toContain('Worker twoFailed')
})

test("a worker's state is loaded again if the list of chats arrives after the hub has reported the change", async () => {
  const at = '2027-01-01T10:00:00Z'
  const latestTurn = { turnId: 'turn', state: 'running', requestedAt: at, completedAt: null as string | null }
  const thread = { id: 'one', createdAt: at, updatedAt: at, latestTurn } as Thread
  const threads = new Map([['one', thread]])
  // The state is derived from the same map that the store searches, so a reload after the map has
  // changed gives the new state.
  const load = vi.fn(async () => ({
    m: [line('one', threads.get('one')?.latestTurn?.completedAt ? 'completed' : 'working')],
  }))
  const store = new HubWorkerAgentStore(load, id => threads.get(id))
  await store.refresh('chat')
  // The list changes with every step of an agent. That alone must not cause a request.
  threads.set('one', { ...thread, updatedAt: '2027-01-01T10:00:05Z' })
  // The new `updatedAt` doesn't alter the text that the store compares: whether the chat is busy,
  // what it asks of the user and when it was archived.
  store.refreshIfWorkerChatsChanged('chat')
  expect(load).toHaveBeenCalledTimes(1)

  // The finished turn makes the worker no longer busy, so the text differs and a second request
  // follows. The call doesn't return its promise, hence the `waitFor`.
  threads.set('one', { ...thread, latestTurn: { ...latestTurn, state: 'completed', completedAt: at } })
  store.refreshIfWorkerChatsChanged('chat')
  await vi.waitFor(() => expect(store.workersStartedBy('m')).toEqual([line('one', 'completed')]))
  // The reload has recorded the new text together with the new lines, so the same list causes no
  // third request.
  store.refreshIfWorkerChatsChanged('chat')
  expect(load).toHaveBeenCalledTimes(2)
})

test('outside a hub, nothing is added below a message', async () => {
  // The same turn is rendered without and then with the footer. `ProjectWorkLinesContext` has no
  // provider here, so the footer must leave the HTML unchanged, without even an empty container.
  const alone = <TranscriptTurn turn={turn('m')} onError={noop} />
  await renderRows(alone)
  const before = document.body.innerHTML
  await renderRows(<UserMessageFooterContext value={ProjectWorkLines}>{alone}</UserMessageFooterContext>)
  expect(document.body.innerHTML).toBe(before)
})
