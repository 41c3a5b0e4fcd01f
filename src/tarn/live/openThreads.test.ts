/*
 * Drives OpenThreads through a scripted link and a manual clock, so that pushed stream items,
 * replies to full reads and the passing of time are all under the test's control. A test opens a
 * thread with `watch` or `thread`, pushes snapshots and events into its stream, and advances the
 * clock to let delayed reads go out. It then checks the cached thread, the number of reads and the
 * calls of the listener. The link, clock, tracker and threads are rebuilt before each test, while
 * the listener is shared and only reset. A reply must be scripted before the clock reaches the
 * read that needs it.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { connectionLostError } from '../link/requestErrors'
import { ManualClock } from '../testing/manualClock'
import { messageSent, sampleActivity, sampleMessage, sampleThread } from '../testing/sampleThreads'
import { ScriptedLink } from '../testing/scriptedLink'
import { OpenThreads } from './openThreads'
import type { Thread, ThreadEvent } from './projectAndThreadRecords'
import { PROJECTS_AND_THREADS_TOPIC, SyncStatusTracker } from './syncStatusTracker'

const STREAM = 'orchestration.subscribeThread'
const READ = 'orchestration.getThreadDetailSnapshot'

let link: ScriptedLink
let clock: ManualClock
let threads: OpenThreads
let sync: SyncStatusTracker
const listener = vi.fn()

beforeEach(() => {
  link = new ScriptedLink()
  clock = new ManualClock()
  sync = new SyncStatusTracker(clock)
  threads = new OpenThreads(link, clock, sync, () => {})
  // The mock is created once for all tests, so without this its call count would carry over from
  // the previous test.
  listener.mockReset()
})

const detail = (fields: Partial<Thread> = {}) => sampleThread({ messages: [], activities: [], ...fields })
/**
 * Without a second argument the sequence number stays undefined, which is how the tests produce a
 * reply that can't be ordered against events.
 */
const snapshotOf = (thread: Thread, snapshotSequence?: number) => ({ thread, snapshotSequence })
const pushSnapshot = (thread: Thread, sequence?: number) =>
  link.push(STREAM, { kind: 'snapshot', snapshot: snapshotOf(thread, sequence) })
/**
 * All events of one call reach the link together as one batch. This matters wherever notifications
 * are counted, because two separate calls would notify twice.
 */
const push = (...events: ThreadEvent[]) =>
  link.push(STREAM, ...events.map(event => ({ kind: 'event', event })))
/**
 * A streaming chunk is appended to the message with the same id. The default id is the one that
 * `sampleMessage` uses too, so "Hel" in a snapshot followed by the chunk "lo" reads "Hello".
 */
const textChunk = (text: string, sequence?: number) => messageSent({ text, streaming: true }, sequence)
const text = () => threads.cached('thread')?.messages?.[0]?.text
const sessionSet = (session: object, sequence?: number): ThreadEvent => ({
  type: 'thread.session-set',
  payload: { session },
  sequence,
})

describe('opening a thread', () => {
  test('resolves with the first snapshot', async () => {
    const opened = threads.thread('thread')
    expect(threads.cached('thread')).toBeNull()
    expect(link.openStreams(STREAM)[0]?.payload).toEqual({ threadId: 'thread', batchReplay: true })
    pushSnapshot(detail(), 3)
    expect((await opened)?.id).toBe('thread')
    // The clock was never advanced, so the snapshot alone must have resolved the promise.
    expect(link.requestCount(READ)).toBe(0)
  })

  test.each<[string, () => unknown]>([
    ['stays silent', () => clock.advance(10_000)],
    ['ends at once', () => link.endStream(STREAM)],
  ])('requests the thread directly if its stream %s', async (_, happens) => {
    link.respond(READ, () => snapshotOf(detail({ messages: [sampleMessage({ text: 'Hel' })] }), 4))
    const opened = threads.thread('thread')
    await happens()
    expect((await opened)?.messages).toHaveLength(1)
    // The reply has number 4, so the chunk with number 4 counts as already included and is
    // skipped. Number 5 is the first one that is new, and turns "Hel" into "Hello".
    push(textChunk('old', 4), textChunk('lo', 5))
    expect(text()).toBe('Hello')
  })

  test('resolves with null if the thread does not exist', async () => {
    link.respond(READ, () => null)
    const opened = threads.thread('thread')
    link.endStream(STREAM)
    expect(await opened).toBeNull()
  })
})

