/*
 * Runs a link to a desktop computer against a scripted computer and a clock that the tests move by
 * hand, so that reconnects, timeouts and sleep can be checked to the millisecond. A typical test
 * opens a link, sets how HTTP requests and sockets behave, moves the clock, and then compares the
 * frames sent, the sockets opened and the states reported. Changes to the scripted responses apply
 * to later requests, so they have to be made before the step that triggers a new connection. The
 * groups go from connecting through requests, streams and long actions to waking up and disposal.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { record, text } from '../shapes/shapes'
import { settle } from '../testing/manualClock'
import { ScriptedDesktop } from '../testing/scriptedDesktop'
import type { DesktopRpcLink, LinkState } from './desktopRpcLink'
import { connectionLostError, timeoutError, tooManyRequestsError, unreachableError } from './requestErrors'
import { query, receivePendingEvents } from './validatedRequests'

/**
 * Created anew for each test, so that no scripted response, socket or clock time carries over. Its
 * socket property refers to the newest socket, so a test that needs an earlier one must store it
 * before a reconnect.
 */
let desktop: ScriptedDesktop
beforeEach(() => {
  desktop = new ScriptedDesktop()
})

/**
 * The stream followed wherever a test needs one that stays open and has to be requested again
 * after a reconnect.
 */
const SHELL = 'orchestration.subscribeShell'

