/*
 * Checks when the cache requests model lists, which ones it keeps, and when it drops them. A
 * scripted link plays the computer and a manual clock sets the time, so a test scripts the
 * replies, calls the cache, and then compares the requests sent with the lists held. The cache and
 * `TarnLive` share one link and one clock, and the provider statuses in `TarnLive` decide which
 * accounts count. The groups cover the catalog of all accounts, the fallback that asks agent by
 * agent, and the lists of a single account. Prewarming and the limit on parallel calls come last.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { unreachableError } from '../link/requestErrors'
import { TarnLive } from '../live/liveDesktopState'
import type { ProviderStatus } from '../live/projectAndThreadRecords'
import { ManualClock, settle } from '../testing/manualClock'
import { ScriptedLink } from '../testing/scriptedLink'
import type { InstanceModels } from './providerInstanceModels'
import { mapLimited, ProviderModelCache } from './providerModelCache'

const CATALOG = 'provider.getCatalogSnapshot'
const LIST = 'provider.listModels'
const STATUSES = 'server.subscribeProviderStatuses'
const MINUTE = 60_000

let link: ScriptedLink
let clock: ManualClock
let live: TarnLive
let models: ProviderModelCache
const onChange = vi.fn()

// The order matters: `TarnLive` needs the link and the clock, and the cache needs all three. New
// objects for each test keep lists, statuses and elapsed time from leaking into the next one.
beforeEach(() => {
  link = new ScriptedLink()
  clock = new ManualClock()
  live = new TarnLive(link, clock)
  models = new ProviderModelCache(link, live, clock)
  models.onModelsChanged(onChange)
  // The mock is created once for the whole file, so calls from an earlier test would otherwise be
  // counted here.
  onChange.mockReset()
})

/**
 * With one argument this is an agent's default account, whose id equals the provider.
 * `ready('codex_2', 'codex')` makes a second account of the same agent.
 */
const ready = (instanceId: string, provider = instanceId): ProviderStatus => ({
  provider,
  instanceId,
  readiness: { state: 'ready' },
})
/**
 * The provider is the part of the id before the first underscore, so 'codex_2' belongs to 'codex'.
 * Slugs that start with "off" become disabled models. `more` comes last and can override every
 * field, such as `source` or `stale`.
 */
const listOf = (instanceId: string, slugs: string[], more: Partial<InstanceModels> = {}): InstanceModels => ({
  provider: instanceId.split('_')[0] ?? '',
  instanceId,
  models: slugs.map(slug => ({ slug, name: slug, enabled: !slug.startsWith('off') })),
  cached: true,
  stale: false,
  source: 'cache',
  ...more,
})
const catalogOf = (providers: ProviderStatus[], ...lists: InstanceModels[]) => ({
  providers,
  modelsByInstance: Object.fromEntries(lists.map(list => [list.instanceId, list])),
})
/**
 * Gives one line per account, such as 'codex: a b', in the order of the map, so the expectations
 * also check that order. Returns an empty array if there is no snapshot.
 */
const cachedModels = () =>
  [...(models.snapshot()?.byInstance.values() ?? [])].map(
    entry => `${entry.instanceId}: ${entry.models.map(({ slug }) => slug).join(' ')}`,
  )

