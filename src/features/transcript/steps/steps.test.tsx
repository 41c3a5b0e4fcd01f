// @vitest-environment happy-dom
import { act, Profiler } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ConnectionContext, type ConnectionValue } from '@/features/connection/useConnection'
import type {
  DoneTurnHeaderItem,
  LiveTurnHeaderItem,
  ToolCallGroup,
  WorkStep,
} from '@/tarn/conversation/conversationTypes'
import {
  advanceTime,
  createChatActions,
  findButton,
  pageText,
  pressButton,
  renderRows,
  unmount,
} from '../testing/renderRows'
import { TranscriptViewChanges } from '../transcriptContexts'
import { setToolCallsCollapsed } from './collapseToolCallsPreference'
import { FoldLine } from './FoldLine'
import { TodoRow, WorkLines } from './WorkLines'

// Renders the status line of a turn, the lines of its tool calls and the task list into a
// simulated page, then checks the text, labels and sheets that result. The fixtures build the
// smallest valid items and take overrides for what a test is about. Time moves only through
// `advanceTime`, because the clock is fake. Repeated `renderRows` calls within a test update the
// same tree, so an open sheet or a running wait carries over until `unmount`.
vi.mock('expo-router', () => ({ router: { push: vi.fn() } }))

beforeEach(() => vi.useFakeTimers({ now: 1_000_000 }))
// Unmounting comes first, so that effects clear their intervals while the fake clock that created
// them is still installed.
afterEach(() => {
  unmount()
  vi.useRealTimers()
})

/**
 * The id doubles as the label, so the name given to a step is also the text that a test looks for.
 * `fields` is spread last and can replace either one.
 */
const step = (id: string, fields: Partial<WorkStep> = {}): WorkStep => ({
  id,
  label: id,
  action: 'tool',
  ...fields,
})
const phase = (...steps: WorkStep[]): ToolCallGroup => ({
  type: 'phase',
  id: 'phase',
  kind: 'run',
  title: '',
  steps,
})
/**
 * Both times are read when the header is created, not when it is rendered. A test that advances
 * the clock must pass a new `lastEventAt` if the item should look recent.
 */
const createLiveHeader = (fields: Partial<LiveTurnHeaderItem> = {}): LiveTurnHeaderItem => ({
  type: 'header',
  id: 'header',
  live: true,
  startedAt: Date.now(),
  lastEventAt: Date.now(),
  workedMs: 0,
  label: '',
  model: '',
  harness: '',
  entries: [],
  ...fields,
})
/**
 * Queries the page on each call, so it gives the label after the latest render, or undefined if
 * there is no status line.
 */
const status = () => document.querySelector('[data-testid=fold-line]')?.getAttribute('aria-label')

test('the status line of a running turn counts the seconds without rendering other rows again', async () => {
  const onRender = vi.fn()
  const tests = step('tests', { running: true })
  const task = step('build', { action: 'task', taskId: 'b', running: true, target: 'Build' })
  await renderRows(
    <>
      <FoldLine item={createLiveHeader({ entries: [phase(tests, task)] })} />
      <Profiler id="beside" onRender={onRender}>
        <WorkLines item={{ type: 'work', id: 'work', live: false, phases: [phase(step('a'))] }} />
      </Profiler>
    </>,
  )
  expect(status()).toBe('Working… · build')
  await advanceTime(3000)
  expect(status()).toBe('Working… · 3s · build')
  expect(pageText()).toContain('· 2 running')
  // The one call is the first render. A second would mean that the ticks of the status line had
  // also rendered the work beside it.
  expect(onRender).toHaveBeenCalledOnce()
})

test('the time stops while an approval is pending, then continues', async () => {
  const item = createLiveHeader({ workedMs: 7000 })
  await renderRows(<FoldLine item={{ ...item, waitingFor: 'approval' }} />)
  await advanceTime(60_000)
  expect(status()).toBe('Awaiting approval · Worked for 7s')
  expect(pageText()).not.toContain('Running')
  // The clock is now at 1,060,000, and the new `lastEventAt` matches it. The label therefore
  // resumes at the 7 seconds of `workedMs`, not at 67.
  await renderRows(<FoldLine item={{ ...item, lastEventAt: Date.now() }} />)
  expect(status()).toBe('Working… · 7s')
})

test("the time of a running turn doesn't continue while the computer is unreachable", async () => {
  const away = { connected: false } as ConnectionValue
  const nowhere = { subscribe: () => () => {}, value: () => away }
  // The last event is already 60 seconds old, and another 60 pass below. Neither minute may be
  // added to the 7 seconds that were worked.
  const item = createLiveHeader({ lastEventAt: Date.now() - 60_000, workedMs: 7000 })
  // This inner provider is nearer to the row than the connected one from `renderRows`, so its
  // value wins.
  await renderRows(
    <ConnectionContext value={nowhere}>
      <FoldLine item={item} />
    </ConnectionContext>,
  )
  await advanceTime(60_000)
  expect(status()).toBe('Working… · 7s')
})

