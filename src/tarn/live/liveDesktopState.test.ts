/*
 * Checks the live state of the desktop: the project and thread lists, pins, agent statuses, single
 * threads and guest shares. Most tests push stream events into a scripted link, answer its
 * requests by tag, and then compare the state and the number of notifications. Those about a busy
 * computer or a lost connection use a scripted desktop with a real link instead, so that restarts
 * happen as well. Time moves only when a test advances the manual clock.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { ManualClock, settle } from '../testing/manualClock'
import { sampleProject, sampleThread } from '../testing/sampleThreads'
import { ScriptedDesktop } from '../testing/scriptedDesktop'
import { ScriptedLink } from '../testing/scriptedLink'
import { TarnLive } from './liveDesktopState'
import type { GuestShare, SidebarOrderItem } from './projectAndThreadRecords'

const SHELL = 'orchestration.subscribeShell'
const STATUSES = 'server.subscribeProviderStatuses'
const READ_SHELL = 'orchestration.getShellSnapshot'
const DISPATCH = 'orchestration.dispatchCommand'

let link: ScriptedLink
let clock: ManualClock
let live: TarnLive
const listener = vi.fn()

// The listener is shared by all tests, so its calls are cleared here. Otherwise each count would
// include those of earlier tests.
beforeEach(() => {
  link = new ScriptedLink()
  clock = new ManualClock()
  live = new TarnLive(link, clock)
  listener.mockReset()
})

const pin = (id: string): SidebarOrderItem => ({
  itemType: 'thread',
  key: `thread:${id}`,
  destination: 'pinned',
  sectionId: null,
  sortOrder: 0,
})
/**
 * `fields` is spread last, so a test can replace the threads or add a sidebar order.
 */
const shellOf = (fields: object = {}) => ({
  projects: [sampleProject()],
  threads: [sampleThread({ id: 'a' }), sampleThread({ id: 'b' })],
  ...fields,
})
const snapshot = (fields?: object) => ({ kind: 'snapshot', snapshot: shellOf(fields) })

describe('the shell', () => {
  test('can be awaited, up to a time limit', async () => {
    const soon = live.whenShellReady()
    const tooLate = live.whenShellReady(1000)
    // The expectation is attached before the clock moves, so the rejection already has a handler
    // when it occurs.
    const failed = expect(tooLate).rejects.toThrow("Can't reach Tarn on your computer.")
    await clock.advance(1000)
    await failed
    link.push(SHELL, snapshot())
    await soon
    await live.whenShellReady()
    // Neither the limit that ran out nor the waits that succeeded may leave a timer behind.
    expect(clock.pendingTimers).toBe(0)
  })

  test('is requested again for the next caller if the computer was too busy to send it', async () => {
    const desktop = new ScriptedDesktop()
    const { link: realLink } = await desktop.openLink()
    const busyLive = new TarnLive(realLink, desktop.clock)
    busyLive.watchProviderStatuses()
    // Six failures use up the stream's restarts: the delays are 1, 2, 4, 8 and 10 seconds, each
    // within the 10 seconds advanced here, and the sixth failure schedules none. That makes six
    // requests for each stream.
    for (let attempt = 0; attempt < 6; attempt++) {
      desktop.socket.fail(SHELL, { message: 'Busy' })
      desktop.socket.fail(STATUSES, { message: 'Busy' })
      await desktop.advanceWithPongs(10_000)
    }
    // Waiting for the shell wakes the resting streams, which gives the seventh request.
    const ready = busyLive.whenShellReady()
    // The other streams were paused for the same reason.
    expect(desktop.socket.sentFrames(STATUSES)).toHaveLength(7)
    // The computer is free again a moment later, while the caller is still waiting.
    desktop.socket.fail(SHELL, { message: 'Busy' })
    // One second is the first restart delay, so the eighth request also shows that the count of
    // restarts began at zero again.
    await desktop.advanceWithPongs(1000)
    expect(desktop.socket.sentFrames(SHELL)).toHaveLength(8)
    desktop.socket.deliverValues(SHELL, [snapshot()])
    await ready
    expect(busyLive.threads.size).toBe(2)
  })

  test('restarts the stream of a thread that the phone opened before the thread existed', () => {
    const following = () => link.openStreams('orchestration.subscribeThread')
    live.watch('new', listener)
    const [early] = following()
    link.push(SHELL, snapshot())
    // The snapshot lists only `a` and `b`, so it gives no reason to replace the stream of `new`.
    expect(following()).toEqual([early])
    link.endStream('orchestration.subscribeThread')
    link.push(SHELL, { kind: 'thread-upserted', thread: sampleThread({ id: 'new' }) })
    expect(following()).toHaveLength(1)
    // The length alone would not show a restart. The stream must be another object than the first.
    expect(following()).not.toContain(early)
  })

  test('notifies once for each batch, and not at all if nothing has changed', () => {
    live.onShell(listener)
    // Both events arrive in one push, so the listener hears of them once.
    link.push(SHELL, snapshot(), { kind: 'thread-removed', threadId: 'b' })
    expect(listener).toHaveBeenCalledTimes(1)
    const before = live.snapshot()
    link.push(SHELL, { kind: 'thread-removed', threadId: 'b' })
    expect(listener).toHaveBeenCalledTimes(1)
    // Removing `b` a second time changes nothing, and callers that compare by identity see the
    // same snapshot.
    expect(live.snapshot()).toBe(before)
  })
})

