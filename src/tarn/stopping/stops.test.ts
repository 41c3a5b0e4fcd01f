/*
 * Presses stops of one chat, of group chats and of everything on a scripted computer with a manual
 * clock, then checks which turns are interrupted and when a stop counts as confirmed. A typical
 * test sets the lists, presses a stop, breaks or delays the link, changes the lists again and
 * reads the recorded commands and `stops.snapshot()`. The helpers work on the shared `computer`
 * and `stops`, which are replaced before each test. Times are relative to the manual clock, so the
 * order of advancing the clock and setting the lists decides whether a turn is older than the
 * stop.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  EMERGENCY_STOP_KEY,
  type PendingStopRequests,
  pendingStopRequestsOf,
  stopRequestKey,
  waitForStops,
} from '../adapter/pendingStops'
import { ComputerReportedError, connectionLostError } from '../link/requestErrors'
import type { Thread } from '../live/projectAndThreadRecords'
import { FEATURE_MODULES } from '../methods/featureModules'
import { settle } from '../testing/manualClock'
import { sampleMessage, sampleProject, sampleThread } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { setLastEmergencyStopAt } from './lastEmergencyStopAt'
import { stopEverything } from './stopEverything'

let computer: ScriptedComputer
let stops: PendingStopRequests
let running: Map<string, string>

/**
 * Reads the clock when it is called, so the same offset gives a later time once the clock has been
 * advanced.
 */
const at = (ms = 0) => new Date(computer.clock.now() + ms).toISOString()

/** Sets the lists: each of these chats is working on the given turn. */
function setRunningTurns(turns: Record<string, string>, requestedAt = at(-60_000), messagedId = ''): void {
  running = new Map(Object.entries(turns))
  // The list contains these three chats whatever is passed. A chat without a turn is listed as
  // idle rather than removed, so `setRunningTurns({})` means that all agents have finished.
  const threads = ['lamp', 'ada', 'worker'].map((id): Thread => {
    const turnId = running.get(id)
    // `hasNewerWork` compares this time with the one from before the stop. A new turn without a
    // new message time counts as work that was already queued.
    const latestUserMessageAt = id === messagedId ? requestedAt : null
    if (!turnId) return sampleThread({ id, projectId: 'shop', latestUserMessageAt })
    // Some threads report only when the turn started.
    const reportedRequestTime = id === 'worker' ? null : requestedAt
    const startedAt = requestedAt
    const latestTurn = {
      turnId,
      state: 'running',
      requestedAt: reportedRequestTime,
      startedAt,
      completedAt: null,
    }
    const session = { status: 'running', activeTurnId: turnId }
    return sampleThread({ id, projectId: 'shop', latestTurn, session, latestUserMessageAt })
  })
  computer.setLists([sampleProject({ id: 'shop' })], threads)
}

const newChat = { threadId: 'new', messageId: 'm', chosenNow: () => ({}) }
/**
 * Collects the thread ID of any command that has one, in the order of sending and with repeats, so
 * two interruptions of one chat give `['lamp', 'lamp']`.
 */
const interruptedThreads = () =>
  computer.commands.flatMap(command => ('threadId' in command ? String(command.threadId) : []))
/** By then, everything that was queued behind a stopped turn would have begun. */
const waitForQueuedTurns = () => computer.clock.advance(4000)
const stopLamp = () => computer.adapter.request('session.cancel', { conversationId: 'lamp' })
/**
 * A confirmed stop is no longer in the snapshot, so `undefined` means that it is confirmed, or
 * that none was requested.
 */
const stopState = (key = stopRequestKey('chat', 'lamp')) => stops.snapshot().get(key)?.state

/**
 * Answers the requests that `stopOtherWork` sends with nothing left to stop. A test that needs a
 * room, a run or a refusal sets another response for the same tag.
 */
function newComputer(): ScriptedComputer {
  const fresh = new ScriptedComputer(FEATURE_MODULES)
  fresh.link.respond('computer.setControlEnabled', () => null)
  fresh.link.respond('tarnbotRoom.list', () => [])
  fresh.link.respond('automation.list', () => ({ definitions: [], runs: [] }))
  return fresh
}

// `stops` belongs to one computer, so it has to be fetched again after `computer` is replaced.
beforeEach(() => {
  computer = newComputer()
  stops = pendingStopRequestsOf(computer.adapter)
  setRunningTurns({ lamp: 'one' })
})