describe('connecting', () => {
  test('authenticates with headers on native phones, and with a URL token in browsers', async () => {
    await desktop.openLink()
    const common = '?x-tarn-client-build=1.0.17&x-tarn-protocol-epoch=1&x-tarn-protocol-revision=3'
    expect(desktop.socket.url.href).toBe(`ws://studio.local:4870/ws${common}&x-tarn-server-instance=a%2F1`)
    expect(desktop.socket.headers).toEqual({ authorization: 'Bearer secret' })
    expect(desktop.httpRequests.map(({ url }) => url.pathname)).toEqual([
      '/api/auth/session',
      '/ws/negotiate',
    ])
    // The bearer token goes on the socket, but must not go out with the negotiation request.
    expect(desktop.httpRequests[1]?.headers.has('authorization')).toBe(false)
    expect(desktop.httpRequests[1]?.url.searchParams.getAll('x-tarn-required-capability')).toHaveLength(4)

    // Browsers can't set headers on a WebSocket, so there the token has to travel in the URL. It
    // contains a space and a plus sign to check the encoding: the space becomes + and the plus
    // sign becomes %2B. Without that, the token would be read back differently.
    desktop.network.canSendSocketHeaders = false
    await desktop.openLink()
    expect(desktop.socket.url.search.endsWith('&wsToken=once+%2B1')).toBe(true)
    expect(desktop.socket.headers).toBeUndefined()
  })

  // The same status means different things by path: 401 from the session check makes the link
  // unauthorized, while 401 from the negotiation is treated as a passing failure. A 200 with
  // authenticated set to false counts as a refusal too.
  const refusals: [path: string, status: number, body: object, becomes: LinkState][] = [
    ['/api/auth/session', 401, {}, 'unauthorized'],
    ['/api/auth/session', 200, { authenticated: false }, 'unauthorized'],
    ['/api/auth/session', 500, {}, 'offline'],
    ['/ws/negotiate', 401, {}, 'offline'],
    ['/ws/negotiate', 426, {}, 'offline'],
  ]
  test.each(refusals)(
    'when %s responds with %i %j, the link becomes %s',
    async (path, status, body, becomes) => {
      desktop.httpResponses.set(path, { status, body })
      const { link } = await desktop.openLink()
      expect([link.currentState, link.isDesktopAppOutdated]).toEqual([becomes, status === 426])
      // An offline link has one timer for its next attempt. An unauthorized link must have none,
      // because it doesn't try again by itself.
      expect(desktop.clock.pendingTimers).toBe(becomes === 'offline' ? 1 : 0)
    },
  )

  test('retries after 0.5, 1, 2, 4, 8, 15 and 15 seconds, and starts at 0.5 again once the link was open', async () => {
    desktop.httpResponses.set('/ws/negotiate', { status: 500 })
    const { link, states } = await desktop.openLink()
    // Each wait is checked on both sides: nothing is sent 1 ms before its end, and one attempt is
    // made at its end. An attempt that gets as far as the negotiation makes two HTTP requests, the
    // session check and the negotiation, hence before + 2. The second 15 seconds show that the
    // delay stops growing.
    for (const wait of [500, 1000, 2000, 4000, 8000, 15_000, 15_000]) {
      const before = desktop.httpRequests.length
      await desktop.clock.advance(wait - 1)
      expect(desktop.httpRequests).toHaveLength(before)
      await desktop.clock.advance(1)
      expect(desktop.httpRequests).toHaveLength(before + 2)
    }
    desktop.httpResponses.set('/ws/negotiate', { body: {} })
    await desktop.clock.advance(15_000)
    expect(link.currentState).toBe('open')
    // Emptied in place, because the link's later states are collected in this same array.
    states.length = 0
    desktop.socket.drop()
    await desktop.clock.advance(500)
    expect(states).toEqual(['offline', 'connecting', 'open'])
  })

  test('gives up on a socket that never opens, and connects again', async () => {
    desktop.acceptsSockets = false
    const { states } = await desktop.openLink()
    desktop.acceptsSockets = true
    // Covers the time until the link gives up on the handshake, plus the first retry delay of 500
    // ms. The abandoned socket must also be closed, or it could still open later beside its
    // replacement.
    await desktop.clock.advance(20_500)
    expect(desktop.sockets.map(socket => socket.isClosed)).toEqual([true, false])
    expect(states).toEqual(['offline', 'connecting', 'open'])
  })

  test('replaces a dead connection within 15 seconds each time, without reporting the link as offline', async () => {
    const { link, states } = await desktop.openLink()
    const receivedValues: unknown[] = []
    link.stream(SHELL, {}, values => receivedValues.push(...values))
    // This stream sends nothing until an event occurs. Its silence must not pass for a long response that is on its
    // way.
    link.stream('projectAgent.subscribe', {}, () => {})
    // Four rounds show that the time allowed for a response doesn't grow with each dead
    // connection. In each round, pongs keep the connection alive for 35 seconds. Then a command
    // goes unanswered, and within 15 seconds it must fail and a new socket must exist, so round 1
    // ends with two sockets.
    for (let death = 1; death <= 4; death++) {
      desktop.socket.deliverValues(SHELL, [death])
      await desktop.advanceWithPongs(35_000)
      // The expectation is attached before the clock moves. If the promise were rejected while
      // nobody listened, the test run would report an unhandled rejection.
      const command = expect(link.request('orchestration.dispatchCommand')).rejects.toEqual(
        connectionLostError(),
      )
      await desktop.clock.advance(15_000)
      await command
      expect(desktop.sockets).toHaveLength(death + 1)
    }
    desktop.socket.deliverValues(SHELL, ['live'])
    expect([receivedValues, states]).toEqual([[1, 2, 3, 4, 'live'], []])
  })

  test('replaces a dead connection within 15 seconds even while the app keeps polling', async () => {
    const { link } = await desktop.openLink()
    const ask = (tag: string) => void link.request(tag).catch(() => {})
    ask('git.status')
    await settle()
    desktop.socket.succeed('git.status', { branch: 'main' })
    await desktop.advanceWithPongs(35_000)
    ask('git.status')
    // 9 and 6 seconds make up the 15 that are allowed after the first unanswered request. The
    // second request, sent in between, must not start the count again, or an app that polls often
    // enough would stay on a dead connection.
    await desktop.clock.advance(9000)
    ask('orchestration.getShellSnapshot')
    await desktop.clock.advance(6000)
    expect(desktop.sockets).toHaveLength(2)
  })

  test('a response that was short before but is long now arrives over a slow network at the second attempt', async () => {
    const { link } = await desktop.openLink()
    const tag = 'git.readWorkingTreeDiff'
    // The promise is wrapped in an object because an async function that returns a promise waits
    // for it. Without the wrapper, awaiting ask() would mean awaiting the response, which can't
    // come before the test goes on.
    const ask = async () => {
      await desktop.advanceWithPongs(10_000)
      const answer = link.request(tag)
      await settle()
      return { answer }
    }
    await ask()
    desktop.socket.succeed(tag)
    // The first response was empty, so the second request is expected to be answered quickly and
    // loses its connection after 15 seconds. That failure has to teach the link patience: the
    // third request is still waiting after 20 seconds and gets its long answer.
    const first = expect((await ask()).answer).rejects.toEqual(connectionLostError())
    await desktop.clock.advance(15_000)
    await first
    const { answer } = await ask()
    await desktop.clock.advance(20_000)
    desktop.socket.succeed(tag, 'all that an agent has made')
    expect(await answer).toBe('all that an agent has made')
  })

  test("replaces a dead connection within 35 seconds while a long response is due, even if the phone's clock is set back", async () => {
    const { link, states } = await desktop.openLink()
    for (let death = 1; death <= 3; death++) {
      link.stream(SHELL, { death }, () => {})
      await desktop.clock.advance(10_000)
      // Sets the clock back an hour in the middle of the wait. A deadline that relied on the time
      // of day would move an hour away, but the replacement is still due after 10 + 25 = 35
      // seconds.
      desktop.clock.adjust(-3_600_000)
      await desktop.clock.advance(25_000)
      expect(desktop.sockets.length).toBe(death + 1)
      // The streams add up: the new socket carries one request after the first round, two after
      // the second and three after the third. Each one gets its own chunk, so that the next round
      // starts with nothing outstanding but its new stream.
      for (const { id } of desktop.socket.sentFrames(SHELL)) {
        desktop.socket.deliver({ _tag: 'Chunk', requestId: id, values: [0] })
      }
    }
    expect(desktop.sockets.filter(socket => !socket.isClosed)).toHaveLength(1)
    expect(states).toEqual([])
  })

  test('reads the messages that arrived while the app was suspended before it doubts the connection', async () => {
    await desktop.openLink()
    await desktop.advanceWithPongs(4000)
    // The clock jumps a minute, as it does when the app is suspended, so the last message looks
    // more than a minute old. The pong that arrives 2 seconds later must still count, and the
    // connection must not be replaced before it is read.
    desktop.clock.adjust(60_000)
    await desktop.clock.advance(2000)
    desktop.socket.deliver({ _tag: 'Pong' })
    await desktop.advanceWithPongs(10_000)
    expect(desktop.sockets).toHaveLength(1)
  })

  test('goes offline after 35 seconds if no new connection can be made either', async () => {
    const { link, states } = await desktop.openLink()
    // Negotiation requests now get no response at all, so the replacement attempt hangs instead of
    // failing. Until 35 seconds have passed, the link still reports nothing, because the old
    // connection might recover.
    desktop.httpResponses.set('/ws/negotiate', 'silence')
    await desktop.clock.advance(30_000)
    expect(states).toEqual([])
    await desktop.clock.advance(5000)
    expect(states).toEqual(['offline', 'connecting'])
    expect(link.currentState).toBe('connecting')
  })

  test.each([
    ['fails as soon as the link is offline', '', false],
    ['can still arrive if it is long and the network is only slow', 'a'.repeat(50_000), true],
  ])('a change sent over a connection that falls silent %s', async (_, text, isPending) => {
    const { link } = await desktop.openLink()
    const outcome = vi.fn()
    // Both outcomes go to one mock, so no call means that the request is still pending. Its
    // timeout of 300 seconds is far beyond the 35 that pass here, so a failure can only come from
    // the link.
    link.request('todo.update', { text }, 300_000).then(outcome, outcome)
    desktop.httpResponses.set('/ws/negotiate', 'silence')
    await desktop.clock.advance(29_000)
    expect(outcome).not.toHaveBeenCalled()
    await desktop.clock.advance(6000)
    expect(link.currentState).toBe('connecting')
    expect(outcome.mock.calls).toEqual(isPending ? [] : [[connectionLostError()]])
  })

  test('returns to the silent connection when its long message arrives over a slow network', async () => {
    const { link, states } = await desktop.openLink()
    const receivedValues: unknown[] = []
    const follow = () => link.stream(SHELL, {}, values => receivedValues.push(...values))
    follow()
    // Both are stored because the link moves on to another connection during the silence, and the
    // test must show that it comes back to this very one.
    const [first, firstConnection] = [desktop.socket, link.connection]
    link.stream('automation.subscribe', {}, () => {})
    first.deliverValues('automation.subscribe', ['told before'])
    await desktop.clock.advance(100_000)
    // This stream is opened while the first connection is silent. Both followers write to the same
    // array, so a value that was delivered twice would show up twice.
    const stopLater = follow()
    expect(first.isClosed).toBe(false)
    const onResumed = vi.fn()
    expect(link.connection).not.toBe(firstConnection)
    link.onConnectionResumed(onResumed)
    first.deliverValues(SHELL, ['all that there is'])
    expect(onResumed).toHaveBeenCalledOnce()
    expect(link.connection).toBe(firstConnection)
    expect(receivedValues).toEqual(['all that there is'])
    expect(desktop.sockets.filter(socket => !socket.isClosed)).toEqual([first])
    // One frame is the original request. The other belongs to the stream that was opened in the
    // meantime: when the link returns to this connection, it must ask for that stream here too, or
    // its follower would hear nothing.
    expect(first.sentFrames(SHELL)).toHaveLength(2)
    stopLater()
    first.deliverValues(SHELL, ['nobody asked'])
    expect([receivedValues.length, states]).toEqual([1, []])
  })

  test.each([
    ['stays open while a long chat is still arriving', false],
    ['is closed if the long chat had already arrived', true],
  ])('a silent connection %s, once a new connection has delivered everything else', async (_, hadCome) => {
    const { link } = await desktop.openLink()
    const [CHAT, TASKS, long] = [
      'orchestration.subscribeThread',
      'automation.subscribe',
      'a'.repeat(1_000_000),
    ]
    for (const tag of [SHELL, CHAT]) link.stream(tag, {}, () => {})
    // The first long message makes the link treat the chat as a large stream, which it requests
    // after the lists on later connections.
    desktop.socket.deliverValues(CHAT, [long])
    desktop.socket.drop()
    await desktop.clock.advance(1000)
    const slow = desktop.socket
    slow.deliverValues(SHELL, ['all lists'])
    if (hadCome) slow.deliverValues(CHAT, [long])
    link.stream(TASKS, {}, () => {})
    // This promise is never fulfilled, so the next connection holds the chat back. The slow
    // connection is then the only one on which the chat can still arrive, and it may be closed
    // only if the chat has already come.
    link.deferLargeStreams(new Promise(() => {}))
    await desktop.clock.advance(30_000)
    expect(desktop.socket).not.toBe(slow)
    for (const tag of [SHELL, TASKS]) desktop.socket.deliverValues(tag, ['all of it'])
    expect(slow.isClosed).toBe(hadCome)
  })

  test('returns to a silent connection that delivers its long message while the link is offline, also for requests sent at that moment', async () => {
    const { link } = await desktop.openLink()
    const receivedValues: unknown[] = []
    link.stream(SHELL, {}, values => receivedValues.push(...values))
    const first = desktop.socket
    desktop.httpResponses.set('/ws/negotiate', { status: 503 })
    await desktop.clock.advance(60_000)
    expect(link.currentState).toBe('offline')
    // The callback sends a request while the link is still switching back. By then the old
    // connection must already be the one in use, or this request could disturb the return. Nothing
    // answers it, so its failure is swallowed.
    link.onConnectionResumed(() => void receivePendingEvents(link).catch(() => {}))
    first.deliverValues(SHELL, ['all that there is'])
    expect([receivedValues, link.currentState, first.isClosed]).toEqual([
      ['all that there is'],
      'open',
      false,
    ])
  })

  test('never contacts a computer again that has removed this phone', async () => {
    const { link, states } = await desktop.openLink()
    desktop.httpResponses.set('/api/auth/session', { status: 403 })
    desktop.socket.drop()
    await desktop.clock.advance(500)
    expect(states).toEqual(['offline', 'connecting', 'unauthorized'])
    const before = desktop.httpRequests.length
    // Neither waking up nor the passing of time may lead to another attempt once the computer has
    // answered 403. A request made now fails at once instead of waiting for a connection.
    link.wake('long')
    await desktop.clock.advance(60_000)
    expect(desktop.httpRequests).toHaveLength(before)
    await expect(link.request('git.status')).rejects.toThrow('no longer paired')
  })
})

