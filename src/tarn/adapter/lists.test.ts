/*
 * Runs the readers of the phone's lists, which are the catalog, the chat pages and the search,
 * against a scripted computer. A test first puts projects and threads into that computer, through
 * setLists or a snapshot pushed over its link, then reads rows through the adapter and compares
 * them. The tests share one variable, which is filled anew before each of them. Several tests
 * depend on time, and they move the computer's clock themselves between two reads, so the order of
 * pushing, advancing and reading matters.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Thread } from '../live/projectAndThreadRecords'
import { createModelLists } from '../models/modelLists'
import type { InstanceModels } from '../models/providerInstanceModels'
import { settle } from '../testing/manualClock'
import { sampleProject, sampleThread } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { readWorkspaceCatalog } from './readWorkspaceCatalog'
import { searchSessions, sessionPage } from './sessionLists'

let computer: ScriptedComputer
const shop = sampleProject({ id: 'shop' })
const HOUR = 3_600_000

/** Chats of which each is an hour older than the one before. */
function chats(count: number, fields: (index: number) => Partial<Thread> = () => ({})): Thread[] {
  // The newest chat has midnight UTC on 9 January, and index 2 has 22:00 on 8 January. The given
  // fields are spread last, so they can replace any of these defaults.
  return Array.from({ length: count }, (_, index) =>
    sampleThread({
      id: `chat-${index}`,
      projectId: 'shop',
      updatedAt: new Date(Date.UTC(2026, 0, 9) - index * HOUR).toISOString(),
      ...fields(index),
    }),
  )
}

const catalog = () => readWorkspaceCatalog(computer.adapter)
const idsOf = (rows: { id: string }[]) => rows.map(({ id }) => id)

beforeEach(() => {
  // Tests replace responders, methods and the model snapshot on this object, so a shared one would
  // carry those changes into the next test.
  computer = new ScriptedComputer()
})

test('lists the newest sixty chats, and older ones that are pinned or wait for the user', async () => {
  // The threads arrive oldest first, so the expected order can only come from sorting. Chat 2 is
  // pinned but already among the newest sixty, so it must not appear twice. Chats 64 and 66 lie
  // beyond the sixty and get in only by being pinned or waiting.
  const snapshot = {
    projects: [shop],
    threads: chats(70, index => ({
      isPinned: index === 64 || index === 2,
      hasPendingUserInput: index === 66,
    })).toReversed(),
  }
  computer.link.push('orchestration.subscribeShell', { kind: 'snapshot', snapshot })
  const { sessions } = await catalog()
  expect(idsOf(sessions)).toEqual([
    ...Array.from({ length: 60 }, (_, index) => `chat-${index}`),
    'chat-64',
    'chat-66',
  ])
  expect(sessions.filter(({ pinned }) => pinned)).toHaveLength(2)
  // Chat 69 is the oldest, and neither pinned nor waiting. Being open is its only reason to be
  // listed, and its age puts it last.
  await computer.adapter.openWatch('chat-69')
  expect((await catalog()).sessions.at(-1)?.id).toBe('chat-69')
})

test("a chat is working as soon as a message was sent, even if the phone's clock is wrong", async () => {
  // The computer's clock is five minutes ahead in the first round and five minutes behind in the
  // second. The message carries the computer's time, so comparing it with the phone's own time
  // would be wrong by that much.
  for (const difference of [300_000, -300_000]) {
    computer.adapter.phone.computerTime = time => time + difference
    const sentAt = new Date(computer.clock.now() + difference).toISOString()
    computer.setLists(
      [shop],
      chats(1, () => ({ createdAt: sentAt, latestUserMessageAt: sentAt })),
    )
    expect((await catalog()).sessions).toMatchObject([{ busy: true }])
  }
})