test('a stop without a connection is shown, sent as soon as there is one, and confirmed', async () => {
  computer.link.setState('offline')
  const stopped = stopLamp()
  expect(stopState()).toBe('stopping')
  await computer.clock.advance(600_000)
  // Ten minutes without a connection make the stop unconfirmed, but nothing has been sent yet.
  expect([stopState(), interruptedThreads()]).toEqual(['unconfirmed', []])
  computer.link.setState('open')
  // The turn was requested 15 minutes ago and the stop was pressed 10 minutes ago. The turn is
  // thus 5 minutes older than the stop, and `isWorkOver` lets the stop go out.
  setRunningTurns({ lamp: 'one' }, at(-900_000))
  await stopped
  expect([stopState(), interruptedThreads()]).toEqual([undefined, ['lamp']])
})

test("a late stop doesn't end work that began since, also if the link broke as it was pressed, or the phone slept", async () => {
  const stopAll = () => stopEverything(computer.adapter, { conversationId: 'lamp' })
  for (const stop of [stopLamp, stopAll])
    for (const link of ['offline', 'silent', 'asleep']) {
      // The previous pass left turn `two` running, so each pass starts again from turn `one`.
      setRunningTurns({ lamp: 'one' })
      if (link === 'offline') computer.link.setState('offline')
      computer.link.respond('orchestration.dispatchCommand', () => new Promise(() => {}))
      const stopped = stop()
      await computer.clock.advance(1000)
      // The commands of all six passes add up, and a stop over an open link may already have been
      // sent here. Only commands after this count would hit the newer work.
      const before = interruptedThreads().length
      // While the phone sleeps, its timers stand still, and it wakes up with another connection.
      if (link === 'asleep') computer.clock.adjust(600_000)
      else computer.link.setState('offline')
      await computer.clock.advance(link === 'asleep' ? 0 : 600_000)
      computer.link.respond('orchestration.dispatchCommand', () => 'taken')
      if (link === 'asleep') computer.link.switchConnection()
      else computer.link.setState('open')
      await settle()
      // The default request time is one minute ago, while the stop was pressed about ten minutes
      // ago. Turn `two` is therefore about nine minutes newer than the stop and must continue.
      setRunningTurns({ lamp: 'two' })
      await waitForQueuedTurns()
      await stopped
      expect(interruptedThreads().slice(before)).toEqual([])
    }
})

// The columns are the running turn, the chat with a newer message, whether this phone has started
// work since, and the number of interruptions including the first one.
test.each([
  ['is sent again if the turn is still running', 'one', '', true, 2],
  ['is sent again if a turn is running that was queued before the stop', 'two', '', true, 2],
  ['is sent again if the message was sent before the stop, but reported later', 'two', 'lamp', false, 2],
  ["isn't sent again if the agent is working on a newer message", 'two', 'lamp', true, 1],
])('a stop whose response was lost %s', async (_, turn, messagedId, hasStartedWork, sentCount) => {
  computer.link.respond('orchestration.dispatchCommand', () => new Promise(() => {}))
  void stopLamp()
  await computer.clock.advance(5000)
  if (hasStartedWork) stops.lastStartAt = computer.clock.now()
  // In all rows the turn is dated 5 seconds after the tap, so the date doesn't tell them apart.
  // `hasNewerWork` holds back the second attempt only if the turn has changed, a newer message is
  // known and `lastStartAt` is later than the tap.
  setRunningTurns({ lamp: turn }, at(), messagedId)
  computer.switchConnection()
  await settle()
  expect(interruptedThreads()).toHaveLength(sentCount)
  expect(stopState()).toBe(sentCount === 1 ? undefined : 'stopping')
  // A new tap is sent immediately, whatever is running.
  void stopLamp()
  await settle()
  expect(interruptedThreads()).toHaveLength(sentCount + 1)
  expect(stopState()).toBe('stopping')
})

test('a stop is sent again as soon as the connection is replaced, even if the user has sent a message since', async () => {
  computer.link.respond('orchestration.dispatchCommand', () => new Promise(() => {}))
  void stopLamp()
  for (const sentCount of [2, 3, 4]) {
    await computer.clock.advance(5000)
    // This makes `stopChat` compare the chat with its earlier state. The phone still lists turn
    // `one`, so `hasNewerWork` returns false and the stop goes out again.
    stops.lastStartAt = computer.clock.now()
    // The lists never arrive over the new connection.
    computer.link.switchConnection()
    await settle()
    expect(interruptedThreads()).toHaveLength(sentCount)
  }
})