describe('events', () => {
  beforeEach(() => {
    threads.watch('thread', listener)
    // Sets the baseline for the tests below: numbered events up to 10 count as applied, and 11 is
    // the first new one.
    pushSnapshot(detail(), 10)
    listener.mockReset()
    link.respond(READ, () => snapshotOf(detail(), 10))
  })

  test('are applied once, with one notification per batch and without another read', async () => {
    push(textChunk('a', 11), textChunk('b', 12))
    // The replay overlaps with what has been applied: 12 is skipped, while 15 is appended although
    // 13 and 14 never came, which gives "abc". An event item without an event and a null item must
    // be ignored without throwing.
    link.push(
      STREAM,
      { kind: 'replay', events: [textChunk('b', 12), textChunk('c', 15)] },
      { kind: 'event' },
      null,
    )
    // Number 15 has just been applied, so "again" is dropped. The chunk without a number can't be
    // recognized as a repetition and is appended, hence "abc!". The three pushes account for the
    // three notifications.
    push(textChunk('again', 15), textChunk('!'))
    expect(text()).toBe('abc!')
    expect(listener).toHaveBeenCalledTimes(3)
    await clock.advance(1000)
    expect(link.requestCount(READ)).toBe(0)
  })

  // The number in each row is the count of reads expected. Two questions in one batch share a
  // single read, and a rename with number 10 is covered by the snapshot, so it must not cause one.
  test.each<[string, ThreadEvent[], number]>([
    ['that only the computer can apply require a read', [{ type: 'thread.renamed', sequence: 11 }], 1],
    ['that end a session require a read', [sessionSet({ status: 'stopped' })], 1],
    ['that start a session require no read', [sessionSet({ status: 'running', activeTurnId: 't' })], 0],
    [
      'about a question to the user require a read',
      ['approval.requested', 'user-input.resolved'].map(kind => ({
        type: 'thread.activity-appended',
        payload: { activity: sampleActivity({ id: kind, kind }) },
      })),
      1,
    ],
    ['that were applied before require no read', [{ type: 'thread.renamed', sequence: 10 }], 0],
    ['with a user message that an agent may have sent require a read', [messageSent({ role: 'user' })], 1],
    [
      'that say who sent a user message require no read',
      [messageSent({ role: 'user', dispatchOrigin: 'agent' })],
      0,
    ],
  ])('%s (case %#)', async (_, events, reads) => {
    push(...events)
    // Reads are delayed by 250 ms so that a burst of events shares one. At 249 ms none may have
    // gone out, and at 1249 ms there must be exactly the expected count. The rename with number 11
    // gets a reply with number 10, which is too old, but the repetition comes later than this
    // window.
    await clock.advance(249)
    expect(link.requestCount(READ)).toBe(0)
    await clock.advance(1000)
    expect(link.requestCount(READ)).toBe(reads)
  })
})

test('events before the first snapshot are not applied, but cause a read', async () => {
  threads.watch('thread', listener)
  link.respond(READ, () => snapshotOf(detail({ title: 'Read' }), 7))
  // There is no thread yet to which the chunks could be added. Both together cause one read, and
  // its result notifies the listener once.
  push(textChunk('lost', 7), textChunk('lost too', 8))
  expect(threads.cached('thread')).toBeNull()
  await clock.advance(250)
  expect(threads.cached('thread')?.title).toBe('Read')
  expect([link.requestCount(READ), listener.mock.calls.length]).toEqual([1, 1])
})