describe('requests', () => {
  test("a request resolves with the value, or rejects with the computer's error message", async () => {
    const { link } = await desktop.openLink()
    const status = link.request('git.status', { cwd: '/work' })
    await settle()
    expect(desktop.socket.sentFrames('git.status')).toEqual([
      { _tag: 'Request', id: '1', tag: 'git.status', payload: { cwd: '/work' }, headers: [] },
    ])
    desktop.socket.succeed('git.status', { branch: 'main' })
    // A second response to the same request must be ignored, because the promise is already
    // settled and the request is gone.
    desktop.socket.succeed('git.status', { branch: 'answered twice' })
    expect(await status).toEqual({ branch: 'main' })

    const commit = link.request('git.commit')
    await settle()
    desktop.socket.fail('git.commit', { error: { message: 'Nothing to commit.', code: 'EMPTY' } })
    await expect(commit).rejects.toMatchObject({ message: 'Nothing to commit.', code: 'EMPTY' })
    // An open link without requests keeps one timer. More than one here would mean that the
    // timeout of a finished request was left running.
    expect(desktop.clock.pendingTimers).toBe(1)
  })

  test('sends a request to a busy computer up to five times, with growing delays', async () => {
    const { link } = await desktop.openLink()
    // "Busy" doesn't count as refused, so the caller may send the same request again later.
    const refused = expect(link.request('git.pull')).rejects.toMatchObject({
      message: 'Busy',
      delivery: 'not sent',
    })
    // The wait is the computer's 1000 ms times the number of the attempt: 1, 2, 3 and then 4
    // seconds. The four rounds add four retries to the first attempt, so five frames are sent.
    // When the fifth is refused as well, the caller gets the error.
    for (const [retries, wait] of [1000, 2000, 3000, 4000].entries()) {
      await settle()
      desktop.socket.fail('git.pull', { message: 'Busy', retryable: true, retryAfterMs: 1000 })
      await desktop.clock.advance(wait - 1)
      expect(desktop.socket.sentFrames('git.pull')).toHaveLength(retries + 1)
      await desktop.clock.advance(1)
    }
    expect(desktop.socket.sentFrames('git.pull')).toHaveLength(5)
    desktop.socket.fail('git.pull', { message: 'Busy', retryable: true })
    await refused
  })

  test('distinguishes requests that were never sent, got no response, or lost their connection', async () => {
    const { link } = await desktop.openLink()
    const late = expect(link.request('git.fetch', {}, 1000)).rejects.toEqual(timeoutError())
    // Pongs keep the connection alive, so the request fails by its own timeout and not because the
    // link has given up.
    await desktop.advanceWithPongs(1000)
    await late

    const lost = expect(link.request('git.push')).rejects.toEqual(connectionLostError())
    await settle()
    // Without a response to the negotiation, no new connection can open. So the next request is
    // never sent and ends as unreachable, while the push that was already sent ends as lost. The
    // newest socket is still the dropped one, and its single frame shows that the push wasn't
    // repeated.
    desktop.httpResponses.set('/ws/negotiate', 'silence')
    desktop.socket.drop()
    await lost
    const unsent = expect(link.request('git.status', {}, 5000)).rejects.toEqual(unreachableError())
    await desktop.clock.advance(5000)
    await unsent
    expect(desktop.socket.sentFrames('git.push')).toHaveLength(1)
  })

  test('a request that is in progress when the phone falls asleep is sent again after the phone wakes up', async () => {
    const { link } = await desktop.openLink()
    const branch = query(link, 'git.status', {}, record({ branch: text }))
    // Stops 1 ms before 30 seconds are over. The clock then jumps ten minutes, so whatever was due
    // at 30 seconds fires late, as it does after a sleep, and must not fail the query. The answer
    // is given on the new socket that the wake-up opens.
    await desktop.advanceWithPongs(29_999)
    // Overdue timers fire before anything else when the app is back.
    desktop.clock.adjust(600_000)
    await desktop.clock.advance(1)
    link.wake('long')
    await settle()
    desktop.socket.succeed('git.status', { branch: 'main' })
    expect(await branch).toEqual({ branch: 'main' })

    // The allowance for sleep has an end. Here nobody calls wake, and the request must still be
    // rejected with a timeout within the next 11 seconds.
    const unanswered = expect(link.request('git.fetch', {}, 1000)).rejects.toEqual(timeoutError())
    desktop.clock.adjust(600_000)
    await desktop.advanceWithPongs(11_000)
    await unanswered
  })

  test('a request that must be sent soon may still take long to be answered', async () => {
    const { link } = await desktop.openLink()
    const run = () => link.request('automation.runNow', {}, undefined, { sendWithinMs: 5000 })
    const response = run()
    // Four times the limit for sending. The limit ends once the request has been sent, so a slow
    // answer must not be taken for a failure.
    await desktop.advanceWithPongs(20_000)
    desktop.socket.succeed('automation.runNow', 'it runs')
    expect(await response).toBe('it runs')

    desktop.httpResponses.set('/ws/negotiate', 'silence')
    desktop.socket.drop()
    const unsent = expect(run()).rejects.toEqual(unreachableError())
    await desktop.clock.advance(5000)
    await unsent
  })

  test('a request that must be sent soon makes the link reconnect at once, and fails instead of being sent late after the phone has slept', async () => {
    const { link } = await desktop.openLink()
    const run = () => link.request('automation.runNow', {}, undefined, { sendWithinMs: 5000 })
    const negotiate = desktop.httpResponses.get('/ws/negotiate')!
    desktop.httpResponses.set('/ws/negotiate', { status: 503 })
    desktop.socket.drop()
    // After the drop, attempts fail at 0.5, 1.5, 3.5, 7.5 and 15.5 seconds, and the next is due at
    // 30.5. At 20 seconds that is still 10.5 seconds away, so only the request itself can make the
    // link connect without any move of the clock.
    await desktop.clock.advance(20_000)
    expect(link.currentState).toBe('offline')
    desktop.httpResponses.set('/ws/negotiate', negotiate)
    const pressed = run()
    await settle()
    desktop.socket.succeed('automation.runNow', 'it runs')
    expect(await pressed).toBe('it runs')

    desktop.httpResponses.set('/ws/negotiate', 'silence')
    desktop.socket.drop()
    const overslept = expect(run()).rejects.toEqual(unreachableError())
    // Timers don't run while the phone sleeps.
    desktop.clock.adjust(600_000)
    desktop.httpResponses.set('/ws/negotiate', negotiate)
    link.wake('long')
    await settle()
    // The link is open again, but the 5 seconds have passed during the sleep. Sending now would
    // start the task ten minutes after the user asked for it, so the request must fail and no
    // frame may appear on the new socket.
    await overslept
    expect(link.currentState).toBe('open')
    expect(desktop.socket.sentFrames('automation.runNow')).toHaveLength(0)
  })

  test.each([
    ['the old connection if the computer still responds there', true],
    ['a new connection if the old one is dead', false],
  ])('a request sent right after the phone wakes up uses %s, and gets its response', async (_, isAlive) => {
    const { link } = await desktop.openLink()
    const old = desktop.socket
    // Holds the new socket in its handshake until accept is called, so the test decides which of
    // the two connections proves itself first.
    desktop.acceptsSockets = false
    desktop.clock.adjust(600_000)
    link.wake('long')
    const pressed = link.request('automation.runNow', {}, undefined, { sendWithinMs: 5000 })
    const committed = vi.fn()
    link.stream('git.runStackedAction', {}, () => {}, { onEnd: committed })
    await desktop.clock.advance(2000)
    // After 2 seconds, a ping is all that has been sent on either socket. The request and the
    // action must wait until one connection is known to work: if they went out on a dead one,
    // nobody could tell whether the computer had received them.
    expect(desktop.sockets.flatMap(({ frames }) => frames).map(({ _tag }) => _tag)).toEqual(['Ping'])
    if (isAlive) old.deliver({ _tag: 'Pong' })
    else desktop.socket.accept()
    await settle()
    const socket = isAlive ? old : desktop.socket
    socket.succeed('automation.runNow', 'it runs')
    socket.succeed('git.runStackedAction')
    expect(await pressed).toBe('it runs')
    expect(committed).toHaveBeenCalledExactlyOnceWith(null)
  })

  test('a request sent after the phone wakes up waits for a working connection, even if the network is back only seconds later', async () => {
    const { link } = await desktop.openLink()
    const negotiate = desktop.httpResponses.get('/ws/negotiate')!
    desktop.httpResponses.set('/ws/negotiate', { status: 503 })
    desktop.clock.adjust(600_000)
    link.wake('long')
    await desktop.clock.advance(500)
    // The network is back after 5 seconds and the link gets 2 more to connect, 7 in total, so the
    // request still meets its limit of 8. It must appear once on the second socket and not at all
    // on the old one, which hasn't responded since the sleep.
    const pressed = link.request('automation.runNow', {}, undefined, { sendWithinMs: 8000 })
    await desktop.clock.advance(5000)
    desktop.httpResponses.set('/ws/negotiate', negotiate)
    await desktop.clock.advance(2000)
    expect(desktop.sockets.map(socket => socket.sentFrames('automation.runNow').length)).toEqual([0, 1])
    desktop.socket.succeed('automation.runNow', 'it runs')
    expect(await pressed).toBe('it runs')
  })

  test('a request for immediate sending skips the queue, or fails without ever being sent', async () => {
    const { link } = await desktop.openLink()
    const click = () => link.request('computer.input.click', {}, undefined, { sendNowOrFail: true })
    // Twelve ordinary requests are made first, so that a click that joined the queue would have to
    // wait behind them. The click's frame is expected right after the call, before anything is
    // awaited.
    for (let index = 0; index < 12; index++) void link.request('server.getSettings').catch(() => {})
    const clicked = expect(click()).rejects.toThrow('Busy')
    expect(desktop.socket.sentFrames('computer.input.click')).toHaveLength(1)
    // The computer invites a retry after 100 ms, but a click must not be repeated later, when the
    // screen may look different. A second later there is still one frame.
    desktop.socket.fail('computer.input.click', { message: 'Busy', retryable: true, retryAfterMs: 100 })
    await clicked
    await desktop.advanceWithPongs(1000)
    expect(desktop.socket.sentFrames('computer.input.click')).toHaveLength(1)

    desktop.socket.drop()
    await expect(click()).rejects.toEqual(unreachableError())
    await desktop.clock.advance(1000)
    expect(link.currentState).toBe('open')
    // The click that failed while the link was down must not be sent once the link is open again.
    expect(desktop.socket.sentFrames('computer.input.click')).toHaveLength(0)
  })

  test('runs two expensive reads at once, and foreground reads before background ones', async () => {
    const { link } = await desktop.openLink()
    const order: string[] = []
    const readFile = (name: string, priority: 'foreground' | 'background') =>
      void link.request('projects.readFile', { name }, undefined, { priority }).then(() => order.push(name))
    // The first two reads take both permits, so the other four have to queue. The background reads
    // join before the last foreground ones, which shows that priority counts more than the time of
    // arrival. The command isn't an expensive read and goes out beside them.
    for (const name of ['a', 'b']) readFile(name, 'foreground')
    for (const name of ['later 1', 'later 2']) readFile(name, 'background')
    for (const name of ['now 1', 'now 2']) readFile(name, 'foreground')
    void link.request('orchestration.dispatchCommand')
    await settle()
    expect(desktop.socket.sentFrames('projects.readFile')).toHaveLength(2)
    expect(desktop.socket.sentFrames('orchestration.dispatchCommand')).toHaveLength(1)
    for (let served = 0; served < 6; served++) {
      // Each finished read frees a permit for the next one, so the frame at this index exists by
      // the time the loop gets there.
      const { id } = desktop.socket.sentFrames('projects.readFile')[served]!
      desktop.socket.deliver({ _tag: 'Exit', requestId: id, exit: { _tag: 'Success' } })
      await settle()
    }
    expect(order).toEqual(['a', 'b', 'now 1', 'now 2', 'later 1', 'later 2'])
  })

  test('a request that waits too long for a permit leaves the queue, and the others keep their positions', async () => {
    const { link } = await desktop.openLink()
    // These two take both permits and get no response at first. The third request fails while
    // still in the queue, and its error says so instead of reporting a timeout. The fourth then
    // gets the first permit that becomes free.
    for (const cwd of ['a', 'b']) void link.request('git.status', { cwd })
    const impatient = expect(link.request('git.status', {}, 1000)).rejects.toEqual(tooManyRequestsError())
    const patient = link.request('git.status', { cwd: 'patient' })
    await desktop.advanceWithPongs(1000)
    await impatient
    desktop.socket.succeed('git.status')
    await settle()
    expect(desktop.socket.sentFrames('git.status').at(-1)?.payload).toEqual({ cwd: 'patient' })
    desktop.socket.succeed('git.status', 'clean')
    expect(await patient).toBe('clean')
  })
})