test.each<[string, { message: number; session?: string }, boolean]>([
  ['whose last message was answered', { message: 0 }, true],
  ['whose agent received another message while it worked', { message: 50 }, true],
  ['whose agent was closed after its work', { message: 0, session: 'stopped' }, true],
  ['whose last message was never answered', { message: 61 }, false],
  ['whose agent failed', { message: 0, session: 'error' }, false],
])('a chat %s (%j) counts as finished: %j', async (_, { message, session }, isFinished) => {
  // Seconds above 59 carry over, so 61 becomes 12:01:01. The turn completes at second 60: a
  // message at 50 is covered by it, while one at 61 is newer than the completion and makes the
  // chat unfinished.
  const at = (second: number) => new Date(Date.UTC(2026, 0, 9, 12, 0, second)).toISOString()
  const latestTurn = { turnId: 'T', state: 'completed', requestedAt: at(0), completedAt: at(60) }
  const fields = { latestTurn, latestUserMessageAt: at(message), session: { status: session ?? 'ready' } }
  computer.setLists(
    [shop],
    chats(1, () => fields),
  )
  // A row leaves the field out instead of setting it to false, so the comparison turns undefined
  // into false.
  expect((await catalog()).sessions.map(({ finished }) => finished === true)).toEqual([isFinished])
})

test('includes the open chat, even if no list contains it', async () => {
  const [chat] = chats(1, () => ({ title: 'Old', archivedAt: '2026-01-09T00:00:00.000Z' }))
  const snapshot = { projects: [shop], threads: [chat] }
  computer.link.push('orchestration.subscribeShell', { kind: 'snapshot', snapshot })
  await computer.adapter.openWatch('chat-0')
  expect(await catalog()).toMatchObject({ sessions: [], open: { id: 'chat-0', title: 'Old' } })
})

test('names a model as the account of its chat does', async () => {
  const listOf = (instanceId: string, slug: string, name: string): [string, InstanceModels] => {
    const models = [{ slug, name }]
    return [
      instanceId,
      { provider: 'codex', instanceId, models, cached: true, stale: false, source: 'cache' },
    ]
  }
  const lists = createModelLists(
    new Map([listOf('codex', 'luna', 'Luna'), listOf('codex_tarn', 'qwen', 'Qwen')]),
  )
  vi.spyOn(computer.adapter.models, 'snapshot').mockReturnValue(lists)
  // Each model takes a different path through the lookup. The account's own list has qwen, luna is
  // found only through the provider, and gone is in neither list, so its id serves as the name.
  const ran = ['qwen', 'luna', 'gone'].map(model => ({ provider: 'codex', instanceId: 'codex_tarn', model }))
  computer.setLists(
    [shop],
    chats(3, index => ({ modelSelection: ran[index]! })),
  )
  expect((await catalog()).sessions.map(({ modelName }) => modelName)).toEqual(['Qwen', 'Luna', 'gone'])
})

test('lists only chats that the user started, in projects that the user sees', async () => {
  const hidden: Partial<Thread>[] = [
    { archivedAt: '2026' },
    { parentThreadId: 'chat-0' },
    { subagentAgentId: 'agent' },
    { sidechatSourceThreadId: 'chat-0' },
    { listedAfterFirstSend: true },
    { projectId: 'bots' },
    { projectId: 'other' },
    { projectId: 'unknown' },
  ]
  // Index 0 reads position -1, which is undefined, so chat-0 keeps the defaults. Each other chat
  // gets exactly one reason to be left out.
  computer.setLists(
    [shop, sampleProject({ id: 'bots', kind: 'group' }), sampleProject({ id: 'other', kind: 'new-kind' })],
    chats(hidden.length + 1, index => hidden[index - 1] ?? {}),
  )
  const { projects, sessions } = await catalog()
  expect([idsOf(projects), idsOf(sessions)]).toEqual([['shop'], ['chat-0']])

  // The same project id arrives with a kind that the lists don't show. Its chat disappears too,
  // although the thread itself hasn't changed.
  const project = { ...shop, kind: 'new-kind' }
  computer.link.push('orchestration.subscribeShell', { kind: 'project-upserted', project })
  expect(await catalog()).toMatchObject({ projects: [], sessions: [] })
})