describe('the models of all accounts', () => {
  test('are requested once, and again after 15 minutes', async () => {
    link.respond(CATALOG, () => catalogOf([ready('codex')], listOf('codex', ['a', 'off'])))
    const [one, other] = await Promise.all([models.loadModels(), models.loadModels()])
    // `toBe` compares identity: both callers get the very same map, because the second call joins
    // the load that is already running.
    expect(one).toBe(other)
    expect(one.get('codex')?.map(({ slug }) => slug)).toEqual(['a'])
    // One millisecond before the limit the lists still count as fresh. The next `advance(1)`
    // reaches exactly 15 minutes, which is already enough for a new request.
    await clock.advance(15 * MINUTE - 1)
    await models.loadModels()
    expect(link.requestCount(CATALOG)).toBe(1)
    await clock.advance(1)
    await models.loadModels()
    expect(link.requestCount(CATALOG)).toBe(2)
  })

  test('come from accounts that can be used; each agent uses those of its default account', async () => {
    const accounts = [ready('codex_2', 'codex'), ready('codex'), ready('grok'), ready('pi')]
    link.respond(CATALOG, () =>
      catalogOf(
        [...accounts, { provider: 'omp', instanceId: 'omp', readiness: { state: 'needsLogin' } }],
        listOf('codex_2', ['second']),
        listOf('codex', ['first']),
        listOf('grok', ['off']),
        listOf('pi', ['x'], { source: 'not-installed' }),
        listOf('omp', ['y']),
      ),
    )
    const byProvider = await models.loadModels()
    // 'codex' comes first although the catalog lists 'codex_2' before it, because the merge
    // handles default accounts first. The others drop out: grok has only a disabled model, pi
    // isn't installed, and omp needs a login.
    expect(cachedModels()).toEqual(['codex: first', 'codex_2: second'])
    expect(byProvider.get('codex')?.[0]?.slug).toBe('first')
  })

  test('are never replaced by a guess, and stay while their account is ready', async () => {
    link.respond(CATALOG, () =>
      catalogOf([ready('codex'), ready('pi')], listOf('codex', ['a']), listOf('pi', ['p'])),
    )
    await models.loadModels()
    await clock.advance(15 * MINUTE)
    const guess = listOf('codex', ['guess'], { source: 'static-fallback' })
    link.respond(CATALOG, () => catalogOf([ready('codex'), ready('pi')], guess))
    await models.loadModels()
    // The guess loses to the real list of codex. The second catalog has no list for pi, but pi is
    // still ready, so its earlier list is carried over.
    expect(cachedModels()).toEqual(['codex: a', 'pi: p'])
    await clock.advance(15 * MINUTE)
    // Now pi is missing from the providers too, so it no longer counts as ready and its list goes.
    link.respond(CATALOG, () => catalogOf([ready('codex')], guess))
    await models.loadModels()
    expect(cachedModels()).toEqual(['codex: a'])
  })

  test('are requested again a moment later if they are stale', async () => {
    link.respond(CATALOG, () => catalogOf([ready('codex')], listOf('codex', ['old'], { stale: true })))
    await models.loadModels()
    link.respond(CATALOG, () => catalogOf([ready('codex')], listOf('codex', ['new'], { stale: true })))
    // Ten minutes are less than the normal 15, so the second request can only come from the stale
    // list. Its reply is stale as well, yet no third request follows, and it is sent with
    // `refreshStale: false`.
    await clock.advance(10 * MINUTE)
    expect(link.requests.map(({ payload }) => payload)).toEqual([
      { refreshStale: true },
      { refreshStale: false },
    ])
    expect(cachedModels()).toEqual(['codex: new'])
    expect(onChange).toHaveBeenCalledTimes(1)
  })

  test('are cleared when an agent is no longer available, but not when its name changes', async () => {
    const codex = ready('codex')
    link.respond(CATALOG, () => catalogOf([codex], listOf('codex', ['a'])))
    await models.loadModels()
    // A push replaces the statuses. The changed name leaves the lists alone, while `enabled:
    // false` below drops the whole snapshot, not just the entry of codex.
    link.push(STATUSES, { providers: [{ ...codex, displayName: 'Mine' }] })
    expect(cachedModels()).toHaveLength(1)
    link.push(STATUSES, { providers: [{ ...codex, enabled: false }] })
    expect(models.snapshot()).toBeNull()
    expect(onChange).toHaveBeenCalledTimes(1)
  })
})

test('an agent that is added while the lists are loading stays, and its models are requested a moment later', async () => {
  link.push(STATUSES, { providers: [ready('codex')] })
  let answer = (_: object) => {}
  link.respond(CATALOG, () => new Promise(resolve => (answer = resolve)))
  const loading = models.loadModels()
  // Lets the catalog request go out first, so that `answer` is the real resolver and no longer the
  // empty placeholder. The push below then arrives while the load is still waiting.
  await settle()
  link.push(STATUSES, { providers: [ready('codex'), ready('grok')] })
  answer(catalogOf([ready('codex')], listOf('codex', ['a'])))
  await loading
  // The catalog's reply knows only codex and is older than the push, so it must not overwrite the
  // two statuses.
  expect(live.providerStatuses).toHaveLength(2)
  link.respond(CATALOG, () =>
    catalogOf([ready('codex'), ready('grok')], listOf('codex', ['a']), listOf('grok', ['b'])),
  )
  await clock.advance(2000)
  expect(cachedModels()).toEqual(['codex: a', 'grok: b'])
})