describe('streams', () => {
  // Restarts are noted in the same array as the values, so one comparison covers both and their
  // order.
  function follow(link: Pick<DesktopRpcLink, 'stream'>, tag = SHELL) {
    const receivedValues: unknown[] = []
    const stop = link.stream(
      tag,
      {},
      values => receivedValues.push(...values),
      () => receivedValues.push('restart'),
    )
    return { receivedValues, stop }
  }

  test('acknowledges each message, delivers the values in order, and delivers nothing after the stream is stopped', async () => {
    const { link } = await desktop.openLink()
    const { receivedValues, stop } = follow(link)
    const [{ id } = { id: '' }] = desktop.socket.sentFrames(SHELL)
    // One message may carry several frames. A chunk for an unknown request is acknowledged but
    // reaches no listener, and a chunk without values is skipped without an acknowledgement. The
    // cut-off JSON that follows must be ignored and must not throw.
    desktop.socket.deliver([
      { _tag: 'Chunk', requestId: id, values: [1, 2] },
      { _tag: 'Chunk', requestId: 'unknown', values: [0] },
      { _tag: 'Chunk', requestId: id },
      { _tag: 'Ping' },
    ])
    desktop.socket.deliver('{"_tag":"Chunk","requ')
    expect(receivedValues).toEqual([1, 2])
    expect(desktop.socket.frames.slice(1)).toEqual([
      { _tag: 'Ack', requestId: id },
      { _tag: 'Ack', requestId: 'unknown' },
      { _tag: 'Pong' },
    ])
    stop()
    // A second stop must do nothing, or the computer would be told twice to end the same request.
    stop()
    desktop.socket.deliverValues(SHELL, [3])
    expect(receivedValues).toEqual([1, 2])
    expect(desktop.socket.sentFrames('Interrupt')).toEqual([{ _tag: 'Interrupt', requestId: id }])
  })

  test("a listener that throws doesn't keep the values from other listeners", async () => {
    const { link } = await desktop.openLink()
    link.stream('broken', {}, () => {
      throw new Error('a mistake in a screen')
    })
    const { receivedValues } = follow(link)
    const chunk = { _tag: 'Chunk', values: ['still heard'] }
    // Both chunks travel in one message, with the failing listener first. The link has to finish
    // the whole message before it lets the error out, so that the mistake stays visible but costs
    // the other listener nothing.
    const both = ['broken', SHELL].map(tag => ({
      ...chunk,
      requestId: desktop.socket.sentFrames(tag)[0]?.id,
    }))
    expect(() => desktop.socket.deliver(both)).toThrow('a mistake in a screen')
    expect(receivedValues).toEqual(['still heard'])
  })

  test('a stream that the computer ends restarts after growing delays, then pauses until the link opens again', async () => {
    const { link } = await desktop.openLink()
    const { receivedValues } = follow(link)
    desktop.socket.succeed(SHELL)
    // After the first end, the delays are 1, 2, 4, 8 and 10 seconds. The five restarts and the
    // original request make six frames, and after the sixth end nothing more is sent for a minute.
    for (const [restarts, wait] of [1000, 2000, 4000, 8000, 10_000].entries()) {
      await desktop.advanceWithPongs(wait - 1)
      expect(desktop.socket.sentFrames(SHELL)).toHaveLength(restarts + 1)
      await desktop.advanceWithPongs(1)
      expect(desktop.socket.sentFrames(SHELL)).toHaveLength(restarts + 2)
      // An empty chunk is no proof that the stream works. If it reset the delay, a stream that
      // keeps ending would be requested every second without end.
      desktop.socket.deliverValues(SHELL, [])
      desktop.socket.succeed(SHELL)
    }
    await desktop.advanceWithPongs(60_000)
    expect(desktop.socket.sentFrames(SHELL)).toHaveLength(6)
    expect(receivedValues).toEqual(Array(6).fill('restart'))

    desktop.socket.drop()
    await desktop.clock.advance(500)
    expect(desktop.socket.sentFrames(SHELL)).toHaveLength(1)
    desktop.socket.deliverValues(SHELL, ['alive'])
    desktop.socket.succeed(SHELL)
    // On the new connection a value has arrived before the end, so the delay is back at 1 second.
    await desktop.advanceWithPongs(1000)
    expect(desktop.socket.sentFrames(SHELL)).toHaveLength(2)
  })

  test('a paused stream restarts when the app returns to the foreground', async () => {
    const { link } = await desktop.openLink()
    follow(link)
    // The first five ends are each followed by a restart, as 10 seconds cover the longest delay.
    // The sixth leaves the stream paused, so the count stays at 6 until the wake-up requests it
    // again at once.
    for (let end = 0; end < 6; end++) {
      desktop.socket.succeed(SHELL)
      await desktop.advanceWithPongs(10_000)
    }
    expect(desktop.socket.sentFrames(SHELL)).toHaveLength(6)
    link.wake()
    expect(desktop.socket.sentFrames(SHELL)).toHaveLength(7)
  })

  test('a stream opened while the computer is away starts once the link is open, before any waiting request', async () => {
    desktop.httpResponses.set('/ws/negotiate', { status: 500 })
    const { link } = await desktop.openLink()
    link.request('git.status').catch(() => {})
    const { stop } = follow(link)
    // A stream that is stopped before the link opens must leave nothing behind: it is neither
    // requested nor interrupted later.
    follow(link, 'other').stop()
    desktop.httpResponses.set('/ws/negotiate', { body: {} })
    await desktop.clock.advance(500)
    // The stream comes first although the request was made earlier.
    expect(desktop.socket.frames.map(frame => frame.tag)).toEqual([SHELL, 'git.status'])
    desktop.socket.drop()
    stop()
    expect(desktop.socket.sentFrames('Interrupt')).toEqual([])
  })

  test.each([
    ['a chat stream', 'orchestration.subscribeThread'],
    ['the task stream', 'automation.subscribe'],
  ])(
    'after a reconnect, %s is requested before the lists, but after them if its messages are long',
    async (_, tag) => {
      const { link } = await desktop.openLink()
      follow(link)
      follow(link, tag)
      for (const [letters, order] of [
        [1000, [tag, SHELL]],
        [1_000_000, [SHELL, tag]],
      ] as const) {
        desktop.socket.deliverValues(tag, ['a'.repeat(letters)])
        // A short event after the long message must not make the stream count as small again. In
        // the second round the chat or task stream still has to come after the lists.
        desktop.socket.deliverValues(tag, ['a short event'])
        desktop.socket.drop()
        await desktop.clock.advance(1000)
        expect(desktop.socket.frames.map(({ tag }) => tag)).toEqual(order)
      }
      // A placeholder, because TypeScript can't tell that the promise below assigns the real
      // function immediately. Until it is called, the large stream stays back however long the
      // connection has been open.
      let release = () => {}
      link.deferLargeStreams(new Promise<void>(resolve => (release = resolve)))
      desktop.socket.drop()
      await desktop.clock.advance(2000)
      expect(desktop.socket.frames.map(({ tag }) => tag)).toEqual([SHELL])
      release()
      await desktop.clock.advance(200)
      expect(desktop.socket.frames.map(({ tag }) => tag)).toEqual([SHELL, tag])
    },
  )

  test("a request that the computer doesn't know fails at once, and an unknown stream is requested only once over each connection", async () => {
    const { link } = await desktop.openLink()
    const { receivedValues } = follow(link, 'new.stream')
    const call = expect(link.request('new.call')).rejects.toMatchObject({ code: 'UNSUPPORTED' })
    await settle()
    for (const tag of ['new.stream', 'new.call']) {
      // This frame names no request id, just the tag within its text, so the link has to find the
      // affected requests by their tag.
      desktop.socket.deliver({ _tag: 'Defect', defect: `Unknown request tag: ${tag}` })
    }
    await call
    // Waking up normally restarts a paused stream at once. A stream that the computer doesn't know
    // must stay unrequested on this connection, and gets another chance on the next.
    link.wake()
    await desktop.clock.advance(60)
    expect(desktop.socket.sentFrames('new.stream')).toHaveLength(1)
    // The computer was updated.
    desktop.socket.drop()
    await desktop.clock.advance(500)
    expect(desktop.socket.frames.map(({ tag }) => tag)).toEqual(['new.stream'])
    desktop.socket.deliverValues('new.stream', ['known now'])
    expect(receivedValues).toEqual(['known now'])
  })
})