test("a stop of a group chat that arrives minutes late doesn't end what was requested since", async () => {
  const ended: unknown[] = []
  computer.link.respond('tarnbotRoom.cancel', payload => ended.push(payload))
  const deliveries = [{ memberId: 'moth', state: 'running' }]
  computer.link.setState('offline')
  for (const roomId of ['old', 'new']) void computer.adapter.request('tarnbot.room.cancel', { roomId })
  // A line without a `senderId` is the user's own, and its time decides whether the room was set
  // to work after the stop.
  const roomWithUserMessage = (id: string, ms: number) => ({
    id,
    lines: [{ id: 'mine', createdAt: at(ms) }],
    deliveries,
  })
  // These times are worked out when the list is requested, 10 minutes after the tap. The message
  // in `old` is then 100 seconds older than the stop, and the one in `new` is 599 seconds newer,
  // so only `old` is cancelled.
  computer.link.respond('tarnbotRoom.list', () => [
    roomWithUserMessage('old', -700_000),
    roomWithUserMessage('new', -1000),
  ])
  await computer.clock.advance(600_000)
  computer.link.setState('open')
  await settle()
  expect([ended, stops.snapshot().size]).toEqual([[{ roomId: 'old' }], 0])
})

test("stops what was running when the stop was pressed, however far behind the phone's clock is", async () => {
  const behind = 1_200_000
  computer.adapter.phone.computerTime = time => time + behind
  const trigger = { type: 'schedule' }
  // The computer's clock is 20 minutes ahead, so this run was created one minute before the stop.
  // Compared with the phone's own time, it would seem 19 minutes newer than the stop and would be
  // left running.
  const run = { id: 'run', automationId: 'task', status: 'running', trigger, createdAt: at(behind - 60_000) }
  computer.link.respond('automation.list', () => ({ definitions: [], runs: [run] }))
  computer.link.respond('automation.cancelRun', () => ({ run: { ...run, status: 'cancelled' } }))
  computer.link.setState('offline')
  void stopLamp()
  void stopEverything(computer.adapter)
  computer.link.setState('open')
  setRunningTurns({ lamp: 'one' }, at(behind - 60_000))
  await settle()
  // The stop of the chat and the emergency stop are separate requests, and both interrupt the same
  // turn.
  expect(interruptedThreads()).toEqual(['lamp', 'lamp'])
  expect(computer.link.requests.filter(({ tag }) => tag === 'automation.cancelRun')).toHaveLength(1)
})

test.each([
  ['deleted', 'offline', false, 0],
  ['deleted', 'open', false, 0],
  ['archived', 'offline', false, 0],
  ['archived', 'offline', true, 1],
  ['archived', 'open', true, 1],
] as const)(
  'confirms a stop in the chat of a Tarnbot that was %s at the computer (link: %s, still working: %s)',
  async (change, link, isWorking, sentCount) => {
    const tarnbot = { agentKind: 'tarnbot', configured: true, projectId: 'moth', coordinatorThreadId: 'ada' }
    // A deleted Tarnbot has no summary, so there is no thread to stop and the stop is confirmed
    // without a command. An archived one still leads to its thread `ada`, whose agent may be
    // working.
    const summaries = change === 'archived' ? [{ ...tarnbot, archivedAt: at() }] : []
    computer.link.respond('projectAgent.listSummaries', () => ({ summaries }))
    setRunningTurns(isWorking ? { ada: 'one' } : {})
    computer.link.setState(link)
    void computer.adapter.request('session.cancel', { conversationId: 'tarnbot:moth' })
    if (link === 'offline') {
      await computer.clock.advance(600_000)
      computer.link.setState('open')
      setRunningTurns(isWorking ? { ada: 'one' } : {}, at(-900_000))
    }
    await computer.clock.advance(1000)
    expect([interruptedThreads(), stops.snapshot().size]).toEqual([Array(sentCount).fill('ada'), 0])
  },
)

test("a lost response and a refusal don't confirm a stop", async () => {
  // The response reads this variable at each request, so assigning to it changes how the next
  // attempt ends.
  let failure: Error | null = connectionLostError()
  computer.link.respond('orchestration.dispatchCommand', () => (failure ? Promise.reject(failure) : 'taken'))
  void stopLamp()
  await settle()
  expect(stopState()).toBe('stopping')
  // The lists still show the chat as busy, so `stopChat` throws this refusal on instead of taking
  // it as a sign that the agent is idle.
  failure = new Error('Not now')
  computer.switchConnection()
  await settle()
  expect(stopState()).toBe('unconfirmed')
  failure = null
  // Nothing is tapped and the connection isn't replaced here, so the stop has to be repeated by
  // itself within these 5 seconds.
  await computer.clock.advance(5000)
  expect(stopState()).toBeUndefined()
})

