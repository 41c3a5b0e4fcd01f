// Every word of the vocabulary, asked of a computer whose answers are odd: spoiled copies of the demo desktop's own.
import { type DemoDesktop, randomFrom, startDemoDesktop } from '@tarn/demo-desktop'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { catalogShape } from '../adapter/catalogShape'
import { TarnAdapter } from '../adapter/tarnAdapter'
import { type Clock, systemClock } from '../clock'
import type { DesktopLink } from '../link/desktopLink'
import { TarnRpcError } from '../link/failures'
import { READINGS } from '../link/requestKinds'
import { TarnLink } from '../link/TarnLink'
import { keptCatalog } from '../models/keptCatalog'
import { parsePairingLink } from '../pairing/pairingLink'
import { redeemPairingLink } from '../pairing/redeem'
import { read, type Shape } from '../shapes/shapes'
import { everyWord, STOPS } from '../testing/everyWord'
import { settle } from '../testing/manualClock'
import { nodeNetwork } from '../testing/nodeNetwork'
import { Recording } from '../testing/recordedLink'
import { spoiled } from '../testing/spoiled'
import { turnsShape } from '../turns/turnShape'
import { isUnread } from '../unread'
import { deviceRows } from '../usage/devices'
import { usageCards } from '../usage/usageRows'
import { FEATURE_MODULES } from './featureModules'
import type { CommandName, ParamsOf, ReplyOf } from './vocabulary'

/**
 * SEED unset, unreadable or 0 falls through to a random number. The titles of the two random tests
 * show the seed, so passing it as SEED starts the same sequence of choices again.
 */
const seed = Number(process.env.SEED) || Math.floor(Math.random() * 1e9)
const ROUNDS = 40
const reads: ReadonlySet<string> = new Set(READINGS)

const recording = new Recording()
let desktop: DemoDesktop
let chats: string[] = []
/**
 * Filled in beforeAll, which runs after the tests are declared. That is why the tests loop over
 * the words in their bodies instead of using them as a table for test.each.
 */
let words: [CommandName, object][] = []

beforeAll(async () => {
  desktop = await startDemoDesktop({ speed: 50 })
  const network = nodeNetwork(systemClock)
  const credentials = await redeemPairingLink(
    network,
    parsePairingLink(await desktop.newPairingLink()),
    'Test',
  )
  const link = new TarnLink(network, credentials)
  // The live answers are heard here once; the tests below replay them and need no connection of
  // their own.
  const adapter = adapterOver(recording.hear(link), systemClock)
  const { projects, sessions } = await said(adapter, 'workspace.list', {})
  // The vocabulary is asked about one chat and its project, so the chat must belong to a listed
  // project that is not a container.
  const session = sessions.find(({ projectId }) =>
    projects.some(({ id, container }) => id === projectId && !container),
  )
  if (!session) throw new Error('The demo desktop has no chat in a project')
  chats = sessions.map(({ id }) => id)
  words = everyWord(session.projectId, session.id, chats)
  // One word at a time. A TarnRpcError is accepted as an answer, while any other failure is thrown
  // again and ends the setup.
  for (const [name, params] of words) await adapter.request(name, params).catch(expectPlainFailure)
  adapter.dispose()
}, 60_000)

afterAll(() => desktop.close())

/** Waits end at once: an answer that is lost must not hold the test. */
const hasty: Clock = {
  // Only the waits are shortened, not the time of day: a wait of 30,000 ms ends after 15 ms.
  // Repeating timers never run, and cancelling one does nothing.
  now: () => systemClock.now(),
  after: (ms, run) => systemClock.after(ms / 2000, run),
  every: () => () => {},
}

/**
 * Builds a phone around the given link. An upload does not pass through that link, so the change
 * is applied to its reply here as well. Needs the desktop from beforeAll for its origin.
 */
function adapterOver(link: DesktopLink, clock: Clock, change = (value: unknown) => value): TarnAdapter {
  const phone = {
    clock,
    newId: () => crypto.randomUUID(),
    openLink: () => link,
    // Nothing is remembered, so what one adapter has learned can't cover for an odd answer given
    // to the next.
    memoryOf: () => ({ read: () => null, keep: () => {} }),
    fetch: async () => new Response('odd'),
    upload: async () => ({ status: 200, text: JSON.stringify(change({ id: 'file', name: 'a.txt' })) }),
  }
  return new TarnAdapter({ origin: desktop.origin, bearer: 'secret' }, phone, () => FEATURE_MODULES)
}

