// Tests remote sessions with a simulated computer and agent, over a real network but with a simulated clock.
import { randomUUID } from 'node:crypto'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import type { Clock, Stop } from '@/tarn/clock'
import type { SocketEventHandlers } from '@/tarn/link/platformNetwork'
import { stripSentinels } from '@/tarn/remote/control/remoteTypingField'
import type { RemoteSession } from '@/tarn/remote/session/RemoteSession'
import type { RemoteScreenMode, RemoteScreenViewModel } from '@/tarn/remote/session/remoteScreenViewModel'
import { ManualClock } from '@/tarn/testing/manualClock'
import { nodeNetwork } from '@/tarn/testing/nodeNetwork'
import { TrafficMonitor } from '../../connection/testing/appRun'
import { TestPhone, untilChange } from '../../connection/testing/testPhone'
import { createRemoteSession } from './createRemoteSession'

/**
 * The variables below are shared by the helpers, which read them when called. A test that opens a
 * further session can assign it to `session`, and `tap`, `until` and `pointAt` then refer to that
 * one.
 */
let clock: ManualClock
let desktop: DemoDesktop
let phone: TestPhone
let session: RemoteSession
/**
 * Run in this order after each test. The first entry stops the clock, and `openSession` adds one
 * for each session.
 */
let cleanups: Stop[]
/**
 * Stands in for the phone's clipboard. Sessions read it when pasting and write to it when copying.
 */
let clipboardText: string
/** Callbacks of the newest browser stream, to simulate messages from the computer. */
let stream: SocketEventHandlers

beforeEach(async () => {
  // Shared by the clock and the phone, so that time can stand still while the phone's requests are
  // under way.
  const traffic = new TrafficMonitor()
  clock = new ManualClock(Date.now(), traffic.untilIdle)
  desktop = await startDemoDesktop({ clock, speed: 4 })
  phone = new TestPhone(clock, traffic)
  // The clock must run before pairing, because delays on a manual clock end only if something
  // advances it.
  cleanups = [runClock()]
  clipboardText = ''
  expect(await phone.now.pair(await desktop.newPairingLink())).toBe(true)
  await phone.until(now => now.connected)
})

// The clock and the sessions end first, so that no session tries to reconnect while the phone and
// the desktop are closing.
afterEach(async () => {
  for (const end of cleanups) end()
  phone.close()
  await desktop.close()
})

/** Keeps the clock running, but stops it while requests are in transit: on a slow machine, they would time out. */
function runClock(): Stop {
  let isStopped = false
  const advance = async () => {
    // Small steps let timers fire close to their due time, and awaiting each step gives the
    // network a chance to respond in between.
    while (!isStopped) await clock.advance(10)
  }
  void advance()
  // Takes effect after the step in progress, since the loop checks the flag only between steps.
  return () => {
    isStopped = true
  }
}

/** A clock with shorter timeouts, for tests in which the computer doesn't respond. */
const withShorterTimeouts = (factor: number): Clock => ({
  // The time and repeated timers stay unchanged, so timestamps remain comparable with those of the
  // shared clock. With a factor of 5, a timer of 10,000 ms fires after 2,000 ms.
  now: () => clock.now(),
  every: (ms, run) => clock.every(ms, run),
  after: (ms, run) => clock.after(ms / factor, run),
})

/**
 * Starts the session and registers its end, but doesn't assign it to `session`. This allows a test
 * to have two viewers at once.
 */
function openSession(mode: RemoteScreenMode, threadId?: string, ownClock: Clock = clock): RemoteSession {
  const network = nodeNetwork(ownClock)
  const opened = createRemoteSession(phone.connection, phone.now.pairing, mode, threadId, {
    network: {
      ...network,
      // Remembers the handlers of each socket when it is opened, so `stream` is replaced by a
      // reconnection or by another session. Tests that need an earlier stream must keep a
      // reference to it.
      openSocket(url, headers, events) {
        stream = events
        return phone.run.openSocket(network.openSocket)(url, headers, events)
      },
    },
    app: phone.connection.dependencies.app,
    adapterFor: pairing => phone.connection.dependencies.computerAdapters.adapterFor(pairing),
    hasSmartPunctuation: () => false,
    clipboard: {
      canRead: () => true,
      readText: async () => clipboardText,
      writeText: async text => {
        clipboardText = text
      },
    },
  })
  cleanups.push(opened.start())
  return opened
}

/**
 * The default for `of` is evaluated on each call, so this follows `session` when a test assigns a
 * new one.
 */
const until = (find: (view: RemoteScreenViewModel) => unknown, of = session) =>
  untilChange(of.subscribe, () => Boolean(find(of.snapshot())))

/** Resolves when the current frame has been replaced. */
function untilNewFrame(): Promise<unknown> {
  // Frames are compared by identity. Call this before the action that causes the frame, because a
  // frame that has already arrived doesn't count.
  const before = session.frames.snapshot()
  return untilChange(session.frames.subscribe, () => session.frames.snapshot() !== before)
}

/** Returns a position on the remote screen, in pixels, as a touch reports it. */
const pointAt = (x: number, y: number) => {
  // Uses the size at the time of the call. On a screen of 1280 × 800, the point 478, 172 becomes
  // about 0.373 and 0.215. A point made before a change of window keeps the old proportions.
  const { width, height } = session.snapshot().remoteSize
  return { x, y, normX: x / width, normY: y / height, inside: true }
}

const tap = (x: number, y: number) =>
  session.canvasHandlers.onClick({ point: pointAt(x, y), button: 'left', sentAtMs: clock.now() })

/**
 * Waits in simulated time, which passes only because `runClock` keeps advancing the clock.
 */
const delay = (ms: number) => new Promise<void>(resolve => clock.after(ms, resolve))
/**
 * Waits until the session accepts input on a new page or window. Earlier input is ignored, because the user can't have
 * noticed the change yet.
 */
const waitForReaction = () => delay(900)

/**
 * What became of each request of one type, in a form that is easy to compare: an empty list proves
 * that nothing was sent.
 */
const outcomes = async (tag: string) => (await desktop.receivedRequests(tag)).map(({ outcome }) => outcome)