test('messages that are sent after a stop reach the agents after it', async () => {
  computer.link.respond('tarnbotRoom.send', () => ({}))
  let respondToStop = () => {}
  computer.link.respond(
    'orchestration.dispatchCommand',
    payload =>
      new Promise<string>(done => {
        // Only the interruption is held back. Other commands are answered at once, so a message
        // that is missing below was waiting for the stop and not for its own response.
        if (JSON.stringify(payload).includes('thread.turn.interrupt')) respondToStop = () => done('taken')
        else done('taken')
      }),
  )
  // Searches the payloads for the text, because the existing chat, the new chat and the group chat
  // send it with different requests.
  const sentMessages = () =>
    computer.link.requests.filter(({ payload }) => JSON.stringify(payload).includes('"text":"Again"'))
  void stopLamp()
  await settle()
  const text = 'Again'
  void computer.adapter.request('conversation.send', { conversationId: 'lamp', text })
  void computer.adapter.request('session.start', { ...newChat, projectId: 'shop', text })
  void computer.adapter.request('tarnbot.room.send', { roomId: 'room', text })
  await settle()
  expect(sentMessages()).toHaveLength(0)
  respondToStop()
  await settle()
  expect(sentMessages()).toHaveLength(3)
})

test("queued turns and runs don't begin after an emergency stop", async () => {
  const run = { automationId: 'errands', trigger: { type: 'schedule' }, createdAt: at(-1000) }
  // Both runs are older than the stop, but `succeeded` has already ended, so `isRunActive` leaves
  // only `claimed` to cancel. The refusal of that request is expected and doesn't fail the stop.
  const runs = ['claimed', 'succeeded'].map(status => ({ ...run, id: status, status }))
  const cancelled: unknown[] = []
  computer.link.respond('automation.list', () => ({ definitions: [], runs }))
  computer.link.respond('automation.cancelRun', payload => {
    cancelled.push(payload)
    throw new Error('This run is already over.')
  })
  setRunningTurns({ ada: 'one' })
  void stopEverything(computer.adapter)
  await settle()
  expect(cancelled).toEqual([{ runId: 'claimed' }])
  // Turn `two` isn't older than the stop, but it takes the place of turn `one`, which the stop has
  // just ended. It counts as queued behind that turn and is interrupted as well.
  setRunningTurns({ ada: 'two' }, at())
  await settle()
  expect(interruptedThreads()).toEqual(['ada', 'ada'])
  setRunningTurns({})
  await waitForQueuedTurns()
  expect(stops.snapshot().size).toBe(0)
})

test('an emergency stop is confirmed only when nothing is running, including turns that began because of it', async () => {
  setRunningTurns({ lamp: 'one', ada: 'two' })
  let isOver = false
  void stopEverything(computer.adapter).then(() => {
    isOver = true
  })
  await settle()
  expect(interruptedThreads()).toEqual(['lamp', 'ada'])
  // Both stopped turns are gone and another chat begins. `worker` reports no request time, so its
  // start time has to show that the turn belongs to the queue.
  setRunningTurns({ worker: 'three' }, at())
  await settle()
  expect([interruptedThreads(), isOver]).toEqual([['lamp', 'ada', 'worker'], false])
  await computer.clock.advance(6000)
  // `control` is false because the request to turn off control of the screen has been answered.
  // The one remaining chat is `worker`.
  expect(stops.snapshot().get(EMERGENCY_STOP_KEY)).toMatchObject({
    state: 'unconfirmed',
    left: { control: false, chats: 1 },
  })
  setRunningTurns({})
  await waitForQueuedTurns()
  expect([stops.snapshot().size, isOver]).toEqual([0, true])
})

test("an emergency stop is confirmed as soon as the last agent is idle, and doesn't end what the user starts since", async () => {
  void stopEverything(computer.adapter)
  await computer.clock.advance(4000)
  expect(stopState(EMERGENCY_STOP_KEY)).toBe('stopping')
  // Called while the stop is still pending, so awaiting it below shows that work held back by a
  // stop is released when the stop is confirmed.
  const stopped = waitForStops(computer.adapter)
  setRunningTurns({})
  // The clock isn't advanced here. An idle list is enough to confirm the stop, while the watch for
  // queued turns goes on in the background.
  await settle()
  expect(stopState(EMERGENCY_STOP_KEY)).toBeUndefined()
  await stopped
  setRunningTurns({ worker: 'new' }, at())
  await waitForQueuedTurns()
  expect(interruptedThreads()).toEqual(['lamp'])
})

