/*
 * Runs the account methods against a scripted computer, whose link answers a request with whatever
 * the test has registered for its tag. A request without a registered response fails, and several
 * tests use this to make one part of an answer unreadable. Responses can be replaced within a
 * test, and reports pushed as if the computer had sent them, so the order of the steps matters.
 * Besides the results, the tests check which requests were sent and what the live state holds
 * afterwards.
 */
import { beforeEach, expect, test } from 'vitest'
import { connectionLostError } from '../link/requestErrors'
import type { ProviderStatus } from '../live/projectAndThreadRecords'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { accountModule } from './accountMethods'

let computer: ScriptedComputer
const callMethod = (name: string, params: object = {}) => computer.adapter.request(name, params)

/**
 * The order must match the account, session and key columns of the table below, because the test
 * finds the tag by the position of the state.
 */
const SIGN_INS = [
  'server.tarnCloudAccount.state',
  'server.tarnAccount.session',
  'server.tarnEnterpriseKey.state',
]

// A new computer for each test keeps responses, counted requests and changed switches from
// carrying over.
beforeEach(() => {
  computer = new ScriptedComputer([accountModule])
})

const cloud = { authenticated: true, configured: true, account: { email: 'a@example.com' } }
const phone = { authenticated: true, session: { user: { displayName: '', phoneNumber: '555' } } }
const enterpriseKeyLabel = 'Enterprise API key'

// The expected name and contact follow from the fallbacks. The cloud account has no display name,
// so its email is used for both. The phone user's name is '', which is not null, so it stays ''
// beside the contact '555'. In the last case the phone login has no session, so even an inactive
// key is used.
test.each([
  [
    'an active enterprise key takes precedence',
    cloud,
    phone,
    { authenticated: true, active: true },
    enterpriseKeyLabel,
    enterpriseKeyLabel,
  ],
  [
    'an inactive enterprise key comes last',
    cloud,
    phone,
    { authenticated: true },
    'a@example.com',
    'a@example.com',
  ],
  ['an empty name is kept', null, phone, null, '', '555'],
  [
    'a phone login without a session is ignored',
    null,
    { authenticated: true },
    { authenticated: true },
    enterpriseKeyLabel,
    enterpriseKeyLabel,
  ],
])('returns who is signed in: %s', async (_, account, session, key, name, contact) => {
  // A null state gets no response, so its query fails. The account that was found must be returned
  // all the same.
  for (const [index, state] of [account, session, key].entries()) {
    if (state) computer.link.respond(SIGN_INS[index]!, () => state)
  }
  expect(await callMethod('account.overview')).toMatchObject({ account: { name, contact } })
})

// Goes from no responses at all, to a computer that only describes itself, to one where nobody is
// signed in. One readable part is enough for an answer, but the account stays unavailable until
// the sign-ins can be read.
test('describes the computer, or fails if the computer is unreachable', async () => {
  await expect(callMethod('account.overview')).rejects.toThrow("Can't reach Tarn")
  computer.link.respond('server.getEnvironment', () => ({ label: 'Studio', platform: { os: 'darwin' } }))
  expect(await callMethod('account.overview')).toMatchObject({
    account: { unreadBecause: expect.any(String) },
  })
  for (const tag of SIGN_INS) computer.link.respond(tag, () => ({}))
  expect(await callMethod('account.overview')).toEqual({
    account: null,
    accountsAvailable: false,
    computer: { name: 'Studio', address: 'desk:4870', os: 'macOS', version: null },
  })
  // With the link not open, the method must fail before it sends anything, so the number of
  // requests stays the same.
  const requestsBefore = computer.link.requests.length
  computer.link.setState('connecting')
  await expect(callMethod('account.overview')).rejects.toThrow("Can't reach Tarn")
  expect(computer.link.requests).toHaveLength(requestsBefore)
})

/**
 * The provider is the part of the id before the first underscore: 'claudeAgent_work' belongs to
 * 'claudeAgent'. `fields` come last and can override this.
 */
const status = (instanceId: string, fields: Partial<ProviderStatus> = {}): ProviderStatus => ({
  provider: instanceId.split('_')[0]!,
  instanceId,
  ...fields,
})
const ready = { readiness: { state: 'ready' } }

