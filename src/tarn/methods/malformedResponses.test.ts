// Calls every method while the computer returns malformed responses, which are corrupted copies of the demo desktop's
// responses, and while it can't be reached.
import { type DemoDesktop, seededRandom, startDemoDesktop } from '@tarn/demo-desktop'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createCommandOutcomeCheck } from '../adapter/commandOutcomes'
import type { DesktopCommand } from '../adapter/desktopCommands'
import { TarnAdapter } from '../adapter/tarnAdapter'
import { workspaceCatalogShape } from '../adapter/workspaceCatalogShape'
import { type Clock, systemClock } from '../clock'
import type { DesktopRpcLink } from '../link/desktopRpcLink'
import { TarnRpcError, unreachableError } from '../link/requestErrors'
import { MAX_SEND_DELAY_MS, READ_ONLY_REQUEST_TAGS, REQUEST_KIND_BY_TAG } from '../link/requestTagKinds'
import { TarnLink } from '../link/TarnLink'
import { modelCatalogShape } from '../models/modelCatalogShape'
import { parsePairingLink } from '../pairing/pairingLink'
import { redeemPairingLink } from '../pairing/redeemPairingLink'
import { readValue, type ShapeValidator } from '../shapes/shapes'
import { corruptedCopy } from '../testing/corruptedCopy'
import { LinkRecording } from '../testing/linkRecording'
import { ManualClock, settle } from '../testing/manualClock'
import { nodeNetwork } from '../testing/nodeNetwork'
import { STOP_METHODS, sampleMethodCalls } from '../testing/sampleMethodCalls'
import { turnsShape } from '../turns/turnShape'
import { isUnavailable } from '../unavailableResponseParts'
import { usageCards } from '../usage/accountUsageRows'
import { deviceRows } from '../usage/authorizedDevices'
import type { CommandParams, CommandResult, ComputerCommandName } from './command'
import { FEATURE_MODULES } from './featureModules'

/**
 * The seed appears in the test names, so a failing run can be repeated by setting SEED to it. A
 * SEED of 0 or one that isn't a number counts as unset, and a random seed is used.
 */
const seed = Number(process.env.SEED) || Math.floor(Math.random() * 1e9)
const ROUNDS = 40
const readTags: ReadonlySet<string> = new Set(READ_ONLY_REQUEST_TAGS)

/**
 * Filled once from a real link in beforeAll. The tests then replay it, so they can alter responses
 * without disturbing the demo desktop.
 */
const recording = new LinkRecording()
let desktop: DemoDesktop
let chatIds: string[] = []
/**
 * Still empty while tests are being collected, which is why the tests loop over the calls
 * themselves instead of using test.each.
 */
let calls: [ComputerCommandName, object][] = []

beforeAll(async () => {
  desktop = await startDemoDesktop({ speed: 50 })
  const network = nodeNetwork(systemClock)
  const credentials = await redeemPairingLink(
    network,
    parsePairingLink(await desktop.newPairingLink()),
    'Test',
  )
  const link = new TarnLink(network, credentials)
  const adapter = createAdapter(recording.record(link), systemClock)
  const { projects, sessions } = await callMethod(adapter, 'workspace.list', {})
  // The sample calls need a chat that belongs to a listed project which isn't a container.
  const session = sessions.find(({ projectId }) =>
    projects.some(({ id, container }) => id === projectId && !container),
  )
  if (!session) throw new Error('The demo desktop has no chat in a project')
  chatIds = sessions.map(({ id }) => id)
  calls = sampleMethodCalls(session.projectId, session.id, chatIds)
  // Running every call once records the responses that the tests need later. The calls run one
  // after another, and some may fail, but only with an error meant for users.
  for (const [name, params] of calls) await adapter.request(name, params).catch(expectTarnRpcError)
  adapter.dispose()
}, 60_000)

afterAll(() => desktop.close())

/** Shortens all waits to almost nothing, so that a lost response doesn't hold up the test. */
const fastClock: Clock = {
  // The time of day stays real, while a wait of 30,000 ms takes 15. Repeating timers never fire,
  // so no periodic work runs during a test.
  now: () => systemClock.now(),
  after: (ms, run) => systemClock.after(ms / 2000, run),
  every: () => () => {},
}

/**
 * Builds an adapter on any given link. Its store is always empty, so nothing is remembered from
 * one adapter to the next. Uploads bypass the link, so their response has to be passed through the
 * change separately.
 */