test('an emergency stop is confirmed even if the chat on screen is idle or gone', async () => {
  computer.link.respond('orchestration.dispatchCommand', payload => {
    if (!JSON.stringify(payload).includes('"lamp"')) throw new Error('Nothing runs there.')
    setRunningTurns({})
    return 'taken'
  })
  for (const conversationId of ['ada', 'gone']) {
    // The turn is named after the chat on screen, so the second pass has a new turn that the first
    // stop doesn't know.
    setRunningTurns({ lamp: conversationId })
    void stopEverything(computer.adapter, { conversationId })
    await waitForQueuedTurns()
    expect(stops.snapshot().size).toBe(0)
  }
  const controlled = computer.link.requests.filter(({ tag }) => tag === 'computer.setControlEnabled')
  // In the first pass, the idle chat `ada` exists and is named in the request. In the second,
  // `gone` isn't in the lists, so `stopEverything` falls back to the running chat `lamp`.
  expect(controlled.map(({ payload }) => payload)).toMatchObject([{ threadId: 'ada' }, { threadId: 'lamp' }])
})

test('an emergency stop keeps agents off the screen, even if its chat has just been deleted on the computer', async () => {
  const offFor: string[] = []
  computer.link.respond('computer.setControlEnabled', payload => {
    const { threadId } = payload as { threadId: string }
    // `disableControl` takes this refusal as a missing chat and repeats the request for the
    // computer as a whole.
    if (threadId === 'lamp') throw new Error('There is no such chat.')
    offFor.push(threadId)
  })
  void stopEverything(computer.adapter, { conversationId: 'lamp' })
  await settle()
  expect(offFor).toEqual(['desktop'])
})

test('an emergency stop is confirmed when the work ends, even if the computer refuses its other requests', async () => {
  for (const tag of ['computer.setControlEnabled', 'tarnbotRoom.list', 'automation.list'])
    computer.link.respond(tag, () => Promise.reject(new Error('Computer use is turned off.')))
  // The three refusals count as answers, so the stop then depends on the lists alone: it stays
  // pending while `lamp` is busy and ends with its turn.
  void stopEverything(computer.adapter)
  await waitForQueuedTurns()
  expect(stopState(EMERGENCY_STOP_KEY)).toBe('stopping')
  setRunningTurns({})
  await settle()
  expect(stopState(EMERGENCY_STOP_KEY)).toBeUndefined()
})

test("a group chat in which nobody speaks counts as stopped, whatever the text of the computer's refusal", async () => {
  // `isRoomIdle` goes by the error code `no_active_turn` and not by the message, so the wording
  // can change without leaving the stop unconfirmed.
  const refusal = new ComputerReportedError(
    'Nothing is running in this group chat.',
    'tarnbot.no_active_turn',
  )
  computer.link.respond('tarnbotRoom.cancel', () => Promise.reject(refusal))
  void computer.adapter.request('tarnbot.room.cancel', { roomId: 'watch' })
  await settle()
  expect(stops.snapshot().size).toBe(0)
})

test("after a silent link has resumed, a stop doesn't end work that began since, and is confirmed", async () => {
  computer.switchConnection()
  let finishSync = () => {}
  // Keeps the sync unfinished until `finishSync` is called. Until then the phone knows only the
  // old lists, in which turn `one` is running.
  computer.link.respond('server.getEnvironment', () => new Promise<void>(resolve => (finishSync = resolve)))
  computer.link.setState('offline')
  const stopped = Promise.all([stopEverything(computer.adapter), stopLamp()])
  await computer.clock.advance(120_000)
  computer.link.resumeListeners.notify()
  computer.link.setState('open')
  await settle()
  // Pending events arrive one by one.
  const latestTurn = {
    turnId: 'new',
    state: 'running',
    requestedAt: at(),
    startedAt: at(),
    completedAt: null,
  }
  const thread = sampleThread({ id: 'lamp', projectId: 'shop', latestTurn })
  // This turn was requested two minutes after the stops. If they didn't wait for the end of the
  // sync, they would act on the outdated turn `one` and interrupt the chat during its new work.
  computer.link.push('orchestration.subscribeShell', { kind: 'thread-upserted', thread })
  finishSync()
  computer.link.respond('server.getEnvironment', () => ({}))
  await waitForQueuedTurns()
  await stopped
  expect(interruptedThreads()).toEqual([])
})