async function said<Name extends CommandName>(
  adapter: TarnAdapter,
  name: Name,
  params: ParamsOf<Name>,
): Promise<ReplyOf<Name>> {
  return (await adapter.request(name, params as object)) as ReplyOf<Name>
}

/** What the user is told. Anything else is a fault of the phone's own. */
function expectPlainFailure(failure: unknown): void {
  // Thrown inside a catch handler, this rejects the request and fails the test. An accepted
  // failure resolves to undefined, which callers take as no reply.
  if (!(failure instanceof TarnRpcError)) throw failure
}

test(`an odd answer to any question is a plain failure at worst (seed ${seed})`, async () => {
  // Made once, outside the loop, so that each round goes on with the sequence instead of repeating
  // the first round.
  const random = randomFrom(seed)
  for (let round = 0; round < ROUNDS; round++) {
    const change = (value: unknown) => spoiled(value, random)
    const adapter = adapterOver(recording.replay(change), hasty, change)
    for (const [name, params] of words) {
      const asked = adapter.request(name, params).catch(expectPlainFailure)
      // A word in STOPS may not answer by itself, so it is waited for only until settle() is done.
      // The race then gives no reply and the loop goes on.
      const reply = await (STOPS.has(name) ? Promise.race([asked, settle()]) : asked)
      if (!reply) continue
      // These two replies are also turned into what a page shows. That happens outside the catch
      // above, so any error thrown here fails the test, even a TarnRpcError.
      if (name === 'account.devices') deviceRows((reply as ReplyOf<'account.devices'>).devices)
      if (name === 'account.usage') usageCards((reply as ReplyOf<'account.usage'>).snapshots, Date.now())
    }
    adapter.dispose()
  }
}, 60_000)

interface Snapshot {
  [list: string]: unknown
  thread?: Record<string, unknown>
}

test(`an odd record costs itself and nothing beside it (seed ${seed})`, async () => {
  const random = randomFrom(seed)
  /** With one odd item in one of these lists. */
  const oneOdd = (value: unknown, lists: readonly string[]) => {
    // Spoiling happens in a copy, so the value handed in stays as it was for later rounds and for
    // the sound adapter.
    const copy = structuredClone(value) as { snapshot?: Snapshot }
    // An answer about one chat has its lists under thread, the one about the workspace directly in
    // the snapshot.
    const holder = copy.snapshot?.thread ?? copy.snapshot
    const items = holder?.[lists[Math.floor(random() * lists.length)] ?? '']
    // If the chosen list is missing or empty, the answer stays sound, and the round passes without
    // an odd record in it.
    if (!Array.isArray(items) || items.length === 0) return copy
    const place = Math.floor(random() * items.length)
    items[place] = spoiled(items[place], random)
    return copy
  }
  // The measure for the comparison: the same recording without any change.
  const sound = adapterOver(
    recording.replay(value => value),
    hasty,
  )
  const { sessions, projects } = await said(sound, 'workspace.list', {})
  for (let round = 0; round < ROUNDS; round++) {
    // Takes the chats in turn: with 3 chats, round 4 reads the one at index 1.
    const conversationId = chats[round % chats.length] ?? ''
    const adapter = adapterOver(
      recording.replay((value, tag) => {
        if (tag === 'orchestration.subscribeShell') return oneOdd(value, ['projects', 'threads'])
        return tag === 'orchestration.subscribeThread' ? oneOdd(value, ['messages', 'activities']) : value
      }),
      hasty,
    )
    const lists = await said(adapter, 'workspace.list', {})
    // A chat goes with its project.
    const left = sessions.filter(({ projectId }) => lists.projects.some(({ id }) => id === projectId))
    // One less is allowed for a spoiled chat. If 10 chats are known and a lost project held 3 of
    // them, 7 are left and at least 6 must be listed.
    expect(lists.sessions.length).toBeGreaterThanOrEqual(left.length - 1)
    expect(lists.projects.length).toBeGreaterThanOrEqual(projects.length - 1)
    const whole = await said(sound, 'conversation.read', { conversationId })
    const read = await said(adapter, 'conversation.read', { conversationId })
    expect(read.messages.length).toBeGreaterThanOrEqual(whole.messages.length - 1)
    adapter.dispose()
  }
}, 60_000)