function createAdapter(link: DesktopRpcLink, clock: Clock, change = (value: unknown) => value): TarnAdapter {
  const phone = {
    clock,
    newId: () => crypto.randomUUID(),
    openLink: () => link,
    computerStoreOf: () => ({ read: () => null, write: () => {} }),
    fetch: async () => new Response('odd'),
    upload: async () => ({ status: 200, text: JSON.stringify(change({ id: 'file', name: 'a.txt' })) }),
  }
  return new TarnAdapter({ origin: desktop.origin, bearer: 'secret' }, phone, () => FEATURE_MODULES)
}

async function callMethod<Name extends ComputerCommandName>(
  adapter: TarnAdapter,
  name: Name,
  params: CommandParams<Name>,
): Promise<CommandResult<Name>> {
  return (await adapter.request(name, params as object)) as CommandResult<Name>
}

/**
 * Methods may fail only with this kind of error, which can be shown to the user. Any other error is a bug in the app.
 */
function expectTarnRpcError(failure: unknown): void {
  // Used as a catch handler, it returns undefined for an accepted error. Callers therefore
  // recognise a failed call by its missing result.
  if (!(failure instanceof TarnRpcError)) throw failure
}

test(`a malformed response to any request causes a user-facing error at worst (seed ${seed})`, async () => {
  // One generator serves all rounds, so each round gets different corruptions, and the same seed
  // repeats the whole sequence.
  const random = seededRandom(seed)
  for (let round = 0; round < ROUNDS; round++) {
    const change = (value: unknown) => corruptedCopy(value, random)
    const adapter = createAdapter(recording.replay(change), fastClock, change)
    for (const [name, params] of calls) {
      const pendingResponse = adapter.request(name, params).catch(expectTarnRpcError)
      // A method that stops something may go on waiting for a confirmation, so it gets only until
      // things have settled.
      const reply = await (STOP_METHODS.has(name)
        ? Promise.race([pendingResponse, settle()])
        : pendingResponse)
      if (!reply) continue
      // The app turns these two results into rows for display outside the adapter. An exception
      // there isn't caught, so it fails the test.
      if (name === 'account.devices') deviceRows((reply as CommandResult<'account.devices'>).devices)
      if (name === 'account.usage')
        usageCards((reply as CommandResult<'account.usage'>).snapshots, Date.now())
    }
    adapter.dispose()
  }
}, 60_000)

/**
 * Lists lie directly in the snapshot of the workspace, but one level deeper, under the thread, in
 * the snapshot of a chat.
 */
interface Snapshot {
  [list: string]: unknown
  thread?: Record<string, unknown>
}

test(`a malformed record is left out, and all other records are kept (seed ${seed})`, async () => {
  const random = seededRandom(seed)
  /** Returns a copy in which one item of one of these lists is malformed. */
  const withMalformedItem = (value: unknown, lists: readonly string[]) => {
    // The recorded value is shared by all replays, so the damage is done to a copy.
    const copy = structuredClone(value) as { snapshot?: Snapshot }
    const holder = copy.snapshot?.thread ?? copy.snapshot
    const items = holder?.[lists[Math.floor(random() * lists.length)] ?? '']
    // Responses without a snapshot, or with an empty list, pass through unchanged.
    if (!Array.isArray(items) || items.length === 0) return copy
    const index = Math.floor(random() * items.length)
    // Exactly one item is replaced, so the checks below can allow for one missing entry and no
    // more.
    items[index] = corruptedCopy(items[index], random)
    return copy
  }
  const referenceAdapter = createAdapter(
    recording.replay(value => value),
    fastClock,
  )
  const { sessions, projects } = await callMethod(referenceAdapter, 'workspace.list', {})
  for (let round = 0; round < ROUNDS; round++) {
    // The rounds take the chats in turn. With 3 chats, round 4 reads the second one again.
    const conversationId = chatIds[round % chatIds.length] ?? ''
    const adapter = createAdapter(
      recording.replay((value, tag) => {
        if (tag === 'orchestration.subscribeShell') return withMalformedItem(value, ['projects', 'threads'])
        return tag === 'orchestration.subscribeThread'
          ? withMalformedItem(value, ['messages', 'activities'])
          : value
      }),
      fastClock,
    )
    const lists = await callMethod(adapter, 'workspace.list', {})
    // Chats of a missing project aren't listed either.
    const remainingSessions = sessions.filter(({ projectId }) =>
      lists.projects.some(({ id }) => id === projectId),
    )
    // If a project with 3 of 10 chats is left out, 7 chats remain and at least 6 must be listed.
    // The tolerance of one covers a malformed chat.
    expect(lists.sessions.length).toBeGreaterThanOrEqual(remainingSessions.length - 1)
    expect(lists.projects.length).toBeGreaterThanOrEqual(projects.length - 1)
    const referenceConversation = await callMethod(referenceAdapter, 'conversation.read', { conversationId })
    const conversation = await callMethod(adapter, 'conversation.read', { conversationId })
    expect(conversation.messages.length).toBeGreaterThanOrEqual(referenceConversation.messages.length - 1)
    adapter.dispose()
  }
}, 60_000)