test('lists an archived chat while its agent is working again', async () => {
  const turn = (requestedAt: string) => ({ turnId: 'T', state: 'running', requestedAt })
  const session = { status: 'running', activeTurnId: 'T' }
  const archivedAt = '2026-01-09T00:00:00Z'
  // All four chats were archived on 9 January. The first turn was requested before that, so it
  // doesn't count even though it is running. The second runs and the third waits for an approval,
  // both after archiving. The fourth has a newer turn, but its session isn't running it and
  // nothing waits for the user.
  const kinds: Partial<Thread>[] = [
    { session, latestTurn: turn('2026-01-08T00:00:00Z') },
    { session, latestTurn: turn('2026-01-10T00:00:00Z') },
    { hasPendingApprovals: true, latestTurn: turn('2026-01-10T00:00:00Z') },
    { latestTurn: turn('2026-01-10T00:00:00Z') },
  ]
  computer.setLists(
    [shop],
    chats(4, index => ({ archivedAt, ...kinds[index] })),
  )
  expect(idsOf((await catalog()).sessions)).toEqual(['chat-1', 'chat-2'])
})

test('sorts pinned projects first, then the newest; containers for chats come last and have no name', async () => {
  const at = (day: number) => ({ updatedAt: `2026-01-0${day}T00:00:00Z` })
  // The container named home has the newest date of those given here, yet it comes after old, so
  // being a container outweighs age. Likewise, pinned precedes new despite being three days older.
  computer.setLists([
    sampleProject({ id: 'home', title: 'Home', workspaceRoot: '/home/me', kind: 'chat', ...at(9) }),
    sampleProject({ id: 'old', ...at(1) }),
    sampleProject({ id: 'new', ...at(5) }),
    sampleProject({ id: 'pinned', isPinned: true, ...at(2) }),
    sampleProject({ id: 'unmarked', title: 'Home', workspaceRoot: '/home/me' }),
  ])
  const { projects } = await catalog()
  expect(idsOf(projects)).toEqual(['pinned', 'new', 'old', 'home', 'unmarked'])
  expect(projects.at(-1)).toMatchObject({ container: true, name: '', branch: '', machine: 'desk' })
})

test("includes the effort of a project's default model, which new chats start with", async () => {
  const defaultModelSelection = { provider: 'codex', model: 'luna', options: { reasoningEffort: 'high' } }
  computer.setLists([sampleProject({ id: 'shop', defaultModelSelection })], [])
  expect((await catalog()).projects).toMatchObject([
    { defaultHarness: 'codex', defaultModel: 'luna', defaultModelSettings: { reasoningEffort: 'high' } },
  ])
})

test('reads a branch once, shows it in the next list, and reads it again after two minutes', async () => {
  computer.setLists([shop], chats(1))
  const branch = async () => (await catalog()).projects[0]?.branch
  // The first read doesn't wait for git: it returns an empty branch and leaves the request
  // running, whose result the next read shows.
  expect(await branch()).toBe('')
  await settle()
  expect(await branch()).toBe('main')
  expect(computer.link.requestCount('git.status')).toBe(1)
  await computer.clock.advance(120_001)
  // The responder has to change before the next read starts the request. The failed request must
  // leave the known branch in place, and the count of 2 proves that it was really sent.
  computer.link.respond('git.status', () => Promise.reject(new Error('busy')))
  await branch()
  await settle()
  expect(await branch()).toBe('main')
  expect(computer.link.requestCount('git.status')).toBe(2)
})

test("fails with a message that the computer can't be reached if it never responds", async () => {
  // The expectation is attached before the clock moves, so the rejection has a handler when it
  // happens. Awaiting it here would block the line that advances the time.
  const reading = expect(catalog()).rejects.toThrow("Can't reach Tarn on your computer.")
  await computer.clock.advance(10_000)
  await reading
})

