/*
 * Checks when this phone gains and loses control of the remote screen, and what it reports on the
 * way. Callbacks and snapshot changes are written to one shared log, so the tests can compare
 * their order as well as their number. Time passes only through the manual clock, which also shows
 * whether a heartbeat timer was left running. The last test covers the age limits that
 * `acceptInput` relies on.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '../../testing/manualClock'
import { isInputFresh } from './inputEvents'
import { RemoteControlLease } from './remoteControlLease'

function createLease() {
  const clock = new ManualClock()
  const events: string[] = []
  const lease = new RemoteControlLease({
    clock,
    onTakeOver: () => events.push('took over'),
    onRelease: reason => events.push(`released: ${reason}`),
    onEmergencyStop: () => events.push('stop'),
    onHeartbeat: () => events.push('heartbeat'),
  })
  // Logs the mode as it is during the notification, which shows that the state had changed by
  // then.
  lease.subscribe(() => events.push(lease.snapshot().mode))
  return { clock, lease, events: () => events.splice(0) }
}

test('control expires if the computer doesn’t respond for 12 seconds', async () => {
  const { clock, lease, events } = createLease()
  lease.takeOver()
  // The second call returns early, because the phone already has control. It neither calls
  // `onTakeOver` nor notifies again.
  lease.takeOver()
  expect(events()).toEqual(['took over', 'controlling'])
  await clock.advance(10_000)
  lease.acknowledgeHeartbeat()
  // Expiry is checked at each heartbeat, every 3000 ms after the takeover. At 21,000 ms the
  // acknowledgement from 10,000 ms is 11,000 ms old, which is still allowed. The next check at
  // 24,000 ms finds 14,000 ms and ends control, so the snapshot stays unchanged until 23,999 ms.
  await clock.advance(13_999)
  expect(lease.snapshot().canSendInput).toBe(true)
  events()
  await clock.advance(1)
  expect(events()).toEqual(['released: expired', 'watching'])
  expect(clock.pendingTimers).toBe(0)
})

test.each<[string, (lease: RemoteControlLease, now: number) => void]>([
  ['user', lease => lease.handBack()],
  ['background', lease => lease.handleAppStateChange('inactive')],
  ['disconnected', lease => lease.handleDisconnected()],
  ['stale-input', lease => lease.releaseStaleInput()],
  ['stale-input', (lease, now) => expect(lease.acceptInput(now - 2001)).toBe(false)],
  ['preempted-by-other', lease => lease.syncServerControl({ controller: 'another-viewer', generation: 1 })],
])('control ends only once with the reason "%s"', (reason, end) => {
  const { clock, lease, events } = createLease()
  lease.takeOver()
  events()
  end(lease, clock.now())
  expect(lease.acceptInput()).toBe(false)
  // Control has already ended here, so this must neither report a second release nor replace the
  // first reason with `user`.
  lease.handBack()
  expect(events().filter(each => each.startsWith('released'))).toEqual([`released: ${reason}`])
  expect(lease.snapshot()).toMatchObject({ leaseId: null, canSendInput: false, lastReleaseReason: reason })
  expect(clock.pendingTimers).toBe(0)
})

test('after an emergency stop, the computer can’t grant control until the user resumes watching', () => {
  const { lease, events } = createLease()
  lease.emergencyStop()
  expect(events()).toEqual(['stop', 'stopped'])
  // Generation 9 isn't remembered while stopped. Otherwise, the message with generation 7 below
  // would count as outdated.
  lease.syncServerControl({ controller: 'you', generation: 9 })
  expect(lease.snapshot().mode).toBe('stopped')
  lease.resumeWatching()
  lease.syncServerControl({ controller: 'you', generation: 7 })
  expect(lease.snapshot()).toMatchObject({ mode: 'controlling', generation: 7 })
  lease.emergencyStop()
  // The stop is sent before the release is reported. The first stop logged no release, because the
  // phone wasn't in control then.
  expect(events()).toEqual(['watching', 'controlling', 'stop', 'released: emergency-stop', 'stopped'])
})

test.each<[string, ('stop' | 'agent' | 'another-viewer')[], string]>([
  ['another viewer was in control before it', ['another-viewer', 'stop'], 'another-viewer'],
  ['another viewer has taken control since', ['stop', 'another-viewer'], 'another-viewer'],
  ['another viewer has given control back since', ['another-viewer', 'stop', 'agent'], 'watching'],
])('when the user resumes watching after an emergency stop, %s', (_, events, mode) => {
  const { lease } = createLease()
  // While stopped, messages leave the mode alone and just update the one that `resumeWatching`
  // will set, so the latest message decides.
  for (const event of events) {
    if (event === 'stop') lease.emergencyStop()
    else lease.syncServerControl({ controller: event, generation: 1 })
  }
  expect(lease.snapshot().mode).toBe('stopped')
  lease.resumeWatching()
  expect(lease.snapshot()).toMatchObject({ mode, canSendInput: false, lastReleaseReason: null })
})

test('ignores outdated messages about who is in control', () => {
  const { lease, events } = createLease()
  lease.syncServerControl({ controller: 'you', generation: 5 })
  lease.syncServerControl({ controller: 'agent', generation: 4 })
  expect(lease.snapshot().canSendInput).toBe(true)
  // An equal generation is accepted; just lower ones are outdated. Control that goes back to the
  // agent isn't reported as a release, so the reason stays null.
  lease.syncServerControl({ controller: 'agent', generation: 5 })
  expect(lease.snapshot()).toMatchObject({ mode: 'watching', lastReleaseReason: null })
  expect(events()).toEqual(['controlling', 'watching'])
})

test('after a new connection, accepts the computer’s messages even if their generation numbers start over', () => {
  const { lease } = createLease()
  lease.syncServerControl({ controller: 'another-viewer', generation: 40 })
  // Sets the highest known generation from 40 back to 0. Without this, generation 3 would be
  // ignored and the phone would keep control.
  lease.handleStreamOpened()
  lease.takeOver()
  lease.syncServerControl({ controller: 'another-viewer', generation: 3 })
  expect(lease.snapshot()).toMatchObject({ mode: 'another-viewer', canSendInput: false })
})

test('a callback that throws prevents neither the end of control nor the notification', () => {
  const lease = new RemoteControlLease({
    clock: new ManualClock(),
    onRelease: () => {
      throw new Error('The socket is gone.')
    },
  })
  const modes: string[] = []
  lease.subscribe(() => modes.push(lease.snapshot().mode))
  lease.takeOver()
  lease.handBack()
  expect(modes).toEqual(['controlling', 'watching'])
})

test.each([
  [2000, true],
  [2001, false],
  [-250, true],
  [-251, false],
  [Number.NaN, false],
])('an input that is %d ms old is fresh: %s', (age, isFresh) => {
  // Both limits are inclusive. A negative age means that the input is stamped later than the
  // current time, which is tolerated up to 250 ms.
  expect(isInputFresh(50_000 - age, 50_000)).toBe(isFresh)
})
