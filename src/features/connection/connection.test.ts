/*
 * Runs the connection from pairing to commands against a demo desktop, and checks the state
 * transitions separately. The tests that use the phone pair it with a fresh link, then cut the
 * network, restart the app or end the pairing, and poll until the expected state appears. The two
 * tests in the middle need neither phone nor desktop: they feed event lists through
 * `nextConnectionState`.
 */
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Pairing } from '@/tarn/pairing/pairedComputerRecords'
import type { PairingEvent } from '@/tarn/pairing/pairingManager'
import { UNCONFIRMED_CHOICES } from '@/tarn/perComputerStorage'
import { type ConnectionState, nextConnectionState } from './connectionState'
import { TestPhone } from './testing/testPhone'

let desktop: DemoDesktop
let phone: TestPhone

beforeEach(async () => {
  desktop = await startDemoDesktop()
  phone = new TestPhone()
})

afterEach(async () => {
  phone.close()
  await desktop.close()
})

test('a newly paired phone shows the computer and its lists, and still does after a restart', async () => {
  expect(phone.now).toMatchObject({ computer: null, deviceKey: 'no-computer', pairing: null })
  expect(await phone.now.pair(await desktop.newPairingLink())).toBe(true)
  const { catalog, computer, deviceKey } = phone.now
  expect(computer?.id).toBe(desktop.origin)
  expect(catalog.projects.length).toBeGreaterThan(0)
  expect(catalog.sessions.length).toBeGreaterThan(0)

  // With the computer offline, what the phone shows after the restart can only come from its own
  // storage.
  await desktop.goOffline()
  phone.restart()
  // The first frame after the start: nothing has been awaited yet.
  expect(phone.now).toMatchObject({ computer, deviceKey, catalog, pairing: null, restoring: false })
  await phone.until(now => now.pairing)
  expect(phone.now.catalog).toEqual(catalog)
  await desktop.goOnline()
  await phone.until(now => now.connected)
})

test('a request from the first frame after a restart is answered, and one without a pairing fails', async () => {
  await expect(phone.now.command('account.devices', {})).rejects.toThrow('Pair this phone')
  await phone.now.pair(await desktop.newPairingLink())
  phone.restart()
  // Sent before the credential is loaded, as the next line proves. The command waits for the
  // restore, which keeps `era`, so the check for a changed pairing lets it through.
  const answer = phone.now.command('account.devices', {})
  expect(phone.now.pairing).toBe(null)
  expect((await answer).devices).toHaveLength(1)
})

test('a new pairing ends the report of a sign-out that failed while the pairing was waiting for it', () => {
  const events: PairingEvent[] = [
    { kind: 'signing out' },
    { kind: 'pairing' },
    { kind: 'not signed out', error: 'Sign-out is not finished.' },
    { kind: 'paired', pairing: {} as Pairing, selection: null },
  ]
  // The failed sign-out sets `pairingError` after 'pairing' has cleared it, so 'paired' has to
  // clear it again, along with the retry flag set by 'signing out'.
  const state = events.reduce(nextConnectionState, {} as ConnectionState)
  expect(state).toMatchObject({ pairingError: null, needsSignOutRetry: false })
})

test('a pairing after a failed sign-out is not reported as a sign-out', () => {
  const events: PairingEvent[] = [
    { kind: 'signing out' },
    { kind: 'not signed out', error: 'Sign-out is not finished.' },
    { kind: 'settled' },
    { kind: 'pairing' },
  ]
  // Entry n is the state after the first n + 1 events, so that every intermediate step is checked,
  // not just the last.
  const states = events.map((_, index) =>
    events.slice(0, index + 1).reduce(nextConnectionState, {} as ConnectionState),
  )
  expect(states.map(({ isSigningOut }) => isSigningOut)).toEqual([true, false, false, false])
  // 'pairing' sets `working` again after 'settled', but leaves `needsSignOutRetry` alone: the
  // sign-out is still unfinished.
  expect(states.at(-1)).toMatchObject({ working: true, needsSignOutRetry: true })
})

test.each<[string, () => Promise<unknown>]>([
  [
    'the computer has removed the phone',
    async () => {
      // The phone is offline at this point, so it learns of its removal only after it reconnects.
      await desktop.request('server.revokeOtherAuthClients', {})
      phone.network.goOnline()
      await phone.until(now => now.removed)
    },
  ],
  [
    'a reload has ended the pairing, as in browsers without HTTPS',
    async () => {
      phone.secrets.clear()
      phone.isSecretStorePerWindow = true
      phone.killAndRelaunch()
      phone.network.goOnline()
      await expect.poll(() => phone.store.get('tarn.mobile.pairing')).toBeNull()
    },
  ],
])(
  'a chat whose access was reduced offline is restricted after pairing again if %s',
  async (_, endPairing) => {
    await phone.now.pair(await desktop.newPairingLink())
    const id = 'thread-welcome'
    await phone.now.command('session.configure', { conversationId: id, runtimeMode: 'full-access' })
    phone.network.goOffline()
    const change = phone.now.command('session.configure', { conversationId: id, runtimeMode: 'supervised' })
    // The test doesn't await this request. Without a handler, a rejection when the pairing ends
    // would count as an unhandled error and fail the run.
    change.catch(() => {})
    const storedRestrictions = () =>
      phone.store
        .keys()
        .flatMap(key => (key.endsWith(UNCONFIRMED_CHOICES.chatRestrictions) ? phone.store.get(key) : []))
    // The restriction must be stored before the pairing ends, or nothing would be left to apply
    // afterwards.
    await expect.poll(storedRestrictions).toMatchObject([expect.stringContaining(id)])
    await endPairing()
    await phone.now.pair(await desktop.newPairingLink())
    // The desktop reports 'supervised' as 'approval-required'. The test sends no further command
    // after pairing again, so it polls until the restriction arrives.
    await expect.poll(async () => (await desktop.thread(id))?.runtimeMode).toBe('approval-required')
  },
)