test.each([
  ['are synced', () => computer.setLists([shop])],
  ['are late', () => computer.clock.advance(3000)],
])('after a connection change, long chats are deferred until the lists %s', async (_, end) => {
  let isDeferred = false
  computer.link.deferLargeStreams = async until => {
    isDeferred = true
    await until.catch(() => {})
    isDeferred = false
  }
  computer.link.switchConnection()
  await settle()
  expect(isDeferred).toBe(true)
  await end()
  await settle()
  expect(isDeferred).toBe(false)
})

test("returns a project's chats page by page, filtered by title, age and agent", async () => {
  const title = (index: number) => (index % 2 ? "The keeper's lamp" : 'Paint it')
  const modelSelection = (index: number) => ({ provider: index < 4 ? 'claudeAgent' : 'codex', model: 'm' })
  computer.setLists(
    [shop],
    chats(61, index => ({ title: title(index), modelSelection: modelSelection(index) })),
  )
  const page = async (query: object) => {
    const { sessions, hasMore } = await sessionPage(computer.adapter, { projectId: 'shop', ...query })
    return [sessions.length, hasMore, sessions[0]?.id]
  }
  expect(await page({})).toEqual([30, true, 'chat-0'])
  expect(await page({ offset: 30 })).toEqual([30, true, 'chat-30'])
  // Of 61 chats, offset 31 leaves exactly 30. This is the boundary where a full page has nothing
  // after it, while offset 30 leaves one more.
  expect(await page({ offset: 31 })).toEqual([30, false, 'chat-31'])
  // The odd indexes from 1 to 59 have this title, which makes 30 hits. Outer spaces, capitals and
  // the curly apostrophe must not prevent a match.
  expect(await page({ query: '  KEEPER’S ' })).toEqual([30, false, 'chat-1'])
  // The limit is inclusive: chat-2 was updated exactly two hours before the newest and still
  // counts as the third.
  expect(await page({ since: Date.UTC(2026, 0, 9) - 2 * HOUR })).toEqual([3, false, 'chat-0'])
  expect(await page({ hiddenHarnesses: ['claude'] })).toEqual([30, true, 'chat-4'])
})

test('a search hit includes its chat if lists show that chat', async () => {
  computer.setLists(
    [shop],
    chats(2, index => (index ? { archivedAt: '2026' } : {})),
  )
  const hit = (threadId: string) => ({ threadId, excerpt: '…lamp…', matchCount: 2 })
  computer.link.respond('orchestration.searchThreads', () => ({ matches: [hit('chat-0'), hit('chat-1')] }))
  const { hits } = await searchSessions(computer.adapter, { query: ' lamp ' })
  expect(hits).toMatchObject([{ session: { id: 'chat-0' } }, hit('chat-1')])
  // The match above ignores extra fields, so the absence of a session for the archived chat needs
  // its own check.
  expect(hits[1]).not.toHaveProperty('session')
  expect(computer.link.requests).toContainEqual({
    tag: 'orchestration.searchThreads',
    payload: { query: 'lamp', limit: 30 },
  })
  expect(await searchSessions(computer.adapter, { query: ' ' })).toEqual({ hits: [] })
  // The count is still 1, so the blank query was answered without asking the computer.
  expect(computer.link.requestCount('orchestration.searchThreads')).toBe(1)
  // Only the spelling with a straight apostrophe finds chat-1, so the curly one that was typed
  // must be searched in that form too. Both spellings find chat-0, which may appear only once.
  computer.link.respond('orchestration.searchThreads', payload => ({
    matches:
      (payload as { query: string }).query === "it's" ? [hit('chat-1'), hit('chat-0')] : [hit('chat-0')],
  }))
  const bent = await searchSessions(computer.adapter, { query: 'it’s' })
  expect(bent.hits.map(({ threadId }) => threadId)).toEqual(['chat-0', 'chat-1'])
})
