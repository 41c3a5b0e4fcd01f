// @vitest-environment happy-dom
import { act, Profiler } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ConnectionContext, type ConnectionValue } from '@/features/connection/useConnection'
import type { DoneHeaderItem, LiveHeaderItem, WorkPhase, WorkStep } from '@/tarn/conversation/types'
import { TranscriptViewChanges } from '../contexts'
import { button, chatActions, leave, pass, press, read, text } from '../testing/reader'
import { setCollapsedToolCalls } from './collapsedToolCalls'
import { FoldLine } from './FoldLine'
import { TodoRow, WorkLines } from './WorkLines'

vi.mock('expo-router', () => ({ router: { push: vi.fn() } }))

beforeEach(() => vi.useFakeTimers({ now: 1_000_000 }))
afterEach(() => {
  leave()
  vi.useRealTimers()
})

const step = (id: string, fields: Partial<WorkStep> = {}): WorkStep => ({
  id,
  label: id,
  action: 'tool',
  ...fields,
})
const phase = (...steps: WorkStep[]): WorkPhase => ({
  type: 'phase',
  id: 'phase',
  kind: 'run',
  title: '',
  steps,
})
const working = (fields: Partial<LiveHeaderItem> = {}): LiveHeaderItem => ({
  type: 'header',
  id: 'header',
  live: true,
  startedAt: Date.now(),
  lastEventAt: 0,
  workedMs: 7000,
  label: '',
  model: '',
  harness: '',
  entries: [],
  ...fields,
})
const status = () => document.querySelector('[data-testid=fold-line]')?.getAttribute('aria-label')

test('a working turn tells its time every second, and nothing beside that line is drawn again', async () => {
  const drawn = vi.fn()
  const tests = step('tests', { running: true })
  const task = step('build', { action: 'task', taskId: 'b', running: true, target: 'Build' })
  await read(
    <>
      <FoldLine item={working({ entries: [phase(tests, task)] })} />
      <Profiler id="beside" onRender={drawn}>
        <WorkLines item={{ type: 'work', id: 'work', live: false, phases: [phase(step('a'))] }} />
      </Profiler>
    </>,
  )
  expect(status()).toBe('Working… · build')
  await pass(3000)
  expect(status()).toBe('Working… · 3s · build')
  expect(text()).toContain('· 2 running')
  expect(drawn).toHaveBeenCalledOnce()
})

test('the time stands still while an approval waits, then counts from the start of the turn', async () => {
  const item = working()
  await read(<FoldLine item={{ ...item, waitingFor: 'approval' }} />)
  await pass(60_000)
  expect(status()).toBe('Awaiting approval · Worked for 7s')
  expect(text()).not.toContain('Running')
  await read(<FoldLine item={item} />)
  expect(status()).toBe('Working… · 1m')
})

test('work that was under way when the computer was last heard does not count on without it', async () => {
  const away = { connected: false } as ConnectionValue
  const nowhere = { subscribe: () => () => {}, value: () => away }
  const kept = working({ startedAt: Date.now() - 3_600_000, lastEventAt: Date.now() - 3_593_000 })
  await read(
    <ConnectionContext value={nowhere}>
      <FoldLine item={kept} />
    </ConnectionContext>,
  )
  await pass(60_000)
  expect(status()).toBe('Working… · 7s')
})

test('a line without steps opens nothing', async () => {
  await read(<FoldLine item={working()} />)
  document.querySelector<HTMLElement>('[data-testid=fold-line]')?.click()
  expect(document.querySelector('[data-testid=run-sheet]')).toBeNull()
})

test('who reads the steps of a turn goes on reading when it ends', async () => {
  const entries = [phase(step('Looked'))]
  const { startedAt, model, harness } = working()
  const done: DoneHeaderItem = {
    type: 'header',
    id: 'header',
    live: false,
    durationMs: 9000,
    summaryLine: 'Worked for 9s',
    ...{ startedAt, model, harness, entries },
  }
  await read(<FoldLine item={working({ entries })} />)
  await act(async () => document.querySelector<HTMLElement>('[data-testid=fold-line]')?.click())
  await read(<FoldLine item={done} />)
  await pass(1000)
  const sheet = document.querySelector('[data-testid=run-sheet]')
  expect(sheet?.textContent).toContain('Worked for 9s')
  expect(sheet?.textContent).toContain('Looked')
  // An answer on the way has parted the work.
  const earlier = { ...done, id: 'earlier', entries: [phase(step('Asked'))] }
  await read(<FoldLine item={done} turn={{ id: 'turn', items: [earlier, done], copyText: '' }} />)
  expect(sheet?.textContent).toMatch(/Asked.*Looked/)
})