test.each([
  ['leaves the screen to work that began since', true],
  ['takes the screen if nothing began since', false],
])('an emergency stop that arrives late %s', async (_, hasNewWork) => {
  setRunningTurns({ lamp: 'old' })
  computer.link.setState('offline')
  void stopEverything(computer.adapter)
  await computer.clock.advance(600_000)
  computer.link.setState('open')
  // Turn `old` gets the default time, which is nine minutes after the stop. It must end all the
  // same, because `stopEverything` noted it as running when the stop was pressed and doesn't look
  // at its time again.
  setRunningTurns({ lamp: hasNewWork ? 'new' : 'old' }, hasNewWork ? at() : undefined)
  await computer.clock.advance(5000)
  expect(computer.link.requestCount('computer.setControlEnabled')).toBe(hasNewWork ? 0 : 1)
})

test('a turn that begins because of an emergency stop is stopped, too, even if the stop took minutes to arrive', async () => {
  for (const link of ['offline', 'silent']) {
    if (link === 'silent')
      for (const tag of ['orchestration.dispatchCommand', 'tarnbotRoom.list'])
        computer.link.respond(tag, () => new Promise(() => {}))
    if (link === 'offline') computer.link.setState('offline')
    setRunningTurns({ lamp: link })
    // The turn is named after the link, so each pass stops a turn that the previous one didn't
    // have.
    void stopEverything(computer.adapter)
    await computer.clock.advance(600_000)
    computer.link.respond('orchestration.dispatchCommand', () => 'taken')
    computer.link.respond('tarnbotRoom.list', () => [])
    if (link === 'offline') computer.link.setState('open')
    else computer.link.switchConnection()
    setRunningTurns({ lamp: link })
    await settle()
    await computer.clock.advance(1000)
    // This turn begins ten minutes after the tap, but only a second after the stop got through.
    // The wait for queued turns counts from the sending or from the last ended turn, not from the
    // tap, so it is still interrupted.
    setRunningTurns({ worker: link }, at())
    await settle()
    expect([link, interruptedThreads().at(-1)]).toEqual([link, 'worker'])
    setRunningTurns({})
    await waitForQueuedTurns()
    expect(stops.snapshot().size).toBe(0)
  }
})

test('work that begins minutes after an emergency stop continues, even if another agent never becomes idle', async () => {
  setRunningTurns({ lamp: 'one' })
  void stopEverything(computer.adapter, { conversationId: 'ada' })
  await computer.clock.advance(1000)
  const sendMessage = (text: string) =>
    void computer.adapter.request('conversation.send', { conversationId: 'ada', text })
  sendMessage('Do this instead')
  await computer.clock.advance(10_000)
  // The turn of `ada` is dated 11 seconds after the stop, and this phone has sent a message since.
  // It therefore continues, while `lamp` still has to end.
  setRunningTurns({ lamp: 'one', ada: 'two' }, at())
  await computer.clock.advance(120_000)
  sendMessage('And this')
  // The stop was sent long ago, so the message doesn't wait for it.
  await computer.clock.advance(10)
  expect(computer.commands.at(-1)).toMatchObject({ message: { text: 'And this' } })
  const deliveries = [{ memberId: 'moth', state: 'running' }]
  // This room is at work and has no message from the user, so repeating `stopOtherWork` would
  // cancel it. The single request expected below shows that the computer's first answer is
  // remembered.
  computer.link.respond('tarnbotRoom.list', () => [{ id: 'room', deliveries }])
  const before = computer.link.requests.length
  // The stop is sent again.
  computer.link.switchConnection()
  await settle()
  setRunningTurns({ lamp: 'one', ada: 'two' }, at(), 'worker')
  await computer.clock.advance(2000)
  setRunningTurns({ lamp: 'one', ada: 'two', worker: 'three' }, at())
  await computer.clock.advance(2000)
  expect(computer.link.requests.slice(before).map(({ payload }) => payload)).toMatchObject([
    { type: 'thread.turn.interrupt', threadId: 'lamp' },
  ])
  expect(stops.snapshot().get(EMERGENCY_STOP_KEY)?.left).toEqual({ control: false, chats: 1 })
  computer.link.setState('offline')
  void stopEverything(computer.adapter)
  // Agents may control the computer again, so it is unknown what is still running.
  expect(stops.snapshot().get(EMERGENCY_STOP_KEY)?.left).toBeNull()
})