/**
 * Needed where the mark isn't at the path of the loss itself, since findSilentLosses already skips
 * parts that are marked in place.
 */
const MARKED_UNAVAILABLE = 'the answer says elsewhere that it is missing'
/**
 * Keys name a method and a request. If that request is refused, the method's result may lack something, for the given
 * reason.
 */
const ACCEPTED_LOSSES: Readonly<Record<string, string>> = {
  'workspace.list projectAgent.listSummaries': MARKED_UNAVAILABLE,
  'apps.list server.listTarnServicePlugins': MARKED_UNAVAILABLE,
  'apps.list provider.getComposerCapabilities': MARKED_UNAVAILABLE,
  'apps.list provider.listPlugins': MARKED_UNAVAILABLE,
  'apps.list server.getSettings': MARKED_UNAVAILABLE,
  'projectHubs.overview projectAgent.getOverview': MARKED_UNAVAILABLE,
  'projectHubs.overview projectAgent.library.list': MARKED_UNAVAILABLE,
  'project.git projects.readFile': 'a push is held to what the status tells',
  'account.overview server.getEnvironment': 'the page calls it unknown',
  'apps.detail server.getMcpConnectorSetup': 'the sign-in itself shows whether it ends on the phone',
  'tarnbot.archived orchestration.getThreadDetailSnapshot': 'a row without its last line says nothing of it',
}

test('data that could not be read is never returned as empty', async () => {
  const hidden: string[] = []
  for (const [name, params] of calls) {
    const requestedTags = new Set<string>()
    const callRefusing = async (refused?: string) => {
      const link = recording.replay(value => structuredClone(value))
      // Notes every tag that is asked for and refuses the chosen one, while all other requests get
      // their recorded response.
      const request: DesktopRpcLink['request'] = async (tag, ...args) => {
        requestedTags.add(tag)
        if (tag === refused) throw new TarnRpcError('Not now.')
        return link.request(tag, ...args)
      }
      const adapter = createAdapter({ ...link, request }, fastClock)
      try {
        const answer = adapter.request(name, params).catch(expectTarnRpcError)
        // Awaited inside the try block, so that the adapter isn't disposed of before the method
        // has finished. Stop methods aren't waited for and give no result.
        return await (STOP_METHODS.has(name) ? undefined : answer)
      } finally {
        adapter.dispose()
      }
    }
    const fullResult = await callRefusing()
    // Calls that fail anyway are skipped, as are those that send anything besides read-only
    // requests.
    if (!fullResult || [...requestedTags].some(tag => !readTags.has(tag))) continue
    // A set also visits entries that are added during the loop. If a refusal makes a method ask
    // for something else instead, that request gets its turn too.
    for (const tag of requestedTags) {
      const partialResult = await callRefusing(tag)
      // A method that fails as a whole has hidden nothing, because the user sees the error.
      const lostPaths = partialResult ? findSilentLosses(fullResult, partialResult) : []
      if (lostPaths.length > 0 && !ACCEPTED_LOSSES[`${name} ${tag}`])
        hidden.push(`${name} without ${tag}: ${lostPaths.slice(0, 3)}`)
    }
  }
  expect(hidden).toEqual([])
}, 60_000)

/**
 * Returns the paths at which the second result is empty although the first one isn't, and isn't marked as unavailable.
 */
function findSilentLosses(fullResult: unknown, partialResult: unknown, path = ''): string[] {
  if (isUnavailable(partialResult)) return []
  // For simple values, a loss means that something became empty: 5 turning into 0 or undefined is
  // reported, while 5 turning into 3 isn't.
  if (typeof fullResult !== 'object' || fullResult === null) return fullResult && !partialResult ? [path] : []
  if (typeof partialResult !== 'object' || partialResult === null) return [path]
  // A shorter list is reported as a whole, because its entries may have moved and comparing them
  // by index would mislead.
  if (Array.isArray(fullResult) && Array.isArray(partialResult) && partialResult.length < fullResult.length)
    return [path]
  return Object.entries(fullResult).flatMap(([key, value]) =>
    findSilentLosses(value, Reflect.get(partialResult, key), `${path}/${key}`),
  )
}