describe('pinning', () => {
  const order = (ids: string[], sidebarOrderRevision: unknown) => ({
    sidebarOrderItems: ids.map(pin),
    sidebarOrderRevision,
  })

  test('sends a command, and then shows the order that the computer returns', async () => {
    link.push(SHELL, snapshot(order([], 'r1')))
    live.onShell(listener)
    link.respond(DISPATCH, () => ({}))
    link.respond(READ_SHELL, () => shellOf(order(['b'], 'r2')))
    const pinned = live.pinThread('b', true, 'command')
    // The pin isn't shown in advance. It appears only after the command was accepted and the order
    // was read again.
    expect(live.pinnedThreadIds.size).toBe(0)
    await pinned
    expect([...live.pinnedThreadIds]).toEqual(['b'])
    expect(live.sidebarOrderRevision).toBe('r2')
    expect(listener).toHaveBeenCalledTimes(1)
    // Comparing the text also fixes the order of the keys and the fields that are null. The
    // expected revision is `r1`, the one known when the command was sent.
    expect(JSON.stringify(link.requests[0]?.payload)).toBe(
      '{"type":"sidebar-section.thread.place","commandId":"command","threadId":"b","sectionId":null,' +
        '"destination":"pinned","beforeThreadId":null,"sectionCreatedAt":null,' +
        `"expectedSidebarOrderRevision":"r1","createdAt":"${new Date(clock.now()).toISOString()}"}`,
    )
  })

  test('keeps a newer order that arrives while the order is being read', async () => {
    const ordered = (revision: string) => ({ sidebarOrderItems: [], sidebarOrderRevision: revision })
    link.push(SHELL, { kind: 'snapshot', snapshot: { ...shellOf({}), ...ordered('r1') } })
    // Does nothing until the handler below replaces it with the function that completes the read.
    let answer = (_: object) => {}
    link.respond(READ_SHELL, () => new Promise(resolve => (answer = resolve)))
    const reading = live.refreshSidebarOrder()
    // Lets the request reach its handler. Otherwise `answer` would still do nothing, and `reading`
    // would never resolve.
    await settle()
    link.push(SHELL, { kind: 'snapshot', snapshot: { ...shellOf({}), ...ordered('r3') } })
    answer({ ...shellOf({}), ...ordered('r2') })
    await reading
    // The read returns `r2` after the stream has already delivered `r3`, so its answer is dropped.
    expect(live.sidebarOrderRevision).toBe('r3')
  })

  test('succeeds once the computer has accepted it, even if the order could not be read again', async () => {
    link.push(SHELL, snapshot())
    link.respond(DISPATCH, () => ({}))
    link.respond(READ_SHELL, () => Promise.reject(new Error('dropped')))
    await live.pinThread('b', false, 'command')
    // The snapshot had no revision, so the command leaves the field out instead of sending null.
    expect(link.requests[0]?.payload).not.toHaveProperty('expectedSidebarOrderRevision')
    // The order counts as old although the test hasn't advanced the clock, so a failed read
    // doesn't pass for a fresh one.
    expect(live.sidebarOrderOlderThan(20_000)).toBe(true)
  })

  test('fails if the computer refuses', async () => {
    link.respond(DISPATCH, () => Promise.reject(new Error('No')))
    await expect(live.pinThread('b', true, 'command')).rejects.toThrow('No')
    expect(link.requestCount(READ_SHELL)).toBe(0)
  })

  test('tries again with the latest order if another pin came first', async () => {
    link.push(SHELL, snapshot(order([], 'r1')))
    link.respond(READ_SHELL, () => shellOf(order(['a'], 'r2')))
    link.respond(DISPATCH, payload => {
      if (JSON.stringify(payload).includes('"r1"')) throw new Error('The order has changed.')
    })
    await live.pinThread('b', true, 'command')
    // The command with `r1` is refused, the read returns `r2`, and the second command with `r2`
    // succeeds.
    expect(link.requestCount(DISPATCH)).toBe(2)
    link.respond(DISPATCH, () => Promise.reject(new Error('No')))
    await expect(live.pinThread('b', true, 'command')).rejects.toThrow('No')
    // Now the read returns the `r2` that is already known. The order can't be the reason for the
    // refusal, so only one command is added.
    expect(link.requestCount(DISPATCH)).toBe(3)
  })

  test('succeeds for several threads at once, although each one changes the order for the others', async () => {
    const ids = ['a', 'b', 'c', 'd', 'e']
    const pinnedIds: string[] = []
    // A function, so that each read sees the pins accepted so far.
    const shell = () =>
      shellOf({ threads: ids.map(id => sampleThread({ id })), ...order(pinnedIds, pinnedIds.length) })
    link.push(SHELL, { kind: 'snapshot', snapshot: shell() })
    link.respond(READ_SHELL, shell)
    link.respond(DISPATCH, payload => {
      const { threadId, expectedSidebarOrderRevision } = payload as Record<string, unknown>
      // The revision is the number of pins. If all five commands expect 0, the first one accepted
      // raises it to 1 and the others are refused until they send the new number.
      if (expectedSidebarOrderRevision !== pinnedIds.length) throw new Error('The order has changed.')
      pinnedIds.push(String(threadId))
    })
    await Promise.all(ids.map(id => live.pinThread(id, true, id)))
    // Sorted, because the order in which the commands are accepted doesn't matter here.
    expect([...live.pinnedThreadIds].sort()).toEqual(ids)
  })

  test('only updates the pins of known threads if the computer has no sidebar order', async () => {
    link.push(SHELL, snapshot())
    const threadBefore = live.threads.get('a')
    live.onShell(listener)
    const threads = [sampleThread({ id: 'a', title: 'Not taken' }), sampleThread({ id: 'new' })]
    link.respond(READ_SHELL, () => shellOf({ threads }))
    await live.refreshSidebarOrder()
    expect(live.threads.get('a')).toBe(threadBefore)
    // The read brings a new title and an unknown thread but no other pins, so nothing is taken
    // over and nobody is notified.
    expect(listener).not.toHaveBeenCalled()
    link.respond(READ_SHELL, () => shellOf({ threads: [sampleThread({ id: 'b', isPinned: true })] }))
    await live.refreshSidebarOrder()
    expect([...live.pinnedThreadIds]).toEqual(['b'])
    // The second read lacks `a`, which stays: a read for the pins neither removes threads nor adds
    // any.
    expect([...live.threads.keys()]).toEqual(['a', 'b'])
    expect(listener).toHaveBeenCalledTimes(1)
  })
})