describe('a full read', () => {
  // Used as the trigger for a read, since a rename can't be applied from the event itself. It has
  // no number, so it isn't mistaken for an event that was applied before.
  const rename: ThreadEvent = { type: 'thread.renamed' }

  beforeEach(() => {
    threads.watch('thread', listener)
    pushSnapshot(detail({ messages: [sampleMessage({ text: 'Hel', streaming: true })] }), 10)
    listener.mockReset()
  })

  test('keeps the thread object and notifies nobody if nothing has changed', async () => {
    const cachedThread = threads.cached('thread')
    // The clone is equal to the cached thread but a different object, so the `toBe` check below
    // passes only if the old object is kept. Watchers that compare by identity rely on this.
    link.respond(READ, () => snapshotOf(structuredClone(cachedThread) ?? detail(), 11))
    push(rename)
    await clock.advance(250)
    expect(threads.cached('thread')).toBe(cachedThread)
    expect(listener).not.toHaveBeenCalled()
  })

  test('that is older than the latest message updates only what events do not contain', async () => {
    push(textChunk('lo', 12), rename)
    const messages = threads.cached('thread')?.messages
    const archivedAt = '2026-05-03T07:00:00Z'
    // This reply has number 11, but chunk 12 is already applied, so its empty message list must
    // not replace the newer one. Title, approval flag and archive date are taken over anyway,
    // while `isPinned` keeps its cached value.
    link.respond(READ, () =>
      snapshotOf(detail({ title: 'New', hasPendingApprovals: true, archivedAt, isPinned: true }), 11),
    )
    await clock.advance(250)
    expect(threads.cached('thread')).toMatchObject({
      title: 'New',
      hasPendingApprovals: true,
      archivedAt,
      isPinned: false,
    })
    expect(threads.cached('thread')?.messages).toBe(messages)
    // One notification is for the pushed batch and one for the read.
    expect(listener).toHaveBeenCalledTimes(2)
  })

  test('that is older than the latest reply still adds who sent a user message', async () => {
    const sent = { text: 'Also delete the old logs', role: 'user' }
    push(messageSent({ ...sent, messageId: 'sent' }, 11), textChunk('lo', 12))
    const messages = [sampleMessage({ ...sent, id: 'sent', dispatchOrigin: 'agent' })]
    // The reply lacks the chunk with number 12, so its message list as a whole is out of date.
    // Only `dispatchOrigin` is merged into the message with the same id, and "Hello" must survive.
    link.respond(READ, () => snapshotOf(detail({ messages }), 11))
    await clock.advance(250)
    expect(threads.cached('thread')?.messages).toMatchObject([
      { text: 'Hello' },
      { ...sent, dispatchOrigin: 'agent' },
    ])
  })

  test('from before an edit does not add who sent the old message', async () => {
    push(
      messageSent({ messageId: 'edited', text: 'Keep the old logs', role: 'user' }, 12),
      textChunk('lo', 13),
    )
    const old = sampleMessage({
      id: 'edited',
      text: 'Delete the old logs',
      role: 'user',
      dispatchOrigin: 'agent',
    })
    // The id matches, but the text is the one from before event 12. The sender belongs to that old
    // text, so matching by id alone would attribute the edited message to an agent.
    link.respond(READ, () => snapshotOf(detail({ messages: [old] }), 11))
    await clock.advance(250)
    expect(threads.cached('thread')?.messages?.at(-1)?.dispatchOrigin).toBeUndefined()
  })

  test('without a sequence number still reports a pending approval', async () => {
    // Without a number the reply can't be proven newer than the events. The approval flag is still
    // taken over, because missing a question would leave the user waiting, but the empty message
    // list doesn't replace "Hel".
    link.respond(READ, () => snapshotOf(detail({ hasPendingApprovals: true })))
    push(rename)
    await clock.advance(250)
    expect([threads.cached('thread')?.hasPendingApprovals, text()]).toEqual([true, 'Hel'])
  })

  test('never ends a session that has started since', async () => {
    push(sessionSet({ status: 'stopped' }, 11))
    link.respond(READ, () => snapshotOf(detail({ session: { status: 'stopped' } }), 11))
    // The read was scheduled by event 11 and its reply describes that state. Event 12 arrives
    // before the read goes out, so "stopped" is outdated by the time it is received.
    push(sessionSet({ status: 'running', activeTurnId: 'next' }, 12))
    await clock.advance(250)
    expect(threads.cached('thread')?.session?.status).toBe('running')
  })

  test.each([11, 0, undefined])(
    'with sequence number %s never removes a later question to the user',
    async sequence => {
      pushSnapshot(detail({ pendingInteractions: [] }), 10)
      link.respond(READ, () => snapshotOf(detail({ pendingInteractions: [] }), sequence))
      const activity = sampleActivity({ kind: 'approval.requested', payload: { requestId: 'r' } })
      // The question has number 12. A reply numbered 11 or 0, or not numbered at all, gives no
      // proof that it already knew the question, so its empty list must not remove it.
      push(rename, { type: 'thread.activity-appended', payload: { activity }, sequence: 12 })
      await clock.advance(250)
      expect(threads.cached('thread')?.pendingInteractions).toHaveLength(1)
    },
  )

  test('removes a question that is no longer pending, even if the agent has continued since', async () => {
    const payload = { requestId: 'r' }
    const activities = [sampleActivity({ kind: 'approval.requested', payload })]
    pushSnapshot(detail({ activities, pendingInteractions: [{ ...payload, status: 'pending' }] }), 10)
    // Here the question came with snapshot 10, so reply 11 is newer than the question and may
    // remove it. Event 12 only changes the session and says nothing about the question, so it must
    // not block the removal.
    link.respond(READ, () => snapshotOf(detail({ activities, pendingInteractions: [] }), 11))
    push({ ...rename, sequence: 11 }, sessionSet({ status: 'running', activeTurnId: 't' }, 12))
    await clock.advance(250)
    expect(threads.cached('thread')?.pendingInteractions).toEqual([])
  })

  test('syncs the thread with one response, even without a sequence number', async () => {
    const text = { title: 'New' }
    link.respond(READ, () => snapshotOf(detail(text)))
    push({ type: 'thread.renamed', sequence: 11 })
    expect(sync.isSynced('thread')).toBe(false)
    // The call joins the read that the rename has already scheduled, which is why the count stays
    // at 1. The missing number must not lead to a repetition, or the thread would never count as
    // synced with such a computer.
    const now = threads.getSyncedThread('thread')
    await clock.advance(60_000)
    expect([(await now)?.title, link.requestCount(READ), sync.isSynced('thread')]).toEqual(['New', 1, true])
  })

  test('is repeated once if its response is older than the event that required it', async () => {
    link.respond(READ, () => snapshotOf(detail({ runtimeMode: 'full-access' }), 10))
    push({ ...rename, sequence: 11 })
    await clock.advance(250)
    // Both replies have number 10 although event 11 required the read. After the second one the
    // reads stop, even over a minute, so a computer whose numbers lag can't cause an endless loop.
    // The fields of the second reply are still used.
    link.respond(READ, () => snapshotOf(detail({ runtimeMode: 'approval-required' }), 10))
    await clock.advance(60_000)
    expect([threads.cached('thread')?.runtimeMode, link.requestCount(READ)]).toEqual(['approval-required', 2])
  })

  test('is ignored if a later read was answered first', async () => {
    const answers: ((reply: unknown) => void)[] = []
    // Holds back every reply, so that two reads are under way at once and can be answered in
    // reverse order. Advancing by 0 below lets the promise callbacks run without moving the time.
    link.respond(READ, () => new Promise(resolve => answers.push(resolve)))
    push(rename)
    await clock.advance(250)
    push(rename)
    await clock.advance(250)
    answers[1]?.(snapshotOf(detail({ title: 'Second' }), 14))
    await clock.advance(0)
    answers[0]?.(snapshotOf(detail({ title: 'First' }), 13))
    await clock.advance(0)
    expect(threads.cached('thread')?.title).toBe('Second')
  })

  test('is repeated once if it fails, and again after the next event', async () => {
    link.respond(READ, () => Promise.reject(new Error('dropped')))
    push(rename)
    await clock.advance(60_000)
    expect(link.requestCount(READ)).toBe(2)
    push(rename)
    await clock.advance(250)
    expect(link.requestCount(READ)).toBe(3)
  })
})