test('work that the user starts minutes after an emergency stop continues, even if a chat refuses to stop, or if the app is restarted', async () => {
  const roomWithUserMessage = (id: string, ms: number) => {
    // The newest line in both rooms comes from a Tarnbot. It must not count as a request from the
    // user, or the room `old` would be spared as well.
    const lines = [
      { id: 'mine', createdAt: at(ms) },
      { id: 'theirs', senderId: 'moth', createdAt: at() },
    ]
    return { id, lines, deliveries: [{ memberId: 'moth', state: 'running' }] }
  }
  const ended: unknown[] = []
  computer.link.respond('tarnbotRoom.cancel', payload => {
    ended.push(payload)
    return {}
  })
  computer.link.respond('orchestration.dispatchCommand', payload => {
    // The chat refuses to stop but stays in the lists as busy, so the emergency stop keeps failing
    // and is tried again during the two minutes below.
    if (JSON.stringify(payload).includes('"lamp"')) throw new Error('Nothing runs there.')
    ended.push(payload)
    return 'taken'
  })
  const pressedAt = computer.clock.now()
  void stopEverything(computer.adapter)
  await computer.clock.advance(123_000)
  computer.link.respond('tarnbotRoom.list', () => [roomWithUserMessage('new', -1000)])
  setRunningTurns({ lamp: 'one', ada: 'new' }, at(-1000))
  await computer.clock.advance(20_000)
  expect(ended).toEqual([])
  computer.link.respond('tarnbotRoom.list', () => [
    roomWithUserMessage('new', -1000),
    roomWithUserMessage('old', -600_000),
  ])
  // Passing `pressedAt` stands for a restart: no turn is noted as running at the tap, so turns are
  // judged by their times. The message in `old` is about 457 seconds older than the tap, while
  // `new` and the listed turns are about two minutes newer or more.
  void stopEverything(computer.adapter, { pressedAt })
  await settle()
  expect(ended).toEqual([{ roomId: 'old' }])
  await waitForQueuedTurns()
  const before = computer.link.requests.length
  // With `isAnswered`, rooms, runs and the screen are left alone, and the listed turns are all
  // newer than the tap, so there is nothing to send.
  void stopEverything(computer.adapter, { pressedAt, isAnswered: true })
  await settle()
  setRunningTurns({ lamp: 'one', ada: 'new', worker: 'newer' }, at(1000))
  await settle()
  expect(computer.link.requests.slice(before)).toEqual([])
})

test('work that was requested right after an emergency stop continues after a restart of the app, even if another agent never stopped', async () => {
  for (const [id, startOffsetMs] of [
    ['ada', -290_000],
    ['lamp', -301_000],
  ] as const) {
    // The stop was pressed 300 seconds ago. The turn of `ada` began 10 seconds after it and
    // continues. The turn of `lamp` began one second before it, is interrupted, and keeps the stop
    // pending because it stays in the lists.
    setRunningTurns({ [id]: 'one' }, at(startOffsetMs))
    void stopEverything(computer.adapter, { pressedAt: computer.clock.now() - 300_000, isAnswered: true })
    await settle()
  }
  expect([interruptedThreads(), stops.snapshot().size]).toEqual([['lamp'], 1])
})

test('nothing counts as stopped before the computer has reported what is running, even if the app has just been opened', async () => {
  // This computer has received no lists yet. An empty set of chats must not pass for idle agents,
  // which is why both kinds of stop check `hasSyncedLists`.
  computer = newComputer()
  const pressedAt = computer.clock.now() - 1000
  void stopEverything(computer.adapter, { pressedAt })
  void computer.adapter.request('session.cancel', { conversationId: 'lamp', pressedAt })
  await computer.clock.advance(2000)
  setRunningTurns({ lamp: 'one' })
  await settle()
  expect(interruptedThreads()).toEqual(['lamp', 'lamp'])
})

test("a chat that was waiting for its worktree doesn't begin after an emergency stop", async () => {
  const worktreeCreation = Promise.withResolvers<unknown>()
  computer.link.respond('git.createDetachedWorktree', () => worktreeCreation.promise)
  const begin = () =>
    computer.adapter.request('session.start', {
      ...newChat,
      projectId: 'shop',
      text: 'Begin',
      // Replaces the choice in `newChat`, so that the start has to wait for the worktree and the
      // emergency stop falls into that wait.
      chosenNow: () => ({ workspaceMode: 'worktree' }),
    })
  const failureText = begin().catch(String)
  await computer.clock.advance(1000)
  void stopEverything(computer.adapter)
  setRunningTurns({})
  // The stop is long over when the worktree is ready. The start must still be refused, because it
  // was requested before the stop.
  await computer.clock.advance(60_000)
  worktreeCreation.resolve({ worktree: { path: '/copy', branch: 'copy' } })
  expect(await failureText).toContain('wasn’t sent because you tapped “Emergency stop”')
  const wasSent = () => JSON.stringify(computer.commands).includes('"text":"Begin"')
  expect(wasSent()).toBe(false)
  // Requested a minute after the stop, so the same call now goes through.
  await begin()
  expect(wasSent()).toBe(true)
})