test('the stream of agent statuses opens only when it is needed', () => {
  const STATUSES = 'server.subscribeProviderStatuses'
  expect(link.openStreams(STATUSES)).toHaveLength(0)
  live.onProviderStatuses(listener)
  live.watchProviderStatuses()
  expect(link.openStreams(STATUSES)).toHaveLength(1)
  // The second and third items are unusable. They neither notify the listener nor clear the list
  // from the first.
  link.push(STATUSES, { providers: [{ provider: 'codex', instanceId: 'codex' }] }, { providers: null }, null)
  expect(listener).toHaveBeenCalledTimes(1)
  expect(live.providerStatuses).toHaveLength(1)
})

test('the response to the latest request for agent statuses counts, in whatever order the responses arrive', () => {
  const [first, second] = [
    live.createNewestProviderStatusesSelector(),
    live.createNewestProviderStatusesSelector(),
  ]
  const [older, newer] = [[], [{ provider: 'codex', instanceId: 'codex' }]]
  live.setProviderStatuses(second(newer))
  // `first` was created before `second`, so its late response must not replace the newer one.
  live.setProviderStatuses(first(older))
  expect(live.providerStatuses).toBe(newer)
  // A selector created now belongs to the latest request, so even the empty list is accepted.
  live.setProviderStatuses(live.createNewestProviderStatusesSelector()(older))
  expect(live.providerStatuses).toBe(older)
})

