/*
 * Drives a `RemoteInputQueue` with a manual clock and compares a log of short strings, such as
 * `click 5`, with what should have left the queue. The helpers stamp events with the clock's time,
 * while `onDispatch` logs them and decides how long the queue must wait. Reading the log empties
 * it, so each check covers what was sent since the previous one.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '../../testing/manualClock'
import type { RemoteInputEvent } from './inputEvents'
import { RemoteInputQueue } from './inputQueue'
import { normToRemotePoint } from './remoteScreenGeometry'

const SCREEN = { width: 1000, height: 1000 }
const at = (x: number) => normToRemotePoint(x / 1000, 0, SCREEN)

/**
 * Creates a queue for a computer that responds to each event after `answerMs`. If that is 0, the event is sent
 * immediately, without a promise.
 */
function createQueue({ answerMs = 0 } = {}) {
  const clock = new ManualClock()
  const sent: string[] = []
  const wanted: (() => boolean)[] = []
  const control = { held: true }
  const queue = new RemoteInputQueue({
    clock,
    hasControl: () => control.held,
    // The reset also discards the rest of the running batch, so one old event takes everything
    // behind it along.
    onStaleDrop: () => {
      sent.push('too late')
      queue.reset()
    },
    onDispatch: (event, isWanted) => {
      sent.push(describeEvent(event))
      wanted.push(isWanted)
      if (answerMs) return new Promise<void>(done => void clock.after(answerMs, done))
    },
  })
  const now = () => ({ sentAtMs: clock.now() })
  return {
    clock,
    queue,
    control,
    wanted,
    sent: () => sent.splice(0),
    move: (x: number) => queue.enqueue({ kind: 'move', point: at(x), ...now() }),
    scroll: (dy: number) => queue.enqueue({ kind: 'scroll', point: at(1), dx: 0, dy, ...now() }),
    click: (x: number) =>
      queue.enqueue(
        { kind: 'click', point: at(x), button: 'left', modifiers: [], ...now() },
        { immediate: true },
      ),
    type: (text: string, backspaces = 0) =>
      queue.enqueue({ kind: 'text', text, backspaces, ...now() }, { immediate: true }),
  }
}

function describeEvent(event: RemoteInputEvent): string {
  if (event.kind === 'text') return `${'<'.repeat(event.backspaces)}${event.text}`
  if (event.kind === 'scroll') return `scroll ${event.dy}`
  return 'point' in event ? `${event.kind} ${event.point.x}` : event.kind
}

test('sends at most 31 of a thousand moves in a second, including the last one', async () => {
  const { clock, move, sent } = createQueue({ answerMs: 5 })
  for (let x = 0; x < 1000; x++) {
    move(x)
    await clock.advance(1)
  }
  await clock.advance(100)
  const moves = sent()
  // Flushes occur at 33, 66 and so on up to 990 ms, which makes 30. Move 990 then starts a last
  // timer, which sends move 999 at 1023 ms.
  expect(moves.length).toBeLessThanOrEqual(31)
  expect(moves.at(-1)).toBe('move 999')
})

test('sends a click immediately, after everything that was queued before it', () => {
  const { move, scroll, click, sent } = createQueue()
  move(1)
  move(2)
  scroll(3)
  scroll(-1)
  click(5)
  expect(sent()).toEqual(['move 2', 'scroll 2', 'click 5'])
})

test('a click doesn’t wait for the response to a move, but all other events wait for each other', async () => {
  const { clock, move, click, type, sent } = createQueue({ answerMs: 300 })
  move(1)
  await clock.advance(33)
  // The click detaches the move's batch and starts its own. When the move's response arrives at
  // 333 ms, its batch is no longer the current one, so nothing is sent twice.
  click(2)
  expect(sent()).toEqual(['move 1', 'click 2'])
  type('a')
  type('ho')
  // Waiting texts merge: `a` and `ho` become `aho`, then one backspace and `y` make it `ahy`.
  type('y', 1)
  click(3)
  expect(sent()).toEqual([])
  await clock.advance(300)
  expect(sent()).toEqual(['ahy'])
  await clock.advance(300)
  expect(sent()).toEqual(['click 3'])
})

test('checks the age of each event right before sending it, and never sends an old one', async () => {
  const { clock, click, sent } = createQueue({ answerMs: 2001 })
  click(1)
  click(2)
  click(3)
  await clock.advance(10_000)
  // Click 2 is 2001 ms old when its turn comes, 1 ms over the limit. Click 3 causes no second `too
  // late`, because the reset has already discarded it.
  expect(sent()).toEqual(['click 1', 'too late'])
  expect(clock.pendingTimers).toBe(0)
})

test('never sends events from before the last reset, or after control has ended', async () => {
  const { clock, queue, control, wanted, click, type, sent } = createQueue({ answerMs: 100 })
  type('a long text')
  click(1)
  queue.reset()
  click(2)
  expect(wanted.map(isWanted => isWanted())).toEqual([false, true])
  control.held = false
  click(3)
  // The response to click 2 starts the batch with click 3, which is dropped because control is
  // checked again at that moment.
  await clock.advance(1000)
  expect(sent()).toEqual(['a long text', 'click 2'])
})

test('a full queue drops moves before anything else', () => {
  const { queue, move, click, sent } = createQueue({ answerMs: 100 })
  click(0)
  for (let x = 1; x < 64; x++) click(x)
  // Click 0 is already being sent, so 63 clicks wait and this move fills the last of the 64
  // places. Click 65 then takes the move's place.
  move(64)
  click(65)
  expect(queue.size).toBe(64)
  queue.dispose()
  expect(click(66)).toBe(false)
  expect(sent()).toEqual(['click 0'])
})