describe('a computer without the catalog request', () => {
  // Each agent shows another outcome. The guess for codex is accepted because there is no better
  // list, grok is skipped because of its error despite having a model, and pi has no models.
  // Agents without an entry, such as omp, reject.
  const replies = new Map<string, object>([
    ['codex', { models: [{ slug: 'a', name: 'A' }], source: 'static-fallback' }],
    ['grok', { models: [{ slug: 'b', name: 'B' }], source: 'static', error: 'no key' }],
    ['pi', { models: [], source: 'cache' }],
  ])

  beforeEach(() => {
    link.respond(LIST, payload => {
      const { provider } = payload as { provider: string }
      return replies.get(provider) ?? Promise.reject(new Error('unknown'))
    })
  })

  test.each<[string, () => unknown]>([
    ['is refused', () => Promise.reject(new Error('Unknown request'))],
    ['returns invalid data', () => ({ modelsByInstance: {} })],
  ])('is asked for the models of each agent if the request %s', async (_, answer) => {
    link.respond(CATALOG, answer)
    link.respond('server.getConfig', () => ({
      providers: [ready('codex'), ready('grok'), ready('pi'), ready('omp')],
    }))
    await models.loadModels()
    expect(cachedModels()).toEqual(['codex: a'])
    // The statuses come from the config reply and stay complete, even though only one of the four
    // agents delivered usable models.
    expect(live.providerStatuses).toHaveLength(4)
  })

  test("is asked for the models of every agent that the phone knows if it can't list its own agents", async () => {
    link.respond(CATALOG, () => Promise.reject(new Error('Unknown request')))
    link.respond('server.getConfig', () => ({}))
    await models.loadModels()
    // One request for each agent that the phone knows, so this number changes when an agent is
    // added or removed.
    expect(link.requestCount(LIST)).toBe(10)
  })

  test('keeps the models of an agent that fails during a later load, unless every agent fails', async () => {
    link.respond(CATALOG, () => Promise.reject(new Error('Unknown request')))
    live.setProviderStatuses([ready('codex'), ready('grok'), ready('pi')])
    const failing = new Set<string>()
    let failure: () => unknown = () => Promise.reject(new Error('timeout'))
    const modelsByAgent = new Map([
      ['codex', ['a']],
      ['grok', ['b']],
      ['pi', ['c']],
    ])
    link.respond(LIST, payload => {
      const { provider } = payload as { provider: string }
      // `failure` is looked up at the time of the request, so the loop at the end can swap the
      // reply without registering a new responder.
      if (failing.has(provider)) return failure()
      return { models: modelsByAgent.get(provider)?.map(slug => ({ slug, name: slug })) }
    })
    await models.loadModels()
    expect(cachedModels()).toEqual(['codex: a', 'grok: b', 'pi: c'])
    failing.add('codex')
    // An empty list without an error is a valid answer, so pi loses its models below, while the
    // failing codex keeps its own.
    modelsByAgent.set('grok', ['new']).set('pi', [])
    await models.reloadModels()
    expect(cachedModels()).toEqual(['codex: a', 'grok: new'])
    failing.add('grok').add('pi')
    await expect(models.reloadModels()).rejects.toThrow('timeout')
    expect(cachedModels()).toEqual(['codex: a', 'grok: new'])
    // With pi answering again, not every agent fails, so the reloads below resolve instead of
    // rejecting.
    failing.delete('pi')
    const guess = { models: [{ slug: 'guess', name: 'Guess' }], source: 'static-fallback' }
    // An empty list with an error, a guess with an error and a plain guess must each leave the
    // real lists of codex and grok untouched.
    for (const response of [{ models: [], error: 'timeout' }, { ...guess, error: 'timeout' }, guess]) {
      failure = () => response
      await models.reloadModels()
      expect(cachedModels()).toEqual(['codex: a', 'grok: new'])
    }
  })

  test("gets no further requests while it can't be reached", async () => {
    link.respond(CATALOG, () => Promise.reject(unreachableError()))
    await expect(models.loadModels()).rejects.toThrow("Can't reach")
    // An unreachable computer is no sign that the catalog request is unsupported, so the fallback
    // that asks each agent must not start.
    expect(link.requestCount(LIST)).toBe(0)
  })
})