test.each([
  ['is gone if the lists no longer contain it', 'deleted', null],
  ['may still exist if the lists contain it', 'a', 'There is no such thread.'],
])('a thread that the computer refuses to read %s', async (_, id, result) => {
  // `receivePendingEvents` sends this request. Its answer shows that events sent earlier, such as
  // a removal from the lists, have arrived.
  link.respond('server.getEnvironment', () => ({}))
  link.respond('orchestration.getThreadDetailSnapshot', () => {
    throw new Error('There is no such thread.')
  })
  link.push(SHELL, snapshot())
  // Turns a rejection into its message, so that both rows can compare a plain value.
  const thread = live.thread(id).catch(({ message }) => message)
  await clock.advance(10_000)
  expect(await thread).toBe(result)
})

test('guest shares follow the computer, and removing an old share does not remove its successor', () => {
  const SHARES = 'guestShare.subscribe'
  const share = (id: string, threadId = 't'): GuestShare => ({ id, threadId })
  const shareIds = () => [...live.guestShares.snapshot().state.values()].map(({ id }) => id)
  live.guestShares.subscribe(listener)
  link.push(SHARES, { type: 'snapshot', shares: [share('1'), share('9', 'other')] }, 'noise')
  link.push(SHARES, { type: 'upsert', share: share('2') })
  link.push(SHARES, { type: 'remove', threadId: 't', shareId: '1' })
  // Share `2` took the place of `1` under thread `t`. The removal names `1`, so it changes nothing
  // and doesn't notify: two calls, not three.
  expect(shareIds()).toEqual(['2', '9'])
  expect(listener).toHaveBeenCalledTimes(2)
  link.push(SHARES, { type: 'remove', threadId: 't', shareId: '2' })
  link.push(SHARES, { type: 'remove', threadId: 't', shareId: '2' })
  expect(shareIds()).toEqual(['9'])
  // Only the first of the two equal removals finds the share, which adds one call.
  expect(listener).toHaveBeenCalledTimes(3)
})

test("reading guest shares survives a lost connection, and fails at once if the computer doesn't know them", async () => {
  const SHARES = 'guestShare.subscribe'
  const desktop = new ScriptedDesktop()
  const { link: realLink } = await desktop.openLink()
  const { guestShares } = new TarnLive(realLink, desktop.clock)
  const read = guestShares.fetchState()
  await settle()
  desktop.socket.drop()
  // Half a second is well within the ten seconds that a read of the shares may take, so the read
  // goes on over the next socket.
  await desktop.clock.advance(500)
  desktop.socket.deliverValues(SHARES, [{ type: 'snapshot', shares: [{ id: 's', threadId: 't' }] }])
  expect([...(await read).keys()]).toEqual(['t'])
  const readWhileBusy = guestShares.fetchState()
  await settle()
  desktop.socket.fail(SHARES, { message: 'Busy', retryable: true })
  await settle()
  desktop.socket.fail(SHARES, { message: 'Busy', retryable: true })
  await desktop.clock.advance(1000)
  desktop.socket.deliverValues(SHARES, [{ type: 'snapshot', shares: [] }])
  // An empty snapshot is a full answer, not a failure.
  expect((await readWhileBusy).size).toBe(0)
  const unsupported = expect(guestShares.fetchState()).rejects.toMatchObject({ code: 'UNSUPPORTED' })
  await settle()
  // The clock isn't advanced after this, so the read must fail without waiting for a restart or
  // its time limit.
  desktop.socket.deliver({ _tag: 'Defect', defect: `Unknown request tag: ${SHARES}` })
  await unsupported
})

test('dispose closes all streams, stops all timers and rejects all waiting calls', async () => {
  live.onProviderStatuses(listener)
  live.guestShares.subscribe(listener)
  live.watch('t', listener)
  link.respond('orchestration.getThreadDetailSnapshot', () => Promise.reject(new Error('Disconnected')))
  // The handlers are attached before `dispose`, which makes these calls fail.
  const waiting = [live.whenShellReady(), live.thread('t')].map(wait =>
    expect(wait).rejects.toThrow('Disconnected'),
  )
  live.dispose()
  await Promise.all(waiting)
  await settle()
  expect(clock.pendingTimers).toBe(0)
  expect(
    [SHELL, 'server.subscribeProviderStatuses', 'orchestration.subscribeThread'].flatMap(tag =>
      link.openStreams(tag),
    ),
  ).toEqual([])
})