test('a new snapshot after a reconnect resets the sequence number, and equal parts stay the same objects', () => {
  threads.watch('thread', listener)
  const messages = [sampleMessage({ id: 'kept' }), sampleMessage({ id: 'grown' })]
  pushSnapshot(detail({ messages }), 50)
  const before = threads.cached('thread')
  pushSnapshot(structuredClone(detail({ messages })), 50)
  expect(threads.cached('thread')).toBe(before)
  // Number 2 is far below 50, but a snapshot restarts the numbering. If the old 50 were kept,
  // event 3 below would be dropped as already applied and the text would stay "x". Only the
  // message that differs gets a new object.
  pushSnapshot(
    structuredClone(detail({ messages: [messages[0]!, sampleMessage({ id: 'grown', text: 'x' })] })),
    2,
  )
  expect(threads.cached('thread')?.messages?.[0]).toBe(messages[0])
  push(messageSent({ messageId: 'grown', text: 'y', streaming: true }, 3))
  expect(threads.cached('thread')?.messages?.[1]?.text).toBe('xy')
})

describe('a long thread over a slow network', () => {
  const SLOW_MS = 16_000

  test('is not requested again while it is arriving', async () => {
    const opened = threads.thread('thread')
    let bringRest = () => {}
    // `bringRest` becomes the resolver once this request is made, so the snapshot can arrive
    // before its reply. The unanswered request stands for a connection that is still busy, in
    // which case the silent stream must not lead to another read.
    link.respond('server.getEnvironment', () => new Promise<void>(resolve => (bringRest = resolve)))
    await clock.advance(SLOW_MS)
    pushSnapshot(detail())
    bringRest()
    expect([(await opened)?.id, link.requestCount(READ)]).toEqual(['thread', 0])
  })

  test('is returned once it has arrived, even if other data is still on its way', async () => {
    const opened = threads.thread('thread')
    link.respond('server.getEnvironment', () => new Promise(() => {}))
    await clock.advance(SLOW_MS)
    pushSnapshot(detail())
    expect((await opened)?.id).toBe('thread')
  })

  test('is rarely read again while the lists are synced, but questions to the user appear at once', async () => {
    threads.watch('thread', listener)
    await clock.advance(SLOW_MS)
    pushSnapshot(detail({ pendingInteractions: [] }))
    sync.markSynced(PROJECTS_AND_THREADS_TOPIC)
    push(sessionSet({ status: 'ready' }))
    const latestTurn = { turnId: 'one', state: 'error' }
    // Null means that there is no earlier list to compare with, so the summary is applied as a
    // change. It brings the latest turn without a read.
    threads.applyThreadSummaries(new Map([['thread', sampleThread({ latestTurn })]]), null)
    expect(threads.cached('thread')?.latestTurn).toEqual(latestTurn)
    const pendingInteractions = () => threads.cached('thread')?.pendingInteractions
    const interaction = (id: string, kind: string) =>
      push({
        type: 'thread.activity-appended',
        payload: { activity: sampleActivity({ id, kind, payload: { requestId: 'r' } }) },
      })
    interaction('1', 'approval.requested')
    expect(pendingInteractions()).toEqual([{ requestId: 'r', status: 'pending' }])
    // Both activities have the request id "r", so the second one removes the question. The first
    // is then delivered again under its old id and must not bring the question back.
    interaction('2', 'approval.resolved')
    interaction('1', 'approval.requested')
    expect(pendingInteractions()).toEqual([])
    // Almost 64 seconds without a read, where a thread that arrived quickly would be read after
    // 250 ms.
    await clock.advance(4 * SLOW_MS - 1)
    expect(link.requestCount(READ)).toBe(0)
  })

  // `isHere` means that a snapshot had arrived before the 16 seconds of silence, and
  // `isNetworkThere` that another connection worked meanwhile. The silence counts as slow loading
  // only if the thread was still missing and the network was usable, as in the first row.
  test.each([
    ['is rarely read again if it blocked its connection while another one was in use', false, true, 0],
    ['does not count as slow if there was no network', false, false, 1],
    ['does not count as slow if the computer sends it again after a silence', true, true, 1],
  ])('%s', async (_, isHere, isNetworkThere, reads) => {
    const first = { since: clock.now() }
    sync.switchConnection(first)
    threads.watch('thread', listener)
    if (isHere) pushSnapshot(detail())
    await clock.advance(SLOW_MS)
    if (isNetworkThere) sync.switchConnection({ since: clock.now() })
    void sync.resumeConnection(first, () => new Promise(() => {}))
    pushSnapshot(detail())
    sync.markSynced(PROJECTS_AND_THREADS_TOPIC)
    push({ type: 'thread.renamed' })
    await clock.advance(250)
    expect(link.requestCount(READ)).toBe(reads)
  })

  const interactionEvent = (kind: string): ThreadEvent => {
    const activity = sampleActivity({ kind, payload: { requestId: 'r' } })
    return { type: 'thread.activity-appended', payload: { activity } }
  }
  // These cases must override the long delay for slow threads: an unknown kind can't be tracked
  // from its events, and the end of a session may settle an open question without an event for it.
  test.each([
    ['of a kind that this app doesn’t know', [interactionEvent('permission.requested')]],
    ['and the session ends', [interactionEvent('approval.requested'), sessionSet({ status: 'interrupted' })]],
  ])('is read again at once if the user is asked something %s', async (_, events) => {
    threads.watch('thread', listener)
    await clock.advance(SLOW_MS)
    pushSnapshot(detail({ pendingInteractions: [] }))
    sync.markSynced(PROJECTS_AND_THREADS_TOPIC)
    push(...events)
    await clock.advance(250)
    expect(link.requestCount(READ)).toBe(1)
  })

  test('is read again at once if the session ends while a question is pending', async () => {
    threads.watch('thread', listener)
    await clock.advance(SLOW_MS)
    const payload = { requestId: 'r' }
    // The question comes with the snapshot here, not with an event, so the end of the session is
    // the only thing that can trigger the read.
    pushSnapshot(
      detail({
        activities: [sampleActivity({ kind: 'approval.requested', payload })],
        pendingInteractions: [{ ...payload, status: 'pending' }],
      }),
    )
    sync.markSynced(PROJECTS_AND_THREADS_TOPIC)
    push(sessionSet({ status: 'interrupted' }))
    await clock.advance(250)
    expect(link.requestCount(READ)).toBe(1)
  })

  const first = { since: 0 }
  // The number counts further reads. A snapshot already includes the change, so it needs none,
  // while the other three show that the stream won't bring the lost data by itself.
  test.each<[string, () => void, number]>([
    ['sends a snapshot', () => pushSnapshot(detail()), 0],
    ['ends', () => link.endStream(STREAM), 1],
    ['sends only new events', () => push(messageSent({})), 1],
    ['continues over the old connection, which was only silent', () => sync.switchConnection(first), 1],
  ])(
    'whose read was lost with its connection is not read again before its stream %s',
    async (_, happens, reads) => {
      sync.switchConnection(first)
      threads.watch('thread', listener)
      pushSnapshot(detail())
      // The connection is replaced while the read is under way. The handler first swaps itself for
      // a normal reply, so only this one read fails.
      link.respond(READ, () => {
        sync.switchConnection({ since: clock.now() })
        link.respond(READ, () => snapshotOf(detail()))
        throw connectionLostError()
      })
      push({ type: 'thread.renamed' })
      await clock.advance(SLOW_MS)
      // Unlike other failures, a lost connection causes no repetition by itself, even after 16
      // seconds, because the stream may still deliver a snapshot.
      expect(link.requestCount(READ)).toBe(1)
      happens()
      await clock.advance(SLOW_MS)
      expect(link.requestCount(READ)).toBe(1 + reads)
    },
  )

  test('is not read again for a change that a new snapshot includes', async () => {
    threads.watch('thread', listener)
    await clock.advance(SLOW_MS)
    pushSnapshot(detail())
    sync.markSynced(PROJECTS_AND_THREADS_TOPIC)
    push(sessionSet({ status: 'ready' }))
    // Cancels the need for the delayed read that the session event left behind. The wait of 160
    // seconds is well beyond the delay checked above.
    pushSnapshot(detail())
    await clock.advance(10 * SLOW_MS)
    expect(link.requestCount(READ)).toBe(0)
  })
})