describe('the computer’s screen', () => {
  // Positions on the full screen of 1280 × 800. Tests that type usually tap `LOG` first.
  const LAMP = [478, 172] as const
  const LOG = [700, 240] as const

  beforeEach(async () => {
    session = openSession('desktop')
    // Checked immediately after the start, before the computer can have answered.
    expect(session.snapshot().canTakeOver).toBe(false)
    await until(view => view.hasFrame)
  })

  test('is displayed, can be clicked and typed on after taking over, and can be handed back', async () => {
    const { remoteSize, statusBadge, canInteract, pickerOptions } = session.snapshot()
    expect([remoteSize, statusBadge.tone, canInteract]).toEqual([
      { width: 1280, height: 800 },
      'success',
      false,
    ])
    expect(pickerOptions.map(({ title }) => title)).toContain('Harbour control')
    // The user has no control yet. The list of clicks further down has a single entry, which
    // proves that this tap was not sent.
    tap(...LAMP)
    // Not awaited at first, so that the state in between can be checked.
    const taking = session.takeOver()
    expect(session.snapshot()).toMatchObject({ isTakingOver: true, canTakeOver: false })
    await taking
    expect(session.snapshot().isTakingOver).toBe(false)
    // Requested before the tap, or a quick frame could be missed.
    const newFrame = untilNewFrame()
    tap(...LAMP)
    await newFrame
    expect(await desktop.receivedRequests('computer.input.click')).toMatchObject([
      { payload: { x: 478, y: 172, button: 'left', clickCount: 1 }, outcome: 'answered' },
    ])

    tap(...LOG)
    // The field reports its whole content, starting with an invisible character, and the session
    // sends what was added. These two calls yield “ahoy” and “ 灯塔”.
    session.handleLiveTextChange('\u200bahoy')
    session.handleLiveTextChange('\u200bahoy 灯塔')
    session.pressKey('enter')
    // Enter was pressed last, so once it has arrived, the text before it must have arrived as
    // well.
    await desktop.untilReceived('computer.input.key')
    const typed = await desktop.receivedRequests('computer.typeText')
    // Joined, because the test doesn't depend on how the text is divided into requests.
    expect(typed.map(({ payload }) => payload.text).join('')).toBe('ahoy 灯塔')

    session.handBack()
    // Comes after control has ended. The count stays at two, the earlier taps on `LAMP` and `LOG`.
    tap(...LAMP)
    expect(session.snapshot().leaseState.lastReleaseReason).toBe('user')
    expect(await desktop.receivedRequests('computer.input.click')).toHaveLength(2)
  })

  test('shows a single window, and translates taps on it to positions on the full screen', async () => {
    session.select('notes')
    await until(view => view.remoteSize.width === 440)
    await session.takeOver()
    // Selecting a window replaces the picture, so input is ignored until the user can have noticed
    // it.
    await waitForReaction()
    tap(220, 170)
    await desktop.untilReceived('computer.input.click')
    // The window's corner lies at 560, 70 on the full screen: 220 + 560 is 780, and 170 + 70 is
    // 240.
    expect(await desktop.receivedRequests('computer.input.click')).toMatchObject([
      { payload: { x: 780, y: 240 } },
    ])
    // The window's close button.
    tap(22, 20)
    // Once the window is gone, the selection is cleared and the full screen returns.
    await until(view => view.selectedWindowId === null && view.remoteSize.width === 1280)
  })

  test('new frames of unchanged windows don’t change the view', async () => {
    // Waits for a number of further picture requests, counted from those received so far.
    const pictures = async (more: number) =>
      desktop.untilReceived(
        'computer.getState',
        (await desktop.receivedRequests('computer.getState')).length + more,
      )
    await pictures(2)
    const before = session.snapshot()
    await pictures(3)
    // Compares identity and not content: an equal but new object would notify the view for
    // nothing.
    expect(session.snapshot()).toBe(before)
  })

  test('a drag starts a new text in the phone’s input field, because it may move the text cursor', async () => {
    await session.takeOver()
    session.handleLiveTextChange('\u200bahoy')
    // No tap comes before the drag, so the drag itself must be what empties the field.
    session.canvasHandlers.onDragEnd({ from: pointAt(700, 90), to: pointAt(900, 400), sentAtMs: clock.now() })
    expect(stripSentinels(session.snapshot().liveTextValue)).toBe('')
  })

  test('a drag that was interrupted by a lost connection is never sent', async () => {
    await session.takeOver()
    // Has no timestamp, so that the same drag can be reported once during the interruption and
    // once after it.
    const drag = { from: pointAt(700, 90), to: pointAt(900, 400), durationMs: 300 }
    await desktop.dropConnections()
    await until(view => !view.connected)
    session.canvasHandlers.onDragEnd({ ...drag, sentAtMs: clock.now() })
    await until(view => view.connected && view.hasFrame && !view.desktopStale)
    expect(session.snapshot().leaseState.lastReleaseReason).toBe('disconnected')
    // The timestamp is fresh and the picture is up to date, but the lost connection has ended
    // control, so the drag is still rejected.
    session.canvasHandlers.onDragEnd({ ...drag, sentAtMs: clock.now() })
    expect(await desktop.receivedRequests('computer.drag')).toEqual([])
  })

  test('control ends if the computer stops responding, and can’t be taken again until it responds', async () => {
    // Replaces the session from `beforeEach` with one whose timeouts last a fifth as long. The
    // earlier one keeps running until the test ends.
    session = openSession('desktop', undefined, withShorterTimeouts(5))
    await until(view => view.hasFrame)
    await session.takeOver()
    await desktop.stall()
    // Repeated, because a session that granted control again without an answer would send another
    // tap in each round.
    for (let round = 0; round < 3; round++) {
      for (let taps = 0; taps < 3; taps++) tap(...LAMP)
      await until(view => !view.leaseState.canSendInput)
      // A tap may have left the phone before the silence was noticed, so the user has to be told
      // that it can still take effect.
      expect(session.snapshot().warningText).toContain('may still go through')
      await session.takeOver()
      expect(session.snapshot().leaseState.canSendInput).toBe(false)
    }
    await desktop.resume()
    await until(view => !view.desktopStale && !view.isComputerUnresponsive)
    // Gives delayed taps time to arrive.
    await delay(1000)
    expect(session.snapshot().warningText).toBeNull()
    // The first tap may have been on its way already. The others waited behind it and had to be
    // dropped when control ended.
    expect((await desktop.receivedRequests('computer.input.click')).length).toBeLessThanOrEqual(1)
    await session.takeOver()
    expect(session.snapshot().leaseState.canSendInput).toBe(true)
  })

  test('input that had to wait for a long drag is dropped, but the user keeps control', async () => {
    await session.takeOver()
    // The drag is answered after four seconds at the earliest. A tap made one second after its
    // start would then be about three seconds old, more than the two seconds allowed.
    await desktop.injectFault('computer.drag', { kind: 'late', ms: 4000 }, 1)
    const drag = { from: pointAt(700, 90), to: pointAt(900, 400), durationMs: 4000 }
    session.canvasHandlers.onDragEnd({ ...drag, sentAtMs: clock.now() })
    await delay(1000)
    tap(...LAMP)
    await delay(2500)
    // The user goes on typing without noticing that the tap is missing.
    for (const text of ['a', 'ab', 'abc', 'abcd']) {
      session.handleLiveTextChange(`\u200b${text}`)
      await delay(300)
    }
    // Text and keys are dropped along with the tap, since they were meant for the place where it
    // should have put the cursor.
    session.pressKey('enter')
    expect(session.snapshot()).toMatchObject({
      toast: 'Your computer was busy, so your last input wasn’t sent. Try again.',
      leaseState: { canSendInput: true },
    })
    await waitForReaction()
    tap(...LOG)
    await desktop.untilReceived('computer.input.click')
    // Arrays must match in length here, so this also proves that the tap on `LAMP` never arrived.
    expect(await desktop.receivedRequests('computer.input.click')).toMatchObject([{ payload: { x: LOG[0] } }])
    expect(await desktop.receivedRequests('computer.typeText')).toEqual([])
    expect(await desktop.receivedRequests('computer.input.key')).toEqual([])
  })

  test('correcting a text that the computer refused doesn’t delete earlier text there', async () => {
    await session.takeOver()
    session.handleLiveTextChange('\u200bNight log ')
    await desktop.untilReceived('computer.typeText')
    await desktop.refuse('computer.typeText')
    // “Night log ” has been sent already, so only “café” goes out, and that is refused.
    session.handleLiveTextChange('\u200bNight log café')
    await until(view => view.toast === 'Could not send text to your computer.')
    // The field starts anew, because the phone no longer knows how its content relates to the text
    // on the computer.
    expect(stripSentinels(session.snapshot().liveTextValue)).toBe('')
    // The phone's keyboard may still report a change of the old text.
    session.handleLiveTextChange('\u200bNight log caf')
    await waitForReaction()
    await desktop.clearFaults()
    session.handleLiveTextChange(`${session.snapshot().liveTextValue}cafe`)
    // Three requests: the first text, the refused one and the corrected one.
    await desktop.untilReceived('computer.typeText', 3)
    const typed = await desktop.receivedRequests('computer.typeText')
    expect(typed.map(({ payload }) => payload.text)).toEqual(['Night log ', 'café', 'cafe'])
    // A backspace here would have deleted part of “Night log ”, which the computer did accept.
    expect(await desktop.receivedRequests('computer.input.key')).toEqual([])
  })

  test('taps are rejected on an outdated frame, and if input is disabled on the computer', async () => {
    await session.takeOver()
    await desktop.refuse('computer.getState', 'Busy')
    await until(view => view.desktopStale)
    // Rejected on the phone itself, as the message shows, and never sent.
    tap(...LAMP)
    expect(session.snapshot().toast).toBe('The screen isn’t up to date. Wait for it to refresh.')
    await desktop.clearFaults()
    await until(view => !view.desktopStale)
    await desktop.request('server.updateSettings', { computerUse: { input: false } })
    // The phone doesn't know about the new setting yet, so this tap is sent, and the computer's
    // refusal ends control.
    tap(...LAMP)
    await until(view => !view.leaseState.canSendInput)
    await session.takeOver()
    expect(session.snapshot().toast).toContain('View-only mode')
    // One entry, from the second tap. The tap on the outdated frame left no request.
    expect(await outcomes('computer.input.click')).toEqual(['refused'])
  })

  test('taps are rejected until the first frame has arrived', async () => {
    // Set before the new session opens, so that its first picture is held back.
    await desktop.injectFault('computer.getState', { kind: 'held', ms: 60_000 }, 9)
    session = openSession('desktop')
    await until(view => view.canTakeOver)
    // Control can be taken without a picture, but tapping needs one.
    await session.takeOver()
    tap(...LAMP)
    expect(session.snapshot().toast).toBe('Waiting for computer screen…')
    await desktop.clearFaults()
    await until(view => view.canInteract)
    // The rejected tap must not be sent later, when the picture has arrived.
    expect(await desktop.receivedRequests('computer.input.click')).toEqual([])
  })

  test('if pictures take very long to arrive, the user can watch, and learns why nothing can be clicked', async () => {
    // Each picture is already twelve seconds old when it arrives, so the user can watch but not
    // aim at what is there now.
    await desktop.injectFault('computer.getState', { kind: 'late', ms: 12_000 }, 99)
    session = openSession('desktop')
    await until(view => view.hasFrame)
    await session.takeOver()
    expect(session.snapshot().statusBadge).toEqual({ tone: 'warning', text: 'Slow connection' })
    for (const act of [() => tap(...LAMP), () => session.handleLiveTextChange('\u200bahoy')]) {
      // Clears the message, so that the next action has to produce its own.
      session.showToast('')
      act()
      expect(session.snapshot().toast).toContain('The connection is too slow to control this screen.')
    }
    await desktop.clearFaults()
    await until(view => view.canInteract)
    expect(session.snapshot().statusBadge.text).toBeNull()
    expect(await desktop.receivedRequests('computer.input.click')).toEqual([])
    expect(await desktop.receivedRequests('computer.typeText')).toEqual([])
  })

  test('after the app was in the background, taps and typing are rejected until a new frame has arrived', async () => {
    await desktop.injectFault('computer.getState', { kind: 'held', ms: 60_000 }, 9)
    phone.setAppState('background')
    await delay(50)
    phone.setAppState('active')
    // Control is granted, yet the last picture dates from before the pause. The loop checks that
    // both facts show in the view.
    await session.takeOver()
    for (const act of [() => tap(...LAMP), () => session.handleLiveTextChange('\u200bahoy')]) {
      session.showToast('')
      act()
      expect(session.snapshot()).toMatchObject({
        toast: 'The screen isn’t up to date. Wait for it to refresh.',
        leaseState: { canSendInput: true },
      })
    }
    await desktop.clearFaults()
    await until(view => view.canInteract)
    await waitForReaction()
    // Shows that input works again and serves as a marker: taps or text sent before it would have
    // arrived by then.
    session.pressKey('enter')
    await desktop.untilReceived('computer.input.key')
    expect(await desktop.receivedRequests('computer.input.click')).toEqual([])
    expect(await desktop.receivedRequests('computer.typeText')).toEqual([])
  })

  test('Ctrl applies to the next letter but not to pasted text, and ending control releases all modifier keys', async () => {
    await session.takeOver()
    tap(...LOG)
    session.toggleModifier('ctrl')
    // With Ctrl pressed, the letter is sent as a key and not as text.
    session.handleLiveTextChange('\u200ba')
    await desktop.untilReceived('computer.input.key')
    clipboardText = 'what a night'
    // Two ways to paste: the phone's own keyboard changes the field by several characters at once,
    // and the key bar reads the clipboard.
    for (const paste of [
      () => session.handleLiveTextChange('\u200bwhat a night'),
      () => session.pastePhoneClipboardToRemote(),
    ]) {
      session.toggleModifier('ctrl')
      // Counted before pasting, so that the wait below is for one further text.
      const typed = (await desktop.receivedRequests('computer.typeText')).length
      await paste()
      await desktop.untilReceived('computer.typeText', typed + 1)
      // Pasting doesn't use Ctrl but releases it all the same. Otherwise it would apply to a later
      // key that the user types.
      expect(session.snapshot().activeModifiers).toEqual([])
    }
    const keys = await desktop.receivedRequests('computer.input.key')
    // Leaves the keys that were sent with a modifier. There is one, from before the pasting.
    expect(keys.filter(({ payload }) => 'modifiers' in (payload as object))).toMatchObject([
      { payload: { key: 'a', modifiers: ['ctrl'] } },
    ])
    expect(await desktop.receivedRequests('computer.typeText')).toMatchObject([
      { payload: { text: 'what a night' } },
      { payload: { text: 'what a night' } },
    ])
    session.toggleModifier('meta')
    session.handBack()
    expect(session.snapshot().activeModifiers).toEqual([])
  })

  test('Space, Backspace and capital letters can be combined with modifier keys', async () => {
    await session.takeOver()
    tap(...LOG)
    // Typed without a modifier, so it is sent as text and is missing from the list of keys.
    session.handleLiveTextChange('\u200ba')
    session.toggleModifier('meta')
    session.handleLiveTextChange('\u200ba ')
    session.toggleModifier('alt')
    // Deletes the invisible character at the start of the empty field.
    session.handleLiveTextChange('')
    session.toggleModifier('ctrl')
    // Appended to the current value, because the session may have replaced the content of the
    // field after the previous key.
    session.handleLiveTextChange(`${session.snapshot().liveTextValue}Z`)
    session.toggleModifier('shift')
    session.handleLiveTextChange(`${session.snapshot().liveTextValue}A`)
    await desktop.untilReceived('computer.input.key', 4)
    // The capital Z is sent as “z” with Shift added to Ctrl. For the capital A, Shift is pressed
    // already and is listed once.
    expect(await desktop.receivedRequests('computer.input.key')).toMatchObject([
      { payload: { key: 'space', modifiers: ['meta'] } },
      { payload: { key: 'backspace', modifiers: ['alt'] } },
      { payload: { key: 'z', modifiers: ['ctrl', 'shift'] } },
      { payload: { key: 'a', modifiers: ['shift'] } },
    ])
  })

  test('the dialog in which iOS asks for permission to paste doesn’t end control', async () => {
    await session.takeOver()
    clipboardText = '灯塔'
    const pasting = session.pastePhoneClipboardToRemote()
    // The app becomes inactive while the paste is still running, as it does behind the system's
    // dialog.
    phone.setAppState('inactive')
    await pasting
    phone.setAppState('active')
    await desktop.untilReceived('computer.typeText')
    // Nothing is being pasted now, so the same change of state does end control.
    phone.setAppState('inactive')
    expect(session.snapshot().leaseState.lastReleaseReason).toBe('background')
  })

  test('taking over without a response shows a message, even if an earlier one is still displayed', async () => {
    session = openSession('desktop', undefined, withShorterTimeouts(5))
    await until(view => view.hasFrame)
    await session.takeOver()
    await desktop.stall()
    session.handBack()
    // The computer is silent, so the request ends by timeout, and its message must replace the one
    // on display.
    await session.takeOver()
    expect(session.snapshot().toast).toBe('Your computer didn’t respond in time. Try again.')
  })

  test('taking over works as soon as input has been enabled on the computer', async () => {
    await desktop.request('server.updateSettings', { computerUse: { input: false } })
    await session.takeOver()
    expect(session.snapshot().toast).toContain('View-only mode')
    await desktop.request('server.updateSettings', { computerUse: { input: true } })
    // Has to ask the computer again. If the session remembered the earlier refusal, the user would
    // be locked out.
    await session.takeOver()
    expect(session.snapshot().leaseState.canSendInput).toBe(true)
  })

  test('taps that wait to be sent are dropped if the user selects another window', async () => {
    await session.takeOver()
    const window = session.snapshot().windows[0]!.id
    // Answers the first click late, so that the second has to wait in the queue.
    await desktop.injectFault('computer.input.click', { kind: 'late', ms: 300 }, 1)
    tap(...LOG)
    tap(...LAMP)
    session.select(window)
    // Made on the old picture right after selecting the window, so it is ignored as well.
    tap(...LAMP)
    // Twice the delay of the first click, enough for a tap that was wrongly kept to show up.
    await delay(600)
    expect(await desktop.receivedRequests('computer.input.click')).toHaveLength(1)
  })

  test('taps on the old frame are dropped if a new window is displayed before they are sent', async () => {
    await session.takeOver()
    // The picture of the selected window arrives about 1.5 seconds after the selection, and the
    // old one stays until then.
    await desktop.injectFault('computer.getState', { kind: 'late', ms: 1500 })
    session.select(session.snapshot().windows[0]!.id)
    await waitForReaction()
    // The first tap occupies the queue from about 0.9 to 1.9 seconds, so the new picture at about
    // 1.5 seconds appears while the second tap is waiting.
    await desktop.injectFault('computer.input.click', { kind: 'late', ms: 1000 })
    tap(...LOG)
    tap(...LAMP)
    await until(view => view.remoteSize.width !== 1280)
    // The new picture has only just appeared, so this tap can't be meant for it.
    tap(...LAMP)
    await delay(500)
    // Reported 500 ms after the new picture and said to have lasted 400 ms, so it began too soon
    // for the user to have reacted.
    const drag = { from: pointAt(20, 20), to: pointAt(90, 90), durationMs: 400 }
    session.canvasHandlers.onDragEnd({ ...drag, sentAtMs: clock.now() })
    await delay(500)
    expect(await desktop.receivedRequests('computer.input.click')).toMatchObject([
      { payload: { x: 700, y: 240 } },
    ])
    expect(await desktop.receivedRequests('computer.drag')).toEqual([])
    // A second has passed since the new picture, so input is accepted again.
    tap(20, 200)
    await desktop.untilReceived('computer.input.click', 2)
  })

  test('in the background, the app gives up control and requests no frames', async () => {
    await session.takeOver()
    phone.setAppState('background')
    expect(session.snapshot().leaseState.lastReleaseReason).toBe('background')
    // Lets requests that were already on their way arrive, so that they aren't mistaken for new
    // ones.
    await delay(100)
    const requestCount = (await desktop.receivedRequests('computer.getState')).length
    await delay(700)
    expect(await desktop.receivedRequests('computer.getState')).toHaveLength(requestCount)
    phone.setAppState('active')
    await desktop.untilReceived('computer.getState', requestCount + 1)
  })

  test('control ends if screen control is disabled on the computer, and after it is enabled again, the screen is back when the user returns to the app', async () => {
    await session.takeOver()
    await desktop.request('server.updateSettings', { computerUse: { enabled: false } })
    await until(view => view.desktopBlockedText)
    const { leaseState, hasFrame, emptyNotice, toast } = session.snapshot()
    // There is no toast, because the notice in place of the picture explains the situation.
    expect([leaseState.mode, hasFrame, emptyNotice.icon, toast]).toEqual(['watching', false, 'lock', null])
    await session.takeOver()
    expect(session.snapshot().canInteract).toBe(false)
    await desktop.request('server.updateSettings', { computerUse: { enabled: true } })
    // Returning to the app makes the session ask for the status again.
    phone.setAppState('background')
    phone.setAppState('active')
    await until(view => view.hasFrame && !view.desktopBlockedText)
  })

  test('notices by itself if screen capture is disabled or enabled on the computer', async () => {
    await session.takeOver()
    await desktop.request('server.updateSettings', { computerUse: { capture: false } })
    await until(view => view.desktopBlockedText?.includes('permission'))
    expect(session.snapshot()).toMatchObject({ hasFrame: false, canInteract: false })
    await desktop.request('server.updateSettings', { computerUse: { capture: true } })
    await until(view => view.hasFrame && !view.desktopBlockedText)

    // An older version of Tarn on the computer, which is then updated.
    await desktop.injectFault(
      'computer.getStatus',
      { kind: 'refused', message: 'Unknown method', details: {} },
      1,
    )
    phone.setAppState('background')
    phone.setAppState('active')
    await until(view => view.desktopBlockedText?.includes('Update Tarn'))
    // The fault applies to one request. A later status request succeeds without any action by the
    // user.
    await until(view => view.hasFrame && !view.desktopBlockedText)
  })

  test('a failed status request isn’t reported as “not enabled”', async () => {
    await desktop.injectFault('computer.getStatus', { kind: 'refused', message: 'Busy', details: {} }, 1)
    phone.setAppState('background')
    phone.setAppState('active')
    // The status is unknown, so the picture counts as outdated, but the user isn't told to change
    // a setting.
    await until(view => view.desktopStale)
    expect(session.snapshot().desktopBlockedText).toBeNull()
    await until(view => !view.desktopStale)
  })
})