const DRAFT_RESTORED =
  'This wasn’t sent because you tapped “Emergency stop”. Your text is back where you typed it.'
const NOT_STARTED = 'Nothing was started because you tapped “Emergency stop”.'

// The two rows for `conversation.send` differ in their `messageId`. Without one, no draft is
// mentioned.
test.each<[string, string, object, string]>([
  [
    'a message',
    'conversation.send',
    { conversationId: 'lamp', text: 'Hello', messageId: 'm' },
    DRAFT_RESTORED,
  ],
  ['a message to a group chat', 'tarnbot.room.send', { roomId: 'room', text: 'Hello' }, DRAFT_RESTORED],
  ['a text from no message field', 'conversation.send', { conversationId: 'lamp', text: 'Hi' }, NOT_STARTED],
  ['a retry', 'session.retry', { conversationId: 'lamp', how: 'continue' }, NOT_STARTED],
  ['"Run now"', 'automations.runNow', { id: 'task' }, NOT_STARTED],
  ['"Resume"', 'tarnbot.resume', { tarnbotId: 'ada' }, NOT_STARTED],
])(
  'an emergency stop mentions the draft only if a message was restored to it: %s',
  async (_, method, params, text) => {
    let confirmStop = () => {}
    computer.link.respond(
      'orchestration.dispatchCommand',
      () => new Promise(done => (confirmStop = () => done('taken'))),
    )
    // A pending stop holds back the request under test, which leaves time to press the emergency
    // stop before the request goes out.
    void stopLamp()
    await settle()
    const refused = computer.adapter.request(method as never, params as never).catch(({ message }) => message)
    // `wasEmergencyStoppedSince` needs a request that is strictly older than the stop. Without
    // this second, both would have the same time and the request would be sent.
    await computer.clock.advance(1000)
    setLastEmergencyStopAt(computer.clock.now())
    confirmStop()
    await settle()
    // The time is kept in a module and not in the computer, so a new computer doesn't clear it.
    setLastEmergencyStopAt(0)
    expect(await refused).toBe(text)
  },
)

test.each<[string, string, object]>([
  ['a message', 'conversation.send', { conversationId: 'lamp', text: 'Hello', messageId: 'm' }],
  [
    'a message that is sent again',
    'conversation.send',
    { conversationId: 'lamp', text: 'Hello', messageId: 'm', retry: true },
  ],
  ['a retry', 'session.retry', { conversationId: 'lamp', how: 'resend', messageId: 'old' }],
  ['an edit', 'session.editAndResend', { conversationId: 'lamp', text: 'New', messageId: 'old' }],
])('an emergency stop also applies to %s while the chat is being synced', async (_, method, params) => {
  const messages = [sampleMessage({ id: 'old', role: 'user' })]
  const thread = sampleThread({ id: 'lamp', projectId: 'shop', messages, activities: [] })
  computer.link.respond('server.getEnvironment', () => ({}))
  computer.link.respond('orchestration.getThreadDetailSnapshot', () => ({ thread }))
  computer.link.switchConnection()
  // Turns success into `sent`, so a request that slips through fails the comparison with a
  // readable value.
  const failureText = computer.adapter.request(method, params).then(
    () => 'sent',
    ({ message }) => message,
  )
  await computer.clock.advance(1000)
  setLastEmergencyStopAt(computer.clock.now())
  await computer.clock.advance(5000)
  setRunningTurns({})
  // The chat is synced only now, 6 seconds after the request and 5 after the emergency stop. A
  // check made just at the time of the request would miss the stop.
  computer.setThread(thread)
  await computer.clock.advance(2000)
  setLastEmergencyStopAt(0)
  expect(await failureText).toContain('because you tapped “Emergency stop”')
  expect(computer.commands).toEqual([])
})

test('work that is requested on the computer seconds after an emergency stop continues, even if another agent never becomes idle', async () => {
  setRunningTurns({ lamp: 'one', ada: 'one' })
  void stopEverything(computer.adapter)
  await settle()
  setRunningTurns({ lamp: 'one' })
  await computer.clock.advance(4000)
  // The first turn of `ada` ended 4 seconds ago, which is longer than the 3 seconds of
  // `QUEUED_START_MS`. Turn `two` thus counts as new work, although the stop is still waiting for
  // `lamp`.
  setRunningTurns({ lamp: 'one', ada: 'two' }, at())
  await waitForQueuedTurns()
  expect(interruptedThreads()).toEqual(['lamp', 'ada'])
})