describe('an open thread', () => {
  test('closes a minute after its last watcher has left', async () => {
    link.respond(READ, () => null)
    const leave = threads.watch('thread', listener)
    pushSnapshot(detail())
    await clock.advance(120_000)
    leave()
    await clock.advance(59_999)
    // One millisecond before the thread would close. The new watcher has to cancel the timer, or
    // the stream would be gone during the next two minutes. Leaving again starts a full new
    // minute.
    const leaveAgain = threads.watch('thread', listener)
    await clock.advance(120_000)
    expect(link.openStreams(STREAM)).toHaveLength(1)
    leaveAgain()
    await clock.advance(60_000)
    expect(link.openStreams(STREAM)).toHaveLength(0)
    expect(threads.cached('thread')).toBeNull()
    // Neither an idle timer nor a delayed read may outlive the closed thread.
    expect(clock.pendingTimers).toBe(0)
  })

  test('is read again for every watcher that is added later', async () => {
    link.respond(READ, () => null)
    threads.watch('thread', listener)
    await clock.advance(250)
    expect(link.requestCount(READ)).toBe(0)
    pushSnapshot(detail())
    // The first watcher found nothing loaded and relied on the stream. This one gets a cached copy
    // whose fields may be old, so `watch` schedules a read.
    threads.watch('thread', listener)
    await clock.advance(250)
    expect(link.requestCount(READ)).toBe(1)
  })

  test('is archived as soon as the lists report it', () => {
    threads.watch('thread', listener)
    pushSnapshot(detail())
    const archivedAt = '2026-05-03T07:00:00Z'
    threads.applyThreadSummaries(new Map([['thread', sampleThread({ archivedAt })]]), null)
    expect(threads.cached('thread')?.archivedAt).toBe(archivedAt)
  })

  test('still loads and continues if it is missing in the lists for a moment', async () => {
    link.respond(READ, () => snapshotOf(detail({ messages: [sampleMessage({ text: 'Hel' })] }), 4))
    const listed = new Map([['thread', sampleThread()]])
    const opened = threads.thread('thread')
    // Marks the thread as unlisted while a caller is still waiting for it. No snapshot has been
    // pushed, so the message that the caller receives comes from the scripted read.
    threads.closeUnlistedThreads(new Map(), listed)
    expect((await opened)?.messages).toHaveLength(1)
    threads.watch('thread', listener)
    // The empty map says that the thread was missing before, so this counts as a return: the id
    // leaves `unlistedThreads` and the entry is asked to subscribe again if needed.
    threads.applyThreadSummaries(listed, new Map())
    expect(threads.unlistedThreads.has('thread')).toBe(false)
    pushSnapshot(detail({ messages: [sampleMessage({ text: 'Hel' })] }), 4)
    // This time the thread has a watcher, so it stays open and chunk 5 still reaches it.
    threads.closeUnlistedThreads(new Map(), listed)
    push(textChunk('lo', 5))
    expect(text()).toBe('Hello')
  })

  test('closes a minute after it was read if nobody watches it', async () => {
    const threadPromise = threads.thread('thread')
    pushSnapshot(detail())
    await threadPromise
    // The idle timer starts when the thread is opened, and reading alone doesn't cancel it, so a
    // thread without watchers can't stay subscribed forever.
    await clock.advance(60_000)
    expect(link.openStreams(STREAM)).toHaveLength(0)
  })
})