describe('an agent’s browser', () => {
  let threadId: string

  beforeEach(async () => {
    // An existing thread provides a valid project and model for the new one.
    const [sample] = await desktop.threads()
    threadId = randomUUID()
    const { projectId, modelSelection } = sample!
    await command('thread.create', { threadId, projectId, title: 'Ferries', modelSelection })
    const message = { messageId: randomUUID(), role: 'user', text: 'Look for ferries', attachments: [] }
    await command('thread.turn.start', { threadId, message })
    // Asks the desktop every 20 ms until the agent has recorded two activities, because no session
    // exists yet whose view could be observed.
    while ((await desktop.thread(threadId))!.activities.length < 2) await delay(20)
    session = openSession('browser', threadId)
    expect(session.snapshot().canTakeOver).toBe(false)
    await until(view => view.hasFrame)
    expect(session.snapshot().canTakeOver).toBe(true)
  })

  const command = (type: string, fields: object) =>
    desktop.request('orchestration.dispatchCommand', { type, commandId: randomUUID(), ...fields })

  /** Delays the next picture and those after it. Resolves with a function that shows the first one. */
  const holdNextPicture = () => {
    const { receivedBytes } = stream
    return new Promise<() => void>(resolve => {
      // The replacement stays in place, and a promise can resolve only once, so later pictures on
      // this stream are lost. A new stream has its own handlers and isn't affected.
      stream.receivedBytes = bytes => resolve(() => receivedBytes?.(bytes))
    })
  }

  const isAgentRunning = async () => (await desktop.thread(threadId))!.latestTurn?.state === 'running'

  test('shows the agent’s work, and the agent waits while the user has control', async () => {
    expect(session.snapshot().activeTab?.url).toContain('harbour.example')
    // New frames without any input from the user show that the agent is at work.
    await untilNewFrame()
    await untilNewFrame()
    await session.takeOver()
    // An address without a scheme gets https, whereas localhost below gets http.
    session.navigateBrowser('lights.example')
    await until(view => view.activeTab?.url === 'https://lights.example')
    expect(session.snapshot().leaseState.mode).toBe('controlling')

    session.navigateBrowser('localhost:5173/lamp')
    await until(view => view.activeTab?.url === 'http://localhost:5173/lamp')
    session.navigateBrowser('pay.bank.example')
    // This address is refused with a message that names it, and the browser can still be used
    // afterwards.
    await until(view => view.toast?.includes('pay.bank.example'))
    session.navigateBrowser('harbour.example/ferries')
    await until(view => view.activeTab?.url.endsWith('/ferries'))
    // This tap is ignored, because the user could still mean the previous page.
    tap(690, 235)
    await waitForReaction()
    // If the ignored tap had been sent, the page's dialog would be open now.
    expect(session.snapshot().dialog).toBeNull()
    tap(690, 235)
    await until(view => view.dialog?.kind === 'prompt')
    session.setDialogPrompt('Ada')
    session.answerDialog(true)
    await until(view => view.activeTab?.url.includes('name=Ada'))
    session.browserHistory(-1)
    await until(view => view.activeTab?.url.endsWith('/ferries'))
    await waitForReaction()
    // Makes the page copy a text, which the session offers until the user copies it to the phone.
    tap(800, 235)
    await until(view => view.remoteClipboardText)
    await session.copyRemoteClipboardToPhone()
    expect(clipboardText).toBe('18:40 Skerry Rock')

    session.handBack()
    // Without control, both calls report through their result that they did nothing.
    expect(session.navigateBrowser('lights.example')).toBe(false)
    expect(session.select(session.snapshot().activeTab!.tabId)).toBe(false)
    await desktop.untilReceived('serverBrowser.releaseControl')
    // A further frame shows that the agent has resumed its work.
    await untilNewFrame()
  })

  test('typed and pasted text isn’t sent to a page that the user hasn’t noticed yet', async () => {
    const typed = async () =>
      (await desktop.receivedRequests('serverBrowser.text')).map(({ payload }) => payload.text).join('')
    await session.takeOver()
    await waitForReaction()
    session.handleLiveTextChange('\u200bsecr')
    await desktop.untilReceived('serverBrowser.text')
    session.navigateBrowser('lights.example')
    await until(view => view.pickerSite === 'lights.example')
    // A user who keeps typing hasn't noticed the new page.
    for (const letter of 'et47') {
      session.handleLiveTextChange(session.snapshot().liveTextValue + letter)
      // Four letters take 1,200 ms, longer than the 900 ms after which input is normally accepted.
      // The ignored letters must therefore prolong the wait, or Enter would reach the new page.
      await delay(300)
    }
    session.pressKey('enter')
    clipboardText = 'w'
    await session.pastePhoneClipboardToRemote()
    expect(session.snapshot().toast).toContain('The page changed')
    // Neither the letters nor Enter nor the pasted text has arrived, just what was typed before
    // the page changed.
    expect([await typed(), await outcomes('serverBrowser.key')]).toEqual(['secr', []])
    await waitForReaction()
    // Ctrl must not turn the pasted “w” into a shortcut, which could close a tab. The list of keys
    // stays empty.
    session.toggleModifier('ctrl')
    await session.pastePhoneClipboardToRemote()
    await desktop.untilReceived('serverBrowser.text', 2)
    expect([await typed(), await outcomes('serverBrowser.key')]).toEqual(['secrw', []])
  })

  test('Ctrl+Space reaches the page as a key', async () => {
    await session.takeOver()
    await waitForReaction()
    session.toggleModifier('ctrl')
    session.handleLiveTextChange('\u200b ')
    await desktop.untilReceived('serverBrowser.key')
    const [pressed] = await desktop.receivedRequests('serverBrowser.key')
    // Without Ctrl a space would be sent as text. In `modifiers`, Ctrl counts as 2.
    expect(pressed!.payload).toMatchObject({ key: ' ', code: 'Space', keyCode: 32, modifiers: 2 })
  })

  test('Shift reaches the page with a capital letter, which is typed unless Ctrl is pressed, too', async () => {
    await session.takeOver()
    await waitForReaction()
    session.toggleModifier('shift')
    session.handleLiveTextChange('\u200ba')
    session.toggleModifier('ctrl')
    session.handleLiveTextChange(`${session.snapshot().liveTextValue}Z`)
    // Two keys, each with one event for pressing and one for releasing.
    await desktop.untilReceived('serverBrowser.key', 4)
    const pressed = await desktop.receivedRequests('serverBrowser.key')
    const a = { key: 'A', code: 'KeyA', keyCode: 65, modifiers: 8 }
    // The modifiers add up: 8 for Shift and 2 for Ctrl make 10. With Ctrl the event carries no
    // `text`, so the page gets a shortcut and no letter.
    const z = { key: 'Z', code: 'KeyZ', keyCode: 90, modifiers: 10 }
    expect(pressed.map(({ payload }) => payload)).toEqual([
      { ...a, action: 'down', text: 'A' },
      { ...a, action: 'up' },
      { ...z, action: 'down' },
      { ...z, action: 'up' },
    ])
  })

  test('accepts input right after only the fragment of the URL has changed, as on a map that stores its position there', async () => {
    await session.takeOver()
    await waitForReaction()
    const { activeTab } = session.snapshot()
    // Simulates the computer's message about its tabs. The address differs from the current one
    // only after the “#”.
    const tabs = [{ ...activeTab, url: `${activeTab?.url}#map=10/52/4` }]
    stream.received(JSON.stringify({ type: 'tabs', tabs, selectedTabId: activeTab?.tabId }))
    expect(session.snapshot().activeTab?.url).toContain('#map')
    // Deliberately without waiting. If such a change counted as a new page, a map could hardly be
    // moved twice in a row.
    session.canvasHandlers.onDragEnd({ from: pointAt(20, 20), to: pointAt(90, 90), sentAtMs: clock.now() })
    await desktop.untilReceived('serverBrowser.mouse')
  })

  test.each(['tab', 'page'])(
    'taps on the old picture aren’t sent to another %s, even if its first picture arrives late',
    async changed => {
      // Set up before taking over, so that the next picture is caught and can be shown at a chosen
      // time.
      const latePicture = holdNextPicture()
      await session.takeOver()
      const showPicture = await latePicture
      const old = session.snapshot().activeTab!
      // The new tab has the same address but another id, and the new page has the same id but
      // another address, so each case tests one criterion.
      const other = changed === 'tab' ? { ...old, tabId: 'other' } : { ...old, url: 'https://other.example/' }
      const tabs = changed === 'tab' ? [old, other] : [other]
      stream.received(JSON.stringify({ type: 'tabs', tabs, selectedTabId: other.tabId }))
      await waitForReaction()
      // A change of only the address may not change the picture, so don't wait for a new one.
      if (changed === 'tab') {
        tap(20, 20)
        expect(session.snapshot().toast).toBe('The screen isn’t up to date. Wait for it to refresh.')
      }
      showPicture()
      // Only 50 ms after the picture, so the tap at 30 is too early, although the tab or page
      // changed long before. The tap at 40 follows after another 900 ms.
      await delay(50)
      tap(30, 30)
      await waitForReaction()
      tap(40, 40)
      await desktop.untilReceived('serverBrowser.mouse', 2)
      const mouseEvents = await desktop.receivedRequests('serverBrowser.mouse')
      // One tap gives two events, pressing and releasing, both at 40. The taps at 20 and 30 left
      // none.
      expect(mouseEvents.map(({ payload }) => payload.x)).toEqual([40, 40])
    },
  )

  test('a picture that was on its way when the user selected another tab doesn’t count as its picture', async () => {
    const old = session.snapshot().activeTab!
    const tabs = [old, { ...old, tabId: 'other' }]
    const latePicture = holdNextPicture()
    await session.takeOver()
    const showPicture = await latePicture
    stream.received(JSON.stringify({ type: 'tabs', tabs, selectedTabId: old.tabId }))
    expect(session.select('other')).toBe(true)
    // This picture was caught before the selection, so it still shows the old tab and must not
    // unlock input for the new one.
    showPicture()
    await waitForReaction()
    tap(20, 20)
    expect(session.snapshot().toast).toBe('The screen isn’t up to date. Wait for it to refresh.')
    // Don't lock the user out if the computer never sends another picture, even if the page keeps changing its address.
    for (const position of [1, 2, 3, 4]) {
      const other = { ...old, tabId: 'other', url: `${old.url}#${position}` }
      // The address changes four times, a second apart. If each change restarted the wait for a
      // picture, input would stay locked.
      stream.received(JSON.stringify({ type: 'tabs', tabs: [old, other], selectedTabId: 'other' }))
      await delay(1000)
    }
    tap(30, 30)
    await desktop.untilReceived('serverBrowser.mouse')
  })

  test('after a change of only the address, the picture that shows a tap doesn’t delay the next input', async () => {
    await session.takeOver()
    await untilNewFrame()
    const tab = session.snapshot().activeTab!
    // The path changes, so this counts as another page, although no new picture follows from it.
    const tabs = [{ ...tab, url: `${tab.url}/@54.1,12.1` }]
    stream.received(JSON.stringify({ type: 'tabs', tabs, selectedTabId: tab.tabId }))
    await waitForReaction()
    const newFrame = untilNewFrame()
    tap(20, 20)
    await newFrame
    // Less than the 900 ms of `waitForReaction`. The tap below is accepted only if the frame
    // caused by the first tap isn't taken for a new page.
    await delay(300)
    tap(30, 30)
    session.canvasHandlers.onDragEnd({ from: pointAt(30, 30), to: pointAt(90, 90), sentAtMs: clock.now() })
    // Each tap gives two events. The remaining ones come from the drag, so all three actions must
    // have arrived.
    await desktop.untilReceived('serverBrowser.mouse', 8)
  })

  test('a tap right after the first picture is ignored if another page appeared while the app was away', async () => {
    const tab = session.snapshot().activeTab!
    const picture = holdNextPicture()
    await session.takeOver()
    const showPicture = await picture
    const tabs = [{ ...tab, url: 'https://other.example/' }]
    // The phone last saw this other page, while the computer still has the original one. After the
    // return, the original page is therefore the unexpected one.
    stream.received(JSON.stringify({ type: 'tabs', tabs, selectedTabId: tab.tabId }))
    showPicture()
    phone.setAppState('background')
    phone.setAppState('active')
    await until(view => view.browserStatus === 'open')
    const latePicture = holdNextPicture()
    await session.takeOver()
    const showLatePicture = await latePicture
    // Waiting before the picture has arrived doesn't count, since the user can't have seen the
    // page yet.
    await waitForReaction()
    expect(session.snapshot()).toMatchObject({ activeTab: tab, canInteract: false })
    showLatePicture()
    await delay(50)
    tap(20, 20)
    await waitForReaction()
    tap(30, 30)
    await desktop.untilReceived('serverBrowser.mouse', 2)
    const mouseEvents = await desktop.receivedRequests('serverBrowser.mouse')
    // The tap at 20 came 50 ms after the picture and was ignored. The one at 30 came later and was
    // sent.
    expect(mouseEvents.map(({ payload }) => payload.x)).toEqual([30, 30])
  })

  test('if a second viewer takes over, the first one is notified and loses control', async () => {
    // Both sessions show the browser of the same chat. This one isn't assigned to `session`, so
    // the helpers need it as an argument.
    const other = openSession('browser', threadId)
    await until(view => view.hasFrame, other)
    await session.takeOver()
    await until(view => view.leaseState.mode === 'another-viewer', other)
    await other.takeOver()
    await until(view => view.leaseState.mode === 'another-viewer')
    expect(session.snapshot().leaseState.lastReleaseReason).toBe('preempted-by-other')
    expect(session.navigateBrowser('lights.example')).toBe(false)
    // Ends the second viewer, whose entry is the last in the list. Taking it out also prevents
    // `afterEach` from ending it twice.
    cleanups.pop()!()
    await until(view => view.leaseState.mode === 'watching')
  })

  test('reconnects after a lost connection, but without control', async () => {
    await session.takeOver()
    // The computer must know about the control before the connection is lost, or the test wouldn't
    // show that it ends.
    await desktop.untilReceived('serverBrowser.takeControl')
    await desktop.dropConnections()
    await until(view => view.browserStatus !== 'open')
    tap(690, 235)
    await until(view => view.browserStatus === 'open')
    await untilNewFrame()
    expect(session.snapshot().leaseState.canSendInput).toBe(false)
    // The tap made during the interruption was neither sent at once nor kept for later.
    expect(await outcomes('serverBrowser.mouse')).toEqual([])
  })

  test('after the app was in the background, taps and typing are rejected until a new frame has arrived', async () => {
    phone.setAppState('background')
    phone.setAppState('active')
    await until(view => view.browserStatus === 'open')
    // Holds back the first picture of the new stream, so that the session has control but nothing
    // current to show.
    const latePicture = holdNextPicture()
    await session.takeOver()
    tap(690, 235)
    expect(session.snapshot()).toMatchObject({
      toast: 'The screen isn’t up to date. Wait for it to refresh.',
      statusBadge: { text: 'Reconnecting…' },
    })
    const showPicture = await latePicture
    session.handleLiveTextChange('\u200bah')
    showPicture()
    expect(session.snapshot().canInteract).toBe(true)
    // The rest of a word isn't sent if its beginning was rejected.
    session.handleLiveTextChange('\u200boy')
    await waitForReaction()
    session.pressKey('enter')
    // Enter arrives, which proves that input works again and that the empty lists below aren't
    // just too early.
    await desktop.untilReceived('serverBrowser.key')
    expect([await outcomes('serverBrowser.mouse'), await outcomes('serverBrowser.text')]).toEqual([[], []])
  })

  test('text typed in a page’s dialog survives a lost connection', async () => {
    await session.takeOver()
    session.navigateBrowser('harbour.example/ferries')
    await until(view => view.activeTab?.url.endsWith('/ferries'))
    await waitForReaction()
    // Opens the page's prompt, into which the name is typed on the phone.
    tap(690, 235)
    await until(view => view.dialog)
    session.setDialogPrompt('Ada')
    await desktop.dropConnections()
    await until(view => view.browserStatus !== 'open')
    await until(view => view.browserStatus === 'open')
    await waitForReaction()
    expect(session.snapshot()).toMatchObject({ dialog: { kind: 'prompt' }, dialogPrompt: 'Ada' })

    // Second case: the answer itself is lost. The computer is silent when it is sent, and the
    // connection ends before it can respond.
    await session.takeOver()
    await desktop.stall()
    session.answerDialog(true)
    expect(session.snapshot().dialog).toBeNull()
    await desktop.dropConnections()
    await desktop.resume()
    // The computer still has the dialog open and reports it again, so the text has to be kept even
    // after answering.
    await until(view => view.dialog)
    expect(session.snapshot().dialogPrompt).toBe('Ada')
  })

  test('text typed for one site isn’t offered to another site, even if both dialogs have the same id', async () => {
    await session.takeOver()
    session.navigateBrowser('harbour.example/ferries')
    await until(view => view.activeTab?.url.endsWith('/ferries'))
    await waitForReaction()
    tap(690, 235)
    await until(view => view.dialog)
    session.setDialogPrompt('my password')
    const { dialog, activeTab } = session.snapshot()
    const receive = (message: object) => stream.received(JSON.stringify(message))
    const tab = { ...activeTab, url: 'https://other.example/' }
    receive({ type: 'tabs', tabs: [tab], selectedTabId: tab.tabId })
    // The same id on another site. The field shows the page's default “Demo”, so the id alone must
    // not decide to whom typed text belongs.
    receive({ type: 'dialogOpen', ...dialog })
    expect(session.snapshot()).toMatchObject({ dialog: { id: dialog!.id }, dialogPrompt: 'Demo' })
  })

  test('text typed in a page’s dialog stays while another tab becomes active', async () => {
    await session.takeOver()
    const receive = (message: object) => stream.received(JSON.stringify(message))
    const [form, news] = ['https://harbour.example/', 'https://news.example/'].map((url, index) => ({
      ...session.snapshot().activeTab,
      tabId: `tab-${index}`,
      url,
    }))
    const tabs = [form, news]
    receive({ type: 'tabs', tabs, selectedTabId: form!.tabId })
    // Some versions of the desktop don't send the id of the tab that opened the dialog.
    receive({ type: 'dialogOpen', id: 'name', kind: 'prompt', message: 'Who goes there?', defaultPrompt: '' })
    session.setDialogPrompt('Ada')
    // The dialog names no tab, so selecting another tab mustn't be taken as a sign that it belongs
    // elsewhere.
    receive({ type: 'tabs', tabs, selectedTabId: news!.tabId })
    expect(session.snapshot()).toMatchObject({ selectedTabId: news!.tabId, dialogPrompt: 'Ada' })
  })

  test('after a page’s dialog was closed, the dialog of another tab is shown again', async () => {
    const receive = (message: object) => stream.received(JSON.stringify(message))
    const openDialog = (id: string) =>
      receive({ type: 'dialogOpen', id, kind: 'prompt', message: id, defaultPrompt: id })
    openDialog('first')
    // The newer dialog covers the first, which has to be remembered until the newer one is closed.
    openDialog('second')
    receive({ type: 'dialogClosed', id: 'second' })
    expect(session.snapshot()).toMatchObject({ dialog: { id: 'first' }, dialogPrompt: 'first' })
    receive({ type: 'dialogClosed', id: 'first' })
    expect(session.snapshot().dialog).toBeNull()
  })

  test('a page’s dialog disappears after it was answered elsewhere, even if the connection was lost meanwhile', async () => {
    // Opening the second session replaces `stream`, so the handlers of the first are kept here.
    const ours = stream
    const other = openSession('browser', threadId)
    await until(view => view.hasFrame, other)
    await other.takeOver()
    other.navigateBrowser('harbour.example/ferries')
    await until(view => view.activeTab?.url.endsWith('/ferries'), other)
    await waitForReaction()
    other.canvasHandlers.onClick({ point: pointAt(690, 235), button: 'left', sentAtMs: clock.now() })
    await until(view => view.dialog)
    await until(view => view.dialog, other)
    // Code 1006 stands for a connection that ended without a proper close. The first session thus
    // misses the message that the dialog was closed.
    ours.closed(1006)
    other.answerDialog(true)
    await until(view => view.browserStatus === 'open')
    await untilNewFrame()
    // After reconnecting, the computer no longer mentions the dialog, and the session must
    // conclude from this that it is gone.
    expect(session.snapshot().dialog).toBeNull()
  })

  test.each([
    [4404, 'unavailable'],
    [1000, 'closed'],
  ])(
    'a browser that was closed normally (code %i) isn’t reported as a lost connection',
    async (code, status) => {
      await session.takeOver()
      // Calls the handler directly, as if the computer had closed the socket with this code.
      stream.closed(code)
      const { leaseState, hasFrame, browserStatus, toast } = session.snapshot()
      // Control and the picture are gone, but there is no toast, because nothing went wrong.
      expect([leaseState.mode, hasFrame, browserStatus, toast]).toEqual(['watching', false, status, null])
    },
  )

  test('after the computer has ended the stream, the user can retry', async () => {
    stream.closed(1000)
    expect(session.snapshot()).toMatchObject({ hasFrame: false, tabs: [], emptyNotice: { retry: true } })
    // The session doesn't reconnect by itself after a normal end, so the notice offers a button
    // for it.
    session.retryBrowser()
    await until(view => view.hasFrame)
  })

  test('checks whether the computer allows browser control whenever the user takes over or types', async () => {
    const allowBrowserControl = (browser: boolean) =>
      desktop.request('server.updateSettings', { computerUse: { browser } })
    await allowBrowserControl(false)
    await session.takeOver()
    expect(session.snapshot().toast).toContain('View-only mode')
    await allowBrowserControl(true)
    await session.takeOver()
    expect(session.snapshot().canInteract).toBe(true)
    // Switched off while the user has control. The phone learns about it from the refusal of the
    // next text.
    await allowBrowserControl(false)
    await waitForReaction()
    session.handleLiveTextChange('\u200bahoy')
    await until(view => !view.leaseState.canSendInput)
    expect(session.snapshot().toast).toContain('View-only mode')
  })

  test('if the computer gives control back to the agent, modifier keys and typed text are released', async () => {
    await session.takeOver()
    await waitForReaction()
    session.handleLiveTextChange('\u200bahoy')
    session.toggleModifier('ctrl')
    stream.received(
      JSON.stringify({ type: 'control', canOperate: true, controller: 'agent', generation: 99 }),
    )
    const { leaseState, activeModifiers, liveTextValue } = session.snapshot()
    // The phone didn't ask for this change, but it must clear the same things as when the user
    // hands back control.
    expect([leaseState.mode, activeModifiers, stripSentinels(liveTextValue)]).toEqual(['watching', [], ''])
  })

  test('the agent continues if the app was covered, for example by a call, before control was granted', async () => {
    const taking = session.takeOver()
    // The request for control is already on its way, so the computer may still grant it.
    phone.setAppState('inactive')
    await taking
    phone.setAppState('active')
    expect(session.snapshot()).toMatchObject({
      toast: 'Control released while the app was in the background.',
      leaseState: { canSendInput: false },
    })
    // Control that arrives after all has to be given back, or the agent would wait for a user who
    // isn't there.
    await desktop.untilReceived('serverBrowser.releaseControl')
  })

  test('no pictures are requested in the background if taking over gets no response', async () => {
    const { received } = stream
    // Swallows messages about control and passes on the others, so that the stream works but
    // taking over is never confirmed.
    stream.received = text => text.includes('"control"') || received(text)
    const taking = session.takeOver()
    await desktop.untilReceived('serverBrowser.takeControl')
    // Happens while the session still waits for the answer. The wait must not keep the stream
    // open.
    phone.setAppState('background')
    await taking
    expect(session.snapshot().browserStatus).toBe('closed')
    phone.setAppState('active')
    await until(view => view.browserStatus === 'open')
  })

  test('a page’s dialog stays open if the computer refused the answer', async () => {
    await session.takeOver()
    session.navigateBrowser('harbour.example/ferries')
    await until(view => view.activeTab?.url.endsWith('/ferries'))
    await waitForReaction()
    tap(690, 235)
    await until(view => view.dialog)
    session.setDialogPrompt('Ada')
    await desktop.request('server.updateSettings', { computerUse: { browser: false } })
    // The phone hides the dialog when it answers. As the computer refuses, the dialog must return
    // with the text that the user typed.
    session.answerDialog(true)
    await until(view => !view.leaseState.canSendInput)
    expect(session.snapshot()).toMatchObject({ dialog: { kind: 'prompt' }, dialogPrompt: 'Ada' })
    await desktop.request('server.updateSettings', { computerUse: { browser: true } })
    await session.takeOver()
    // Answers without typing again, so the booking succeeds only if the text was kept.
    session.answerDialog(true)
    await until(view => view.activeTab?.url.includes('/booked'))
    expect(session.snapshot().dialog).toBeNull()
  })

  test('control ends if the computer stops responding, even though the stream is still open', async () => {
    await session.takeOver()
    await desktop.stall()
    // More taps than can be sent while the computer is silent. All but perhaps the first have to
    // wait for an answer that doesn't come.
    for (let taps = 0; taps < 8; taps++) tap(690, 235)
    await until(view => !view.leaseState.canSendInput)
    await session.takeOver()
    expect(session.snapshot().leaseState.canSendInput).toBe(false)
    await desktop.resume()
    await until(view => view.browserStatus === 'open' && !view.isComputerUnresponsive)
    await untilNewFrame()
    const clicks = (await desktop.receivedRequests('serverBrowser.mouse')).filter(
      ({ payload }) => payload.action === 'down',
    )
    // One tap may have been sent before the silence was noticed. The others were dropped and don't
    // follow after the computer has resumed.
    expect(clicks.length).toBeLessThanOrEqual(1)
  })

  test('an emergency stop shows “Stopped” once the agent has stopped', async () => {
    expect(await isAgentRunning()).toBe(true)
    session.emergencyStop()
    // Shown immediately, before the computer has confirmed anything.
    expect(session.snapshot().statusBadge.text).toBe('Stopping…')
    await until(view => view.stop.state === 'stopped')
    expect(await isAgentRunning()).toBe(false)
    expect(session.snapshot().statusBadge.text).toBe('Stopped')
    session.resumeWatching()
    // The status “Stopped” stays until the user chooses to go on watching.
    expect(session.snapshot().statusBadge.text).toBeNull()
  })

  test('a user who takes over before a stop is confirmed gets control immediately and keeps it', async () => {
    await session.takeOver()
    // Delays one part of the stop, so that there is time to take over before it is confirmed.
    await desktop.injectFault('computer.setControlEnabled', { kind: 'late', ms: 1500 }, 1)
    session.emergencyStop()
    session.resumeWatching()
    await session.takeOver()
    expect(session.snapshot()).toMatchObject({ canInteract: true, stop: { state: 'stopping' } })
    await until(view => view.stop.state === 'stopped')
    // Leaves time for a late effect of the stop, which must not take control from the user again.
    await delay(300)
    expect(session.snapshot().canInteract).toBe(true)
  })

  test('warns the user if a part of the emergency stop wasn’t confirmed', async () => {
    // Held for much longer than the stop waits, and for one request only, so that a second press
    // can succeed.
    await desktop.injectFault('computer.setControlEnabled', { kind: 'held', ms: 60_000 }, 1)
    session.emergencyStop()
    await until(view => view.stop.state === 'unconfirmed')
    const { warningText, statusBadge } = session.snapshot()
    expect(warningText).toContain('Agents may still be controlling your computer.')
    expect(statusBadge.text).toBe('Stop not confirmed')
    // Pressing again is possible while the first stop is unconfirmed, and it clears the warning
    // once it has been confirmed.
    session.emergencyStop()
    await until(view => view.stop.state === 'stopped')
  })
})

test('an emergency stop without a connection shows a warning, and is sent and confirmed after reconnecting', async () => {
  // Timeouts last a twentieth as long, so the warning appears soon.
  session = openSession('desktop', undefined, withShorterTimeouts(20))
  await desktop.goOffline()
  await until(view => !view.connected)
  session.emergencyStop()
  await until(view => view.stop.state === 'unconfirmed')
  expect(session.snapshot().warningText).toBe('Agents may still be controlling your computer.')
  await desktop.goOnline()
  // The button isn't pressed a second time: the stop from before must be kept and sent by itself.
  await until(view => view.stop.state === 'stopped')
})

test('explains that the chat has no open browser', async () => {
  const [thread] = await desktop.threads()
  // An existing chat in which no agent has opened a browser.
  session = openSession('browser', thread!.id)
  await until(view => view.browserStatus === 'unavailable')
  expect(session.snapshot().emptyNotice.text).toBe('This chat does not have an open browser right now.')
})