test('a run opens its steps, a step its details, and its edits lead to the changes', async () => {
  const view = vi.fn()
  const steps = [step('Looked'), step('Edited', { additions: 12, output: 'ok' })]
  const lines = (
    <TranscriptViewChanges value={view}>
      <WorkLines item={{ type: 'work', id: 'work', live: false, phases: [phase(...steps)] }} />
    </TranscriptViewChanges>
  )
  await read(lines)
  expect(text()).toBe('Looked+12')
  await press('Looked')
  await press('Edited+12')
  expect(text()).toContain('Completed')
  expect(text()).toContain('Output')
  await press('Back')
  await press('View changes')
  expect(view).toHaveBeenCalledOnce()
  await pass(1000)
  expect(document.querySelector('[data-testid=run-sheet]')).toBeNull()
})

test('who wants to see every call has a line for each of a run', async () => {
  const steps = [step('Thought', { action: 'think' }), step('Looked'), step('Edited', { additions: 12 })]
  await read(<WorkLines item={{ type: 'work', id: 'work', live: false, phases: [phase(...steps)] }} />)
  const lines = () => [...document.querySelectorAll('[data-testid=run-line]')].map(line => line.textContent)
  expect(lines()).toHaveLength(1)
  await act(async () => setCollapsedToolCalls(false))
  expect(lines()).toEqual(['Looked', 'Edited+12'])
  await act(async () => setCollapsedToolCalls(true))
  expect(lines()).toHaveLength(1)
})

test('a command that failed on its own says so in its line', async () => {
  const run = (fields: Partial<WorkStep>) => (
    <WorkLines item={{ type: 'work', id: 'work', live: false, phases: [phase(step('a', fields))] }} />
  )
  await read(run({ action: 'run', command: 'npm test', failed: true }))
  expect(button('Ran npm test · Failed')).toBeDefined()
  await read(run({ action: 'run', command: 'cat a.md', failed: true }))
  expect(text()).toBe("Couldn't read a.md")
})

test('a message from another chat opens at once when it is all of a run, else from its list and back', async () => {
  const message = step('m', { message: { sender: 'Notes', body: 'Keep the order', at: 0 } })
  const run = (...steps: WorkStep[]) => (
    <WorkLines item={{ type: 'work', id: 'work', live: false, phases: [phase(...steps)] }} />
  )
  const shown = (sheet: string) => document.querySelector(`[data-testid=${sheet}]`) !== null
  await read(run(message))
  await press('Received message from Notes')
  expect([shown('message-sheet'), shown('run-sheet')]).toEqual([true, false])
  leave()
  await read(run(step('Looked'), message))
  await press('Looked')
  await press('Received message from Notes')
  await pass(1000)
  expect([shown('message-sheet'), shown('run-sheet')]).toEqual([true, false])
  await press('Close')
  await pass(1000)
  expect([shown('message-sheet'), shown('run-sheet')]).toEqual([false, true])
})

test('a plan shows how far it is, and its tasks when pressed', async () => {
  await read(
    <TodoRow
      tasks={[
        { task: 'Find it', status: 'completed' },
        { task: 'Mend it', status: 'inProgress' },
      ]}
    />,
  )
  expect(text()).toBe('Step 2 / 2')
  await press('Step 2 / 2')
  expect(text()).toBe('Step 2 / 2Find itMend it')
})

test('a turn that stands still is asked about after 45 seconds, and again after the user chose to wait', async () => {
  const actions = chatActions()
  const item = working({ lastEventAt: 1 })
  await read(<FoldLine item={item} />, actions)
  await pass(44_000)
  // News from the computer begins the wait anew.
  await read(<FoldLine item={{ ...item, lastEventAt: 2 }} />, actions)
  await pass(44_999)
  expect(button('Keep waiting')).toBeUndefined()
  await pass(1)
  expect(text()).toContain("Tarn hasn't responded yet…")
  expect(actions.delivery).toHaveBeenCalledOnce()
  expect(button('Try again')).toBeUndefined()
  await press('Keep waiting')
  expect(button('Keep waiting')).toBeUndefined()
  await pass(45_000)
  expect(actions.delivery).toHaveBeenCalledTimes(2)
  await press('Stop')
  expect(actions.stop).toHaveBeenCalledOnce()
  await read(<FoldLine item={{ ...item, lastEventAt: 2, waitingFor: 'question' }} />, actions)
  expect(button('Stop')).toBeUndefined()
})

test('time in which the phone was put away is no standing still', async () => {
  await read(<FoldLine item={working()} />, chatActions())
  await pass(44_000)
  const show = async (visibility: string) => {
    vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(visibility as DocumentVisibilityState)
    await act(async () => void document.dispatchEvent(new Event('visibilitychange')))
    await pass(1)
  }
  await show('hidden')
  await pass(600_000)
  await show('visible')
  await pass(44_000)
  expect(button('Stop')).toBeUndefined()
  await pass(1000)
  expect(button('Stop')).toBeDefined()
})

test('a message that never reached the agent can be sent again', async () => {
  const actions = chatActions({ delivery: async () => 'failed' })
  await read(<FoldLine item={working()} />, actions)
  await pass(45_000)
  expect(text()).toContain("Tarn couldn't start on this. Your message is kept.")
  await press('Retry')
  expect(actions.retry).toHaveBeenCalledWith(null, 'resend')
})