test('lists each agent once, by its first usable account, and a changed switch stays changed until the next report', async () => {
  // Two of these four are listed. The disabled codex account stays because it is the agent's only
  // one, 'unknown' is dropped, and 'claudeAgent_work' is listed in place of the account that needs
  // a login.
  const providers = [
    status('codex', { enabled: true, readiness: { state: 'error', reason: 'disabled' } }),
    status('unknown', ready),
    status('claudeAgent', { readiness: { state: 'needsLogin' } }),
    status('claudeAgent_work', ready),
  ]
  computer.link.respond('server.getConfig', () => ({ providers }))
  computer.link.respond('server.updateSettings', () => ({}))
  const listed = { providers: [providers[0], providers[3]] }
  expect(await callMethod('account.providers')).toEqual(listed)

  const off = { provider: 'codex', enabled: false }
  const claudeOn = { provider: 'claudeAgent', enabled: true }
  const codexIsOff = { providers: [{ instanceId: 'codex', enabled: false }, {}] }
  expect(await callMethod('account.setProviderEnabled', off)).toMatchObject(codexIsOff)
  expect(await callMethod('account.providers')).toMatchObject(codexIsOff)
  // Changing a second agent must not undo the first change, although `server.getConfig` still
  // reports codex as on.
  expect(await callMethod('account.setProviderEnabled', claudeOn)).toMatchObject(codexIsOff)
  expect(computer.link.requests).toContainEqual({
    tag: 'server.updateSettings',
    payload: { providers: { codex: { enabled: false } } },
  })
  expect(await callMethod('account.setProviderEnabled', { ...off, enabled: true })).toMatchObject({
    providers: [{ enabled: true, readiness: { state: 'checking' } }, {}],
  })

  // A refresh that fails must leave the changed switch as it was. Only the report pushed
  // afterwards replaces it, which brings back the readiness that the computer sent.
  computer.link.respond('server.refreshProviders', () => 'nonsense')
  await expect(callMethod('account.providers', { refresh: true })).rejects.toThrow()
  expect(await callMethod('account.providers')).toMatchObject({ providers: [{ enabled: true }, {}] })
  computer.link.push('server.subscribeProviderStatuses', { providers })
  expect(await callMethod('account.providers')).toEqual(listed)
})

test('an agent that was turned off stays off after the next report, even if another of its accounts is on', async () => {
  const off = status('codex', { ...ready, enabled: false })
  // The usable account comes first on purpose: it must not hide that the agent's own entry,
  // 'codex', is turned off.
  const providers = [status('codex_work', ready), off]
  computer.link.respond('server.getConfig', () => ({ providers }))
  expect(await callMethod('account.providers')).toEqual({ providers: [off] })
})

test('turning an agent off leaves its other accounts on, even if the computer reports the change before it responds', async () => {
  const managed = status('codex_tarn', { ...ready, enabled: true })
  const { live } = computer.adapter
  live.watchProviderStatuses()
  live.setProviderStatuses([status('codex', ready), managed])
  // The report is pushed inside the handler, so it arrives before the response does. The change
  // must then not be applied to 'codex_tarn' as well.
  computer.link.respond('server.updateSettings', () => {
    const providers = [status('codex', { ...ready, enabled: false }), managed]
    computer.link.push('server.subscribeProviderStatuses', { providers })
    return {}
  })
  await callMethod('account.setProviderEnabled', { provider: 'codex', enabled: false })
  expect(live.providerStatuses).toMatchObject([{ enabled: false }, { enabled: true }])
})

// A status without `enabled` counts as on, so {} confirms turning the agent on and contradicts
// turning it off.
test.each([
  [true, {}, true],
  [true, { enabled: false }, false],
  [false, {}, false],
  [false, { enabled: false }, true],
])(
  'if the response to enabled=%j is lost, and the computer then reports %j, success is %j',
  async (enabled, reported, isDone) => {
    computer.link.respond('server.updateSettings', () => Promise.reject(connectionLostError()))
    // 'codex_work' is listed first and never reported as off. The outcome must depend on 'codex'
    // alone, or the last case would fail.
    computer.link.respond('server.getConfig', () => ({
      providers: [status('codex_work'), status('codex', { ...ready, ...reported })],
    }))
    // The outcome is turned into a boolean before the clock moves, so that a rejection during the
    // wait already has a handler.
    const change = callMethod('account.setProviderEnabled', { provider: 'codex', enabled }).then(
      () => true,
      () => false,
    )
    await computer.clock.advance(60_000)
    expect(await change).toBe(isDone)
  },
)

test('returns the usage even if the signed-in account is unknown', async () => {
  // The response repeats the payload, which lets the test see that `refresh` was sent as
  // `forceRefresh`. The sign-ins have no responses, hence 'unavailable'.
  computer.link.respond('server.listProviderUsage', payload => [{ provider: 'codex', payload }])
  expect(await callMethod('account.usage', { refresh: true })).toEqual({
    snapshots: [{ provider: 'codex', payload: { forceRefresh: true } }],
    tarnState: 'unavailable',
  })
})

test('lists paired phones without the credentials of pairing links', async () => {
  const client = { sessionId: 's', current: true, connected: true, issuedAt: 'a', client: {} }
  computer.link.respond('server.listAuthClients', () => [client])
  expect(await callMethod('account.devices')).toMatchObject({
    pairingLinks: { unreadBecause: expect.any(String) },
  })
  // The empty label and the credential must both be missing from the result, while the subject is
  // passed on unchanged.
  const link = { id: 'l', role: 'client', subject: 'one-time-token', createdAt: 'a', expiresAt: 'b' }
  computer.link.respond('server.listAuthPairingLinks', () => [{ ...link, label: '', credential: 'secret' }])
  expect(await callMethod('account.devices')).toEqual({ devices: [client], pairingLinks: [link] })
  computer.link.respond('server.revokeAuthClient', () => null)
  expect(await callMethod('account.revokeDevice', { id: 's' })).toEqual({})
})