describe('long actions', () => {
  async function begin() {
    const { link } = await desktop.openLink()
    const events: unknown[] = []
    const stop = link.stream('git.runStackedAction', { commit: true }, values => events.push(...values), {
      // The end is noted in the same array as the values: null for success, or the error. This
      // shows that it comes after the values, and how often it is reported.
      onEnd: failure => events.push(failure),
    })
    await settle()
    return { link, events, stop }
  }

  test.each([
    ['the socket drops', () => desktop.socket.drop()],
    ['a new socket takes over after a sleep', () => desktop.clock.advance(2000)],
  ])('when %s, the action is not sent again and its caller gets an error', async (_, interrupt) => {
    const { link, events } = await begin()
    const [first] = desktop.sockets
    desktop.socket.deliverValues('git.runStackedAction', ['committing'])
    await desktop.clock.advance(2000)
    link.wake('long')
    await interrupt()
    await desktop.clock.advance(60_000)
    expect(desktop.sockets.length).toBeGreaterThan(1)
    expect(events).toEqual(['committing', connectionLostError()])
    const sentFrames = desktop.sockets.flatMap(socket => socket.sentFrames('git.runStackedAction'))
    // The frames of all sockets together equal those of the first one, so the action wasn't sent
    // again on a new connection. Running it twice could make a second commit, which is why the
    // caller gets an error and has to decide.
    expect(sentFrames).toEqual(first?.sentFrames('git.runStackedAction'))
  })

  test('reports the end when the computer finishes the action, but not when the caller stops it', async () => {
    const finished = await begin()
    desktop.socket.succeed('git.runStackedAction')
    // Stopping after the end has no effect, as the computer has nothing left to interrupt.
    finished.stop()
    expect(finished.events).toEqual([null])
    expect(desktop.socket.sentFrames('Interrupt')).toEqual([])

    const stopped = await begin()
    stopped.stop()
    expect(desktop.socket.sentFrames('Interrupt')).toHaveLength(1)
    // The caller has given up the action, so losing the socket afterwards must not be reported to
    // it as a failure.
    desktop.socket.drop()
    await settle()
    expect(stopped.events).toEqual([])
  })
})

