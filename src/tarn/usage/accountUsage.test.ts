/*
 * Checks how usage snapshots become statuses and meters, and how they are requested. The table
 * converts snapshots directly, while the other tests send a query to a scripted computer and so
 * cover the payload, the response shape and the account IDs too.
 */
import { expect, test } from 'vitest'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { accountUsage, toAccountUsage } from './accountUsage'

const LIST = 'server.listProviderUsage'
const limitsWithRemaining = (...remaining: number[]) =>
  remaining.map((percent, index) => ({ window: `w${index}`, usedPercent: 100 - percent }))

// With 0.4 left, 99.6 is used. That is capped at 99 instead of rounded to 100, so the label says
// 1% and the tone is "low", not "exhausted".
test.each([
  [{ limits: limitsWithRemaining(0, 60), planName: 'Pro' }, 'exhausted', 'Usage limit reached', 'Pro'],
  [{ limits: limitsWithRemaining(25), detail: 'Soon' }, 'low', '25% left', 'Soon'],
  [{ limits: limitsWithRemaining(26, 90) }, 'ready', '26% left', null],
  [{ limits: limitsWithRemaining(0.4) }, 'low', '1% left', null],
  [{ limits: [] }, 'unknown', 'No usage data', null],
  [{ limits: limitsWithRemaining(50), status: 'needs-auth' }, 'unknown', 'Sign in on the computer', null],
])('the account status of %j is %s', (snapshot, tone, label, detail) => {
  expect(toAccountUsage({ provider: 'codex', ...snapshot }, 0).status).toEqual({ tone, label, detail })
})

test('reports usage for each account', async () => {
  const { adapter, link } = new ScriptedComputer()
  link.respond(LIST, () => [
    {
      provider: 'codex',
      instanceId: 'two',
      limits: limitsWithRemaining(40),
      updatedAt: '2026-01-01T00:00:00Z',
      stale: true,
    },
    { provider: 'codex', providerInstanceId: 'one', instanceId: 'x', updatedAt: 'never' },
    null,
  ])
  // The null entry is dropped. "two" comes from `instanceId`, while "one" comes from
  // `providerInstanceId`, which wins over "x".
  const { accounts } = await accountUsage(adapter, { harness: 'codex', refresh: true, now: 7 })
  expect(link.requests[0]?.payload).toEqual({ forceRefresh: true, provider: 'codex' })
  expect(Object.keys(accounts)).toEqual(['two', 'one'])
  expect(accounts.two).toMatchObject({
    stale: true,
    updatedAt: Date.UTC(2026, 0, 1),
    meters: [{ title: 'W0', usedPercent: 60, percent: 40, label: '40%', reset: '' }],
  })
  // "never" can't be parsed as a date, so `now` is used.
  expect(accounts.one?.updatedAt).toBe(7)
})

test('a malformed response is an error, not an empty list', async () => {
  const { adapter, link } = new ScriptedComputer()
  link.respond(LIST, () => ({ snapshots: [] }))
  await expect(accountUsage(adapter, { now: 0 })).rejects.toThrow('Tarn could not do that.')
})
