// @vitest-environment happy-dom
import { act, Profiler } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { UnderUserMessage } from '@/features/transcript/contexts'
import { TranscriptTurn } from '@/features/transcript/TranscriptTurn'
import { button, leave, press, read, text } from '@/features/transcript/testing/reader'
import type { Turn } from '@/tarn/conversation/types'
import type { HubWorkLine } from '@/tarn/hubs/workLines'
import { KnownLines } from './knownLines'
import { ProjectWorkLines, ProjectWorkLinesContext } from './ProjectWorkLines'

vi.mock('expo-router', () => ({ router: { push: vi.fn() } }))
afterEach(leave)

type Told = Record<string, HubWorkLine[]>

const line = (id: string, state: string, workerThreadId: string | undefined = id): HubWorkLine => ({
  id,
  title: `Worker ${id}`,
  state,
  workerThreadId,
})
const turn = (id: string): Turn => ({
  id,
  items: [{ type: 'user', id, text: `Message ${id}`, at: 0 }],
  copyText: '',
})
const never = () => {}

/** A chat of as many messages, and which of its turns were drawn since it was last asked. */
async function open(turns: readonly Turn[], told: Told, opened: (line: HubWorkLine) => void = never) {
  const computer = { told, away: false }
  const lines = new KnownLines(async () => {
    if (computer.away) throw new Error('The connection to Tarn dropped. Try again.')
    return structuredClone(computer.told)
  })
  await lines.refresh('chat')
  const drawn = new Set<string>()
  await read(
    <ProjectWorkLinesContext value={{ lines, open: opened }}>
      <UnderUserMessage value={ProjectWorkLines}>
        {turns.map(each => (
          <Profiler key={each.id} id={each.id} onRender={id => drawn.add(id)}>
            <TranscriptTurn turn={each} onError={never} />
          </Profiler>
        ))}
      </UnderUserMessage>
    </ProjectWorkLinesContext>,
  )
  return {
    computer,
    async tell(next: Told) {
      computer.told = next
      drawn.clear()
      await act(() => lines.refresh('chat'))
      return [...drawn]
    },
  }
}

test('a new work line draws its own message again, and no other', async () => {
  const turns = Array.from({ length: 60 }, (_, at) => turn(`${at}`))
  const told: Told = Object.fromEntries(turns.map(({ id }) => [id, [line(`a${id}`, 'working')]]))
  const { tell } = await open(turns, told)
  expect(await tell(told)).toEqual([])
  const more = { ...told, 40: [line('a40', 'working'), line('b40', 'starting')] }
  expect(await tell(more)).toEqual(['40'])
  expect(text()).toContain('2 threads')
  expect(await tell({ ...more, 7: [line('a7', 'completed')] })).toEqual(['7'])
})

test('several workers unfold, and each leads to its chat if it has one', async () => {
  const opened = vi.fn()
  const { tell, computer } = await open(
    [turn('m')],
    { m: [line('one', 'waiting'), line('two', 'in orbit', '')] },
    opened,
  )
  expect(text()).not.toContain('Worker')
  await press('2 threads')
  expect(button('2 threads')?.getAttribute('aria-expanded')).toBe('true')
  expect(text()).toContain('Worker oneWaiting on you')
  const [one, two] = document.querySelectorAll<HTMLElement>('[role=link]')
  await act(async () => [two, one].map(each => each?.click()))
  expect(opened.mock.calls.map(([each]) => each.id)).toEqual(['one'])

  // What was unfolded stays so as they go on, and a lost link takes nothing away.
  await tell({ m: [line('one', 'working'), line('two', 'failed')] })
  expect(text()).toContain('Worker oneIn progressWorker twoFailed')
  computer.away = true
  await tell({})
  expect(text()).toContain('Worker twoFailed')
})

test('outside of a hub nothing stands under a message', async () => {
  const alone = <TranscriptTurn turn={turn('m')} onError={never} />
  await read(alone)
  const before = document.body.innerHTML
  await read(<UnderUserMessage value={ProjectWorkLines}>{alone}</UnderUserMessage>)
  expect(document.body.innerHTML).toBe(before)
})