test('everything that the phone stores about a computer is read back unchanged', async () => {
  const adapter = createAdapter(
    recording.replay(value => value),
    fastClock,
  )
  const expectStorable = (shape: ShapeValidator<unknown>, value: unknown) => {
    const stored: unknown = JSON.parse(JSON.stringify(value))
    // The check is for the same object, not an equal one, so the shape must accept the stored
    // value without dropping or replacing anything.
    expect(readValue(shape, stored, 'test')).toBe(stored)
  }
  expectStorable(workspaceCatalogShape, await callMethod(adapter, 'workspace.list', {}))
  expectStorable(modelCatalogShape, await callMethod(adapter, 'models.list', {}))
  for (const conversationId of chatIds) {
    const { turns } = await callMethod(adapter, 'conversation.read', { conversationId })
    expectStorable(turnsShape, turns)
  }
})

/** These methods create or stop something, so they also take effect after a longer wait for the connection. */
const METHODS_THAT_WAIT: ReadonlySet<string> = new Set([
  ...STOP_METHODS,
  ...(['session.start', 'tarnbot.create', 'projectHubs.create'] satisfies ComputerCommandName[]),
])

const HARMLESS_REQUESTS: ReadonlySet<string> = new Set(['git.stageFiles', 'git.unstageFiles'])

test('changes nothing if the connection returns after the user has stopped waiting', async () => {
  const lateChanges: string[] = []
  for (const [name, params] of calls.filter(([name]) => !METHODS_THAT_WAIT.has(name))) {
    // Time moves only when the test advances it, so long outages take no real time.
    const clock = new ManualClock()
    const link = recording.replay(value => value)
    // At 0 the link counts as connected. The outage starts when this is set, after the workspace
    // has been loaded.
    let reconnectsAt = 0
    const request: DesktopRpcLink['request'] = async (tag, payload, timeoutMs = 30_000, options = {}) => {
      const offlineMs = reconnectsAt - clock.now()
      if (offlineMs > 0) {
        // With 7,000 ms left offline, a request that may wait 5,000 fails after 5,000, and one
        // that may wait 30,000 is sent after 7,000.
        const waitMs = options.sendNowOrFail ? 0 : (options.sendWithinMs ?? timeoutMs)
        await new Promise<void>(resolve => clock.after(Math.min(offlineMs, waitMs), resolve))
        if (waitMs < offlineMs) throw unreachableError()
      }
      // Asked after the wait, because the caller may have given up in the meantime. A request
      // without this option counts as wanted.
      if (options.isWanted?.() === false) throw unreachableError()
      // All commands share one tag, so the tag can't tell whether something changes. For commands
      // the outcome check decides, and for other requests the kind listed for their tag.
      const isChange =
        tag === 'orchestration.dispatchCommand'
          ? createCommandOutcomeCheck(adapter, payload as DesktopCommand) !== null
          : /sets|replaces/.test(REQUEST_KIND_BY_TAG[tag as keyof typeof REQUEST_KIND_BY_TAG])
      if (reconnectsAt > 0 && isChange && !HARMLESS_REQUESTS.has(tag))
        lateChanges.push(`${name} ${JSON.stringify(params)}: ${tag}`)
      return link.request(tag, payload, timeoutMs, options)
    }
    const adapter = createAdapter({ ...link, request }, clock)
    await callMethod(adapter, 'workspace.list', {})
    // The outage lasts 2,000 ms longer than a request may be delayed. The second tap comes 1,000
    // ms later, so its time also runs out 1,000 ms before the link returns.
    reconnectsAt = clock.now() + MAX_SEND_DELAY_MS + 2000
    // A second tap may have to wait for the result of the first.
    adapter.request(name, params).catch(() => {})
    await clock.advance(1000)
    // Errors are ignored for both taps, because what matters here is which requests get through
    // after the outage.
    adapter.request(name, params).catch(() => {})
    // Moves time past the moment of reconnection, so that anything still waiting would be sent and
    // noticed.
    await clock.advance(2 * MAX_SEND_DELAY_MS)
    adapter.dispose()
  }
  expect(lateChanges).toEqual([])
}, 60_000)