describe('the models of one account', () => {
  beforeEach(() => {
    live.setProviderStatuses([ready('codex'), ready('codex_2', 'codex')])
  })

  test('are requested once, or again if forced', async () => {
    link.respond(LIST, () => ({ models: [{ slug: 'a', name: 'A' }], defaultModel: 'a' }))
    await Promise.all([
      models.discoverProviderModels('codex', 'codex_2'),
      models.discoverProviderModels('codex', 'codex_2'),
    ])
    await models.discoverProviderModels('codex', 'codex_2')
    // The reply names no source, so 'cache' is filled in.
    expect(models.snapshot()?.byInstance.get('codex_2')).toMatchObject({ defaultModel: 'a', source: 'cache' })
    await models.discoverProviderModels('codex', 'codex_2', { force: true })
    expect(link.requests.map(({ payload }) => payload)).toEqual([
      { provider: 'codex', instanceId: 'codex_2' },
      { provider: 'codex', instanceId: 'codex_2', refresh: 'force' },
    ])
    // One call for each stored reply, so the callers that shared or reused the first one add none.
    expect(onChange).toHaveBeenCalledTimes(2)
  })

  test.each<[string, () => unknown]>([
    ['an empty list', () => ({ models: [] })],
    ['a guess', () => ({ models: [{ slug: 'a', name: 'A' }], source: 'static-fallback' })],
    ['a failure', () => Promise.reject(new Error('dropped'))],
  ])('can be requested again at once after %s', async (_, answer) => {
    link.respond(LIST, answer)
    // The call doesn't reject even when the request fails. Nothing is stored in these three cases,
    // so the second call has to ask again.
    await models.discoverProviderModels('codex')
    await models.discoverProviderModels('codex')
    expect(link.requestCount(LIST)).toBe(2)
    expect(models.snapshot()).toBeNull()
  })

  test("don't stand for those of all accounts, which are still loaded", async () => {
    link.respond(LIST, () => ({ models: [{ slug: 'b', name: 'B' }] }))
    link.respond(CATALOG, () => Promise.reject(unreachableError()))
    await expect(models.loadModels()).rejects.toThrow()
    await models.discoverProviderModels('codex')
    const all = () =>
      catalogOf([ready('codex'), ready('grok')], listOf('codex', ['a']), listOf('grok', ['g']))
    link.respond(CATALOG, all)
    expect([...(await models.loadModels()).keys()]).toEqual(['codex', 'grok'])

    // The lists are cleared because an agent has changed. The models of one account arrive before all others.
    live.setProviderStatuses([ready('codex')])
    await models.discoverProviderModels('codex')
    expect([...(await models.loadModels()).keys()]).toEqual(['codex', 'grok'])
  })

  test("are not requested if the account can't be used", async () => {
    await models.discoverProviderModels('grok')
    expect(link.requestCount(LIST)).toBe(0)
  })
})

test('prewarms only OpenCode, until another agent is chosen', async () => {
  link.respond('provider.prewarmRuntime', () => ({}))
  for (const provider of ['codex', 'opencode', 'opencode', 'codex', 'codex', 'opencode']) {
    models.prewarmProviderRuntime(provider)
  }
  await clock.advance(20_000)
  models.prewarmProviderRuntime('opencode')
  // Of the six calls in the loop, the first 'codex' and the two immediate repeats send nothing.
  // The last entry is the call after 20 seconds, when the same agent may be prewarmed again.
  expect(link.requests.map(({ payload }) => payload)).toEqual(
    ['opencode', 'codex', 'opencode', 'opencode'].map(provider => ({ provider })),
  )
})

test('runs a limited number of calls at a time, in order', async () => {
  const startedItems: number[] = []
  const ends: (() => void)[] = []
  const all = mapLimited([1, 2, 3], 2, item => {
    startedItems.push(item)
    return new Promise(resolve => ends.push(resolve))
  })
  expect(startedItems).toEqual([1, 2])
  // The second item ends before the first. That alone frees a place, so the third starts while the
  // first is still running.
  ends[1]?.()
  await settle()
  expect(startedItems).toEqual([1, 2, 3])
  // This also calls the resolver of the second item again, which has no effect on a promise that
  // is already resolved.
  for (const end of ends) end()
  await all
})