describe('waking up', () => {
  test('does nothing for the first second if a message has just arrived', async () => {
    const { link } = await desktop.openLink()
    link.wake('long')
    await desktop.clock.advance(999)
    // The connection has only just opened, so even a long absence doesn't cause a ping or a second
    // socket during this time.
    expect(desktop.socket.frames).toEqual([])
    expect(desktop.sockets).toHaveLength(1)
  })

  test('keeps the old socket after a short absence if the computer responds within 120 ms', async () => {
    const { link, states } = await desktop.openLink()
    await desktop.clock.advance(3000)
    const before = desktop.httpRequests.length
    link.wake()
    // The last millisecond at which the response still counts. No HTTP request may follow, as that
    // would mean that a replacement was being prepared.
    await desktop.clock.advance(119)
    desktop.socket.deliver({ _tag: 'Pong' })
    await desktop.clock.advance(1000)
    expect(desktop.httpRequests).toHaveLength(before)
    expect(states).toEqual([])
  })

  test.each(['short', 'long'] as const)(
    'replaces a dead socket after a %s absence without reporting the link as offline',
    async kind => {
      const { link, states } = await desktop.openLink()
      const receivedValues: unknown[] = []
      link.stream(SHELL, {}, values => receivedValues.push(...values))
      const inFlight = expect(link.request('git.status')).rejects.toEqual(connectionLostError())
      await desktop.clock.advance(3000)
      const old = desktop.socket
      link.wake(kind)
      // After a short absence the old socket gets 120 ms to respond. After a long one the
      // replacement starts at once, so the clock doesn't have to move.
      await desktop.clock.advance(kind === 'short' ? 120 : 0)
      await inFlight
      expect(desktop.sockets).toHaveLength(2)
      expect([old.isClosed, states]).toEqual([true, []])
      desktop.socket.deliverValues(SHELL, ['fresh'])
      expect(receivedValues).toEqual(['fresh'])
      await desktop.advanceWithPongs(60_000)
      expect(states).toEqual([])
    },
  )

  test('checks the socket again if its only sign of life may date from before the sleep', async () => {
    const { link, states } = await desktop.openLink()
    await desktop.clock.advance(3000)
    link.wake('long')
    // This pong arrives right after the wake-up and may have been waiting since before the sleep.
    // It can't settle the matter, so when nothing else comes, the link must still move to a second
    // socket.
    desktop.socket.deliver({ _tag: 'Pong' })
    await desktop.clock.advance(1620)
    expect([desktop.sockets.length, states]).toEqual([2, []])

    // A message that arrived just before a short absence doesn't prove that the socket still works, either.
    await desktop.advanceWithPongs(1000)
    link.wake()
    await desktop.clock.advance(1620)
    expect([desktop.sockets.length, states]).toEqual([3, []])
  })

  test('keeps the old socket if the computer responds there before the new one opens', async () => {
    const { link } = await desktop.openLink()
    await desktop.clock.advance(3000)
    desktop.acceptsSockets = false
    link.wake('long')
    await desktop.clock.advance(50)
    const [old, spare] = desktop.sockets
    // The old socket responds just before the spare one opens, so the spare has to be closed. The
    // pongs in the following seconds confirm the old socket, and one timer remains, as on any open
    // link without requests.
    old?.deliver({ _tag: 'Pong' })
    spare?.accept()
    expect([old?.isClosed, spare?.isClosed]).toEqual([false, true])
    for (let second = 0; second < 3; second++) {
      old?.deliver({ _tag: 'Pong' })
      await desktop.clock.advance(1000)
    }
    expect([desktop.sockets.length, desktop.clock.pendingTimers]).toEqual([2, 1])
  })

  test('reconnects without delay if the old socket closes as the phone wakes up', async () => {
    const { link, states } = await desktop.openLink()
    await desktop.clock.advance(3000)
    link.wake('long')
    desktop.socket.drop()
    // No time passes here, whereas a drop normally costs 500 ms before the first retry. The user
    // is looking at the screen now, and the computer hasn't refused anything.
    await desktop.clock.advance(0)
    expect(states).toEqual(['offline', 'connecting', 'open'])
  })

  test('keeps the old socket if no new one can be opened, but becomes unauthorized if the computer rejects the phone', async () => {
    const { link, states } = await desktop.openLink()
    await desktop.clock.advance(3000)
    // A failed attempt to open a second connection says nothing about the first, so the old socket
    // stays and no state is reported. A 401 from the session check is different: it holds for the
    // phone itself, so the old socket must be closed as well.
    desktop.httpResponses.set('/ws/negotiate', { status: 426 })
    link.wake('long')
    await desktop.clock.advance(100)
    expect([desktop.socket.isClosed, states]).toEqual([false, []])
    desktop.httpResponses.set('/ws/negotiate', { body: {} })
    desktop.httpResponses.set('/api/auth/session', { status: 401 })
    link.wake('long')
    await desktop.clock.advance(100)
    expect(states).toEqual(['offline', 'unauthorized'])
    expect(desktop.socket.isClosed).toBe(true)
    expect(desktop.clock.pendingTimers).toBe(0)
  })

  test('connects at once if offline, and after a long absence also abandons a handshake in progress', async () => {
    desktop.httpResponses.set('/ws/negotiate', 'silence')
    const { link } = await desktop.openLink()
    // This helps later requests only. The negotiation that was already sent stays unanswered, so
    // the link remains connecting after the short wake-up, until the long one drops that attempt
    // and starts afresh.
    desktop.httpResponses.set('/ws/negotiate', { body: {} })
    link.wake('short')
    await settle()
    expect(link.currentState).toBe('connecting')
    link.wake('long')
    await desktop.clock.advance(0)
    expect(link.currentState).toBe('open')

    desktop.httpResponses.set('/ws/negotiate', { status: 500 })
    desktop.socket.drop()
    // Passes the retries after 0.5 and 1 second, both of which fail. The next is 2 seconds away,
    // so a link that is open without further waiting has been connected by the wake-up.
    await desktop.clock.advance(500 + 1000 + 1)
    desktop.httpResponses.set('/ws/negotiate', { body: {} })
    link.wake()
    await desktop.clock.advance(0)
    expect(link.currentState).toBe('open')
  })
})