test('pressing a status line without steps opens nothing', async () => {
  await renderRows(<FoldLine item={createLiveHeader()} />)
  document.querySelector<HTMLElement>('[data-testid=fold-line]')?.click()
  expect(document.querySelector('[data-testid=run-sheet]')).toBeNull()
})

test('the sheet with the steps of a turn stays open when the turn ends', async () => {
  const entries = [phase(step('Looked'))]
  const { startedAt, model, harness } = createLiveHeader()
  const done: DoneTurnHeaderItem = {
    type: 'header',
    id: 'header',
    live: false,
    durationMs: 9000,
    summaryLine: 'Worked for 9s',
    ...{ startedAt, model, harness, entries },
  }
  await renderRows(<FoldLine item={createLiveHeader({ entries })} />)
  await act(async () => document.querySelector<HTMLElement>('[data-testid=fold-line]')?.click())
  // The live and the finished header take the same place in the same root, so React updates the
  // mounted row and its open sheet instead of replacing them.
  await renderRows(<FoldLine item={done} />)
  await advanceTime(1000)
  const sheet = document.querySelector('[data-testid=run-sheet]')
  expect(sheet?.textContent).toContain('Worked for 9s')
  expect(sheet?.textContent).toContain('Looked')
  // An interim reply has split the work into two items.
  const earlier = { ...done, id: 'earlier', entries: [phase(step('Asked'))] }
  // `sheet` isn't queried again. It must still be the same element after this render, now listing
  // the steps of both items in the order of `items`.
  await renderRows(<FoldLine item={done} turn={{ id: 'turn', items: [earlier, done], copyText: '' }} />)
  expect(sheet?.textContent).toMatch(/Asked.*Looked/)
})

test('a group of tool calls opens its steps, a step opens its details, and edits link to the changes', async () => {
  const view = vi.fn()
  const steps = [step('Looked'), step('Edited', { additions: 12, output: 'ok' })]
  const lines = (
    <TranscriptViewChanges value={view}>
      <WorkLines item={{ type: 'work', id: 'work', live: false, phases: [phase(...steps)] }} />
    </TranscriptViewChanges>
  )
  await renderRows(lines)
  // The closed group shows the label of its first step and the additions of its second, joined
  // because `textContent` puts nothing between elements.
  expect(pageText()).toBe('Looked+12')
  await pressButton('Looked')
  await pressButton('Edited+12')
  expect(pageText()).toContain('Completed')
  expect(pageText()).toContain('Output')
  await pressButton('Back')
  await pressButton('View changes')
  expect(view).toHaveBeenCalledOnce()
  // Gives the sheet time to close before the test checks that it is gone.
  await advanceTime(1000)
  expect(document.querySelector('[data-testid=run-sheet]')).toBeNull()
})

test("each tool call has its own line if the user doesn't want them collapsed", async () => {
  // The thinking step isn't a call. Of these three steps, two calls remain, which is the minimum
  // for splitting a group.
  const steps = [step('Thought', { action: 'think' }), step('Looked'), step('Edited', { additions: 12 })]
  await renderRows(<WorkLines item={{ type: 'work', id: 'work', live: false, phases: [phase(...steps)] }} />)
  const lines = () => [...document.querySelectorAll('[data-testid=run-line]')].map(line => line.textContent)
  expect(lines()).toHaveLength(1)
  // The rows aren't rendered again by the test. They must follow the preference themselves, and
  // `act` applies that update before the next check.
  await act(async () => setToolCallsCollapsed(false))
  expect(lines()).toEqual(['Looked', 'Edited+12'])
  // This also puts back the initial value, which matters because the preference is shared by the
  // tests in this module.
  await act(async () => setToolCallsCollapsed(true))
  expect(lines()).toHaveLength(1)
})

test('the line of a single failed command says that it has failed', async () => {
  const run = (fields: Partial<WorkStep>) => (
    <WorkLines item={{ type: 'work', id: 'work', live: false, phases: [phase(step('a', fields))] }} />
  )
  await renderRows(run({ action: 'run', command: 'npm test', failed: true }))
  expect(findButton('Ran npm test · Failed')).toBeDefined()
  await renderRows(run({ action: 'run', command: 'cat a.md', failed: true }))
  expect(pageText()).toBe("Couldn't read a.md")
})