const SAYS_SO = 'the answer says elsewhere that it is missing'
/** By what is refused: why its answer may have less in it. */
const WITHOUT: Readonly<Record<string, string>> = {
  'workspace.list projectAgent.listSummaries': SAYS_SO,
  'apps.list server.listTarnServicePlugins': SAYS_SO,
  'apps.list provider.getComposerCapabilities': SAYS_SO,
  'apps.list provider.listPlugins': SAYS_SO,
  'apps.list server.getSettings': SAYS_SO,
  'projectHubs.overview projectAgent.getOverview': SAYS_SO,
  'projectHubs.overview projectAgent.library.list': SAYS_SO,
  'project.git projects.readFile': 'a push is held to what the status tells',
  'account.overview server.getEnvironment': 'the page calls it unknown',
  'apps.detail server.getMcpConnectorSetup': 'the sign-in itself shows whether it ends on the phone',
  'tarnbot.archived orchestration.getThreadDetailSnapshot': 'a row without its last line says nothing of it',
}

test('what could not be read is never told as nothing', async () => {
  // Collected rather than expected one by one, so that a failed run names all the gaps at once.
  const hidden: string[] = []
  for (const [name, params] of words) {
    const asked = new Set<string>()
    // Asks the word of a fresh adapter, with one tag refused or, without an argument, with none.
    // The tag is noted before it is refused, so the set also holds questions that failed.
    const told = async (refused?: string) => {
      const link = recording.replay(value => structuredClone(value))
      const request: DesktopLink['request'] = async (tag, ...question) => {
        asked.add(tag)
        if (tag === refused) throw new TarnRpcError('Not now.')
        return link.request(tag, ...question)
      }
      const adapter = adapterOver({ ...link, request }, hasty)
      try {
        const answer = adapter.request(name, params).catch(expectPlainFailure)
        // The await matters: without it, finally would dispose of the adapter before the answer
        // has come.
        return await (STOPS.has(name) ? undefined : answer)
      } finally {
        adapter.dispose()
      }
    }
    const whole = await told()
    // Left out are words without a reply and words that ask for more than readings, since a
    // refused change is not something that couldn't be read.
    if (!whole || [...asked].some(tag => !reads.has(tag))) continue
    // A Set also visits what is added during the loop. If a refusal makes the phone ask a tag it
    // hadn't asked before, that tag gets its turn as well.
    for (const tag of asked) {
      const part = await told(tag)
      // No part means that the whole request failed plainly. That hides nothing, so it counts as
      // no loss.
      const lost = part ? lostFrom(whole, part) : []
      // An excuse holds for one pair of word and refused tag. The text of its reason is for the
      // reader; the test only checks that there is one.
      if (lost.length > 0 && !WITHOUT[`${name} ${tag}`])
        hidden.push(`${name} without ${tag}: ${lost.slice(0, 3)}`)
    }
  }
  expect(hidden).toEqual([])
}, 60_000)

/** Where the second answer has nothing in place of something, and doesn't say that it couldn't be read. */
function lostFrom(whole: unknown, part: unknown, place = ''): string[] {
  if (isUnread(part)) return []
  // For plain values, only a change from something to nothing counts: a 3 that becomes 0 is lost,
  // a 3 that becomes 4 is not.
  if (typeof whole !== 'object' || whole === null) return whole && !part ? [place] : []
  if (typeof part !== 'object' || part === null) return [place]
  if (Array.isArray(whole) && Array.isArray(part) && part.length < whole.length) return [place]
  // Goes down by key and notes the path, such as /items/0/title. Items of a list are compared by
  // position, and keys found only in the second answer are ignored.
  return Object.entries(whole).flatMap(([key, value]) =>
    lostFrom(value, Reflect.get(part, key), `${place}/${key}`),
  )
}

test('what the phone keeps of a computer is found again whole', async () => {
  const adapter = adapterOver(
    recording.replay(value => value),
    hasty,
  )
  const isFoundWhole = (shape: Shape<unknown>, kept: unknown) => {
    // Stands for storing and loading: JSON drops undefined fields, and the shape has to accept
    // what remains.
    const stored: unknown = JSON.parse(JSON.stringify(kept))
    // toBe asks for the very same object, so a reader that returned a repaired copy would fail
    // even if nothing seemed to be missing.
    expect(read(shape, stored, 'test')).toBe(stored)
  }
  isFoundWhole(catalogShape, await said(adapter, 'workspace.list', {}))
  isFoundWhole(keptCatalog, await said(adapter, 'models.list', {}))
  for (const conversationId of chats) {
    const { turns } = await said(adapter, 'conversation.read', { conversationId })
    isFoundWhole(turnsShape, turns)
  }
})