test('a disposed link leaves no timer, no socket and no pending request', async () => {
  const { link, states } = await desktop.openLink()
  const events: unknown[] = []
  link.stream(
    SHELL,
    {},
    () => {},
    () => events.push('restart'),
  )
  link.stream('git.runStackedAction', {}, () => {}, { onEnd: failure => events.push(failure?.message) })
  // Two of these calls hold the permits and two wait in the queue, so disposal has to reject both
  // kinds. The call made after disposal is rejected in the same way.
  const calls = Array.from({ length: 4 }, (_, cwd) => link.request('git.status', { cwd }))
  await settle()
  link.wake()
  link.dispose()
  for (const call of [...calls, link.request('git.status')])
    await expect(call).rejects.toThrow('Disconnected')
  // The action learns that it was cut off, but the ordinary stream isn't told to restart, because
  // nothing will come after it. The states stay empty too: disposal isn't reported as going
  // offline.
  expect(events).toEqual(['Disconnected'])
  expect([desktop.clock.pendingTimers, desktop.socket.isClosed, states]).toEqual([0, true, []])

  // Disposal must also end a link that has never opened. Its request was never sent, and its error
  // says so, unlike that of the calls above.
  desktop.httpResponses.set('/ws/negotiate', 'silence')
  const { link: never } = await desktop.openLink()
  const unsent = never.request('git.status')
  await settle()
  never.dispose()
  await expect(unsent).rejects.toEqual(unreachableError())
  expect(desktop.clock.pendingTimers).toBe(0)
})