test('a message from another chat opens directly if it is the only step, and otherwise from the list of steps', async () => {
  const message = step('m', { message: { sender: 'Notes', body: 'Keep the order', at: 0 } })
  const run = (...steps: WorkStep[]) => (
    <WorkLines item={{ type: 'work', id: 'work', live: false, phases: [phase(...steps)] }} />
  )
  const isShown = (sheet: string) => document.querySelector(`[data-testid=${sheet}]`) !== null
  await renderRows(run(message))
  await pressButton('Received message from Notes')
  expect([isShown('message-sheet'), isShown('run-sheet')]).toEqual([true, false])
  // Removes the open message sheet and the root, so the second case starts from an empty page.
  unmount()
  await renderRows(run(step('Looked'), message))
  await pressButton('Looked')
  await pressButton('Received message from Notes')
  await advanceTime(1000)
  expect([isShown('message-sheet'), isShown('run-sheet')]).toEqual([true, false])
  await pressButton('Close')
  await advanceTime(1000)
  // Closing the message leads back to the list of steps from which it was opened.
  expect([isShown('message-sheet'), isShown('run-sheet')]).toEqual([false, true])
})

test('a plan shows its progress, and also its tasks after a press', async () => {
  await renderRows(
    <TodoRow
      tasks={[
        { task: 'Find it', status: 'completed' },
        { task: 'Mend it', status: 'inProgress' },
      ]}
    />,
  )
  // One task is completed and one is in progress, so the line says 2, not the number of completed
  // tasks.
  expect(pageText()).toBe('Step 2 / 2')
  await pressButton('Step 2 / 2')
  expect(pageText()).toBe('Step 2 / 2Find itMend it')
  const readAloud = [...document.querySelectorAll('[role=group]')].map(row => row.getAttribute('aria-label'))
  expect(readAloud).toEqual(['Find it, Done', 'Mend it, In progress'])
})

test('after 45 seconds without progress, the user is asked what to do, and again after choosing to wait', async () => {
  const actions = createChatActions()
  // The values 1 and 2 lie far behind the clock, which starts at 1,000,000, yet no question
  // appears at once. The wait runs from the moment the value changes, not from the time it holds.
  const item = createLiveHeader({ lastEventAt: 1 })
  await renderRows(<FoldLine item={item} />, actions)
  await advanceTime(44_000)
  // An update from the computer restarts the wait.
  await renderRows(<FoldLine item={{ ...item, lastEventAt: 2 }} />, actions)
  // By now 88,999 ms have passed since the first render, but only 44,999 since the update, one
  // short of the limit.
  await advanceTime(44_999)
  expect(findButton('Keep waiting')).toBeUndefined()
  await advanceTime(1)
  expect(pageText()).toContain("Tarn hasn't responded yet…")
  expect(actions.delivery).toHaveBeenCalledOnce()
  // `delivery` answers "ok" here, so the message did arrive and there is no offer to send it
  // again.
  expect(findButton('Try again')).toBeUndefined()
  await pressButton('Keep waiting')
  expect(findButton('Keep waiting')).toBeUndefined()
  // Choosing to wait starts another full 45 seconds, after which the delivery is checked a second
  // time.
  await advanceTime(45_000)
  expect(actions.delivery).toHaveBeenCalledTimes(2)
  await pressButton('Stop')
  expect(actions.stop).toHaveBeenCalledOnce()
  await renderRows(<FoldLine item={{ ...item, lastEventAt: 2, waitingFor: 'question' }} />, actions)
  expect(findButton('Stop')).toBeUndefined()
})

test("the time that the app spends in the background doesn't count as time without progress", async () => {
  await renderRows(<FoldLine item={createLiveHeader()} />, createChatActions())
  await advanceTime(44_000)
  const show = async (visibility: string) => {
    vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(visibility as DocumentVisibilityState)
    await act(async () => void document.dispatchEvent(new Event('visibilitychange')))
    await advanceTime(1)
  }
  await show('hidden')
  await advanceTime(600_000)
  await show('visible')
  // After the return, 1 + 44,000 ms have passed, still under 45,000. Had the 44 seconds before
  // hiding been kept, the question would have appeared about a second after the return.
  await advanceTime(44_000)
  expect(findButton('Stop')).toBeUndefined()
  await advanceTime(1000)
  expect(findButton('Stop')).toBeDefined()
})

test('a message that never reached the agent can be sent again', async () => {
  const actions = createChatActions({ delivery: async () => 'failed' })
  await renderRows(<FoldLine item={createLiveHeader()} />, actions)
  await advanceTime(45_000)
  expect(pageText()).toContain("Tarn couldn't start on this. Your message is kept.")
  await pressButton('Retry')
  // The agent never received the message, so the retry is a "resend" rather than a "continue", and
  // there is no turn id to pass.
  expect(actions.retry).toHaveBeenCalledWith(null, 'resend')
})
