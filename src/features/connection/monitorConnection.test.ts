/*
 * Drives a real connection through a scripted phone and computer, whose clock moves only when a
 * test advances it, so intervals are checked to the millisecond. Each test starts on a fresh phone
 * that has already loaded one project and one chat. The tests then change lists, link state or app
 * state, and check the connection's value, the number of list reads, the writes to storage and the
 * wakes of the link. Since starting already causes reads and writes, the counts are compared with
 * values taken inside the test.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { TarnRpcError, unreachableError } from '@/tarn/link/requestErrors'
import { SUMMARY_CACHE_MS } from '@/tarn/tarnbots/agentSummaryCache'
import { settle } from '@/tarn/testing/manualClock'
import { sampleProject, sampleThread } from '@/tarn/testing/sampleThreads'
import type { ScriptedComputer } from '@/tarn/testing/scriptedComputer'
import { ask } from '@/ui/dialogs/dialogQueue'
import type { ComputerConnection } from './connection'
import { ScriptedPhone } from './testing/scriptedPhone'

const project = sampleProject({ id: 'shop' })
/**
 * The id is fixed, so another title changes the same row instead of adding a chat.
 */
const chat = (title: string) => sampleThread({ id: 'chat', projectId: 'shop', title })

let phone: ScriptedPhone
let computer: ScriptedComputer
let connection: ComputerConnection
let reads: number

beforeEach(async () => {
  phone = new ScriptedPhone()
  ;({ computer, connection } = phone)
  reads = 0
  // Bound because the wrapper below calls it detached from the adapter. It is installed before the
  // phone starts, so the first load goes through it too.
  const request = computer.adapter.request.bind(computer.adapter)
  computer.adapter.request = (name, ...rest) => {
    if (name === 'workspace.list') reads++
    return request(name, ...rest)
  }
  computer.setLists([project], [chat('Lamp')])
  await phone.start()
})

test('a burst of changes causes one refresh, and unchanged lists stay the same objects', async () => {
  const before = connection.value().catalog
  expect(before.sessions).toMatchObject([{ title: 'Lamp' }])
  const [readBefore, writtenBefore] = [reads, phone.writeCount]
  computer.setLists([project], [chat('Tower')])
  await computer.clock.advance(50)
  computer.setLists([project], [chat('Tower'), sampleThread({ id: 'new', projectId: 'shop' })])
  // The delay of 150 ms runs from the first change, and the second doesn't extend it: 50 + 99 =
  // 149 ms is still too early, and one more millisecond triggers the read.
  await computer.clock.advance(99)
  expect(reads).toBe(readBefore)
  await computer.clock.advance(1)
  expect([reads, phone.writeCount]).toEqual([readBefore + 1, writtenBefore + 1])
  const { catalog } = connection.value()
  expect(catalog.sessions.map(({ title }) => title)).toEqual(['Tower', 'Fix the build'])
  expect(catalog.tarnbots).toBe(before.tarnbots)
  // Nothing has changed since, so merging returns the current catalog itself, and publishing stops
  // before it writes.
  await connection.value().refresh()
  expect(connection.value().catalog).toBe(catalog)
  expect(phone.writeCount).toBe(writtenBefore + 1)
})

test("in the background, where Android stops timers, changes don't wait for one", async () => {
  const titles = () => connection.value().catalog.sessions.map(({ title }) => title)
  computer.setLists([project], [chat('Tower')])
  // Leaving the foreground runs the delayed refresh at once, which is why the clock needn't
  // advance here.
  phone.setAppState('background')
  await settle()
  expect(titles()).toEqual(['Tower'])
  const before = reads
  // The first change starts a read. The other two arrive while it runs and share the one that
  // follows, so three changes cost two reads.
  for (const title of ['Light', 'Oil', 'Shutter']) computer.setLists([project], [chat(title)])
  await settle()
  expect(titles()).toEqual(['Shutter'])
  expect(reads).toBe(before + 2)
})

test('in the background, agents at work cause few requests', async () => {
  const startedAt = new Date(computer.clock.now()).toISOString()
  const latestTurn = { turnId: 't', state: 'running', startedAt }
  computer.link.respond('projectAgent.listSummaries', () => ({ summaries: [] }))
  phone.setAppState('background')
  await computer.clock.advance(1)
  const tags = ['projectAgent.listSummaries', 'orchestration.getShellSnapshot']
  const countBefore = tags.map(tag => computer.link.requestCount(tag))
  // 300 steps of 100 ms make 30 seconds of work, and the new `updatedAt` makes each push a real
  // change.
  for (let step = 0; step < 300; step++) {
    const thread = { ...chat('Lamp'), latestTurn, updatedAt: new Date(computer.clock.now()).toISOString() }
    computer.link.push('orchestration.subscribeShell', { kind: 'thread-upserted', thread })
    await computer.clock.advance(100)
  }
  const [summaries = 0, lists = 0] = tags.map(
    (tag, index) => computer.link.requestCount(tag) - (countBefore[index] ?? 0),
  )
  // One request for each cache period within the 30 seconds, plus one for a period that has
  // already begun.
  expect(summaries).toBeLessThanOrEqual(30_000 / SUMMARY_CACHE_MS + 1)
  expect(lists).toBe(0)
})

test('refreshes that are requested during a refresh share a single further one', async () => {
  const before = reads
  const { refresh } = connection.value()
  // The first call reads at once. The other two can't rely on that read, which may have begun too
  // early for them, so they wait and share the second.
  await Promise.all([refresh(), refresh(), refresh()])
  expect(reads).toBe(before + 2)
})

test('branches and model names appear once they are loaded, and stay while they are loaded again', async () => {
  const { link } = computer
  const codex = { provider: 'codex', instanceId: 'codex', readiness: { state: 'ready' } }
  const claude = { provider: 'claudeAgent', instanceId: 'claudeAgent', readiness: { state: 'ready' } }
  const models = { provider: 'codex', instanceId: 'codex', models: [{ slug: 'gpt', name: 'The latest' }] }
  const listedDetails = () => {
    const { projects, sessions } = connection.value().catalog
    return [projects[0]?.branch, sessions[0]?.branch, sessions[0]?.title, sessions[0]?.modelName]
  }
  link.respond('provider.getCatalogSnapshot', () => ({ providers: [codex], modelsByInstance: { models } }))
  computer.setLists([project], [chat('Tower')])
  await computer.clock.advance(150)
  expect(listedDetails()).toEqual(['main', 'main', 'Tower', 'The latest'])

  // This answer never arrives, so the model name expected below can only come from the catalog
  // shown before. The title “Light” proves that the lists were refreshed nevertheless.
  link.respond('provider.getCatalogSnapshot', () => new Promise(() => {}))
  link.push('server.subscribeProviderStatuses', { providers: [codex, claude] })
  computer.setLists([project], [chat('Light')])
  await computer.clock.advance(150)
  expect(listedDetails()).toEqual(['main', 'main', 'Light', 'The latest'])
})

test('polls every 30 seconds, every 5 seconds while offline, and never in the background', async () => {
  const readsWithin = async (ms: number) => {
    const before = reads
    await computer.clock.advance(ms)
    return reads - before
  }
  await readsWithin(30_000)
  expect(await readsWithin(60_000)).toBe(2)
  computer.link.setState('offline')
  // The interval is chosen when a poll ends, so the timer set while the link was open still runs
  // for up to 30 seconds. Only after that do 60 seconds hold 12 polls of 5 seconds.
  await readsWithin(30_000)
  expect(await readsWithin(60_000)).toBe(12)
  phone.setAppState('background')
  expect(await readsWithin(60_000)).toBe(0)
  const before = reads
  phone.setAppState('active')
  expect(reads).toBe(before + 1)
  // The single entry comes from the return to the foreground; the polls made while offline didn't
  // wake the link.
  expect(computer.link.wakes).toEqual(['long'])
})

test("an app that returns within 2 seconds of the last refresh doesn't refresh again", async () => {
  await connection.value().refresh()
  const before = reads
  phone.setAppState('background')
  // At 1999 ms the lists still count as fresh; the limit of 2000 ms itself is already stale. This
  // holds only while the link is open, as otherwise returning refreshes regardless.
  await computer.clock.advance(1999)
  phone.setAppState('active')
  expect(reads).toBe(before)
  phone.setAppState('background')
  await computer.clock.advance(1)
  phone.setAppState('active')
  expect(reads).toBe(before + 1)
})

describe('link states', () => {
  test.each([
    ['connects at once if the link waits before its next attempt', 'offline', 1],
    ["doesn't disturb an attempt that is already running", 'connecting', 0],
  ] as const)('a refresh %s', async (_, state, wakes) => {
    computer.link.setState(state)
    await connection.value().refresh()
    expect(computer.link.wakes).toHaveLength(wakes)
  })

  test('a phone that was removed clears its lists and stops polling, until the computer accepts it again', async () => {
    connection.value().rememberName('Studio')
    const { era } = connection.value()
    // Still running when the phone is removed, so its answer comes too late and must not fill the
    // cleared lists again.
    const late = connection.value().refresh()
    const answer = ask({ title: 'Delete “Lamp”?', confirm: 'Delete' })
    computer.link.setState('unauthorized')
    // The data is cleared in a microtask after the link's state has changed, so the test has to
    // yield first.
    await computer.clock.advance(0)
    await late
    expect(await answer).toBe(false)
    expect(connection.value()).toMatchObject({ removed: true, connected: false, error: null })
    expect(connection.value().computer?.name).toBe('desk')
    expect(connection.value().catalog.sessions).toEqual([])
    // Caches are looked up by this object, so a new one makes everything cached for the old
    // pairing unreachable.
    expect(connection.value().era).not.toBe(era)
    const before = reads
    await computer.clock.advance(60_000)
    expect(reads).toBe(before)
    computer.link.setState('open')
    expect(connection.value()).toMatchObject({ removed: false, connected: true, lostAt: null })
  })

  test('the start of an outage stays the same, however many requests fail after it', async () => {
    computer.link.setState('offline')
    // Taken before time moves on: 20 seconds later, `lostAt` must still be the moment of the drop.
    const lostAt = computer.clock.now()
    await computer.clock.advance(20_000)
    expect(connection.value()).toMatchObject({ connected: false, lostAt, hasEverOpened: true })
  })
})

test('an error of an earlier connection is cleared as soon as the link is open, before the lists have arrived', async () => {
  computer.link.setState('offline')
  computer.adapter.request = () => Promise.reject(unreachableError())
  await connection.value().refresh()
  expect(connection.value().error).toBeTruthy()
  // Opening the link starts a refresh at once. As this one never ends, only the link's change of
  // state can have cleared the error.
  computer.adapter.request = () => new Promise(() => {})
  computer.link.setState('open')
  expect(connection.value().error).toBeNull()
})

test('a computer that is too old is reported, and the lists stay', async () => {
  const { catalog } = connection.value()
  computer.adapter.request = () => Promise.reject(new TarnRpcError('Too old', 'UPDATE'))
  await connection.value().refresh()
  expect(connection.value()).toMatchObject({ incompatible: true, catalog })
  expect(connection.value().error).toBeTruthy()
})

test('a computer that is too old to connect to is reported until it has been updated', () => {
  // Set before the state changes, because the monitor reads this flag only when the link reports a
  // state.
  computer.link.isDesktopAppOutdated = true
  computer.link.setState('offline')
  expect(connection.value()).toMatchObject({ incompatible: true, connected: false })
  computer.link.isDesktopAppOutdated = false
  computer.link.setState('open')
  expect(connection.value()).toMatchObject({ incompatible: false, connected: true })
})

test("a computer that disconnects before it has sent its lists doesn't clear them", async () => {
  const { catalog } = connection.value()
  computer.link.setState('offline')
  // Empty lists read over a closed link don't count as an answer while chats are shown. The same
  // empty lists are accepted once the link is open.
  computer.setLists([], [])
  await connection.value().refresh()
  expect(connection.value().catalog).toBe(catalog)
  computer.link.setState('open')
  await settle()
  expect(connection.value().catalog.projects).toEqual([])
})

test('a new name is stored and shown, and the pairing stays the same object', () => {
  const before = connection.value()
  connection.value().rememberName(' Studio ')
  expect(connection.value()).toMatchObject({ computer: { name: 'Studio' }, computers: [{ name: 'Studio' }] })
  // Refreshes compare the pairing by identity, so a new object would make a running one discard
  // its result.
  expect(connection.value().pairing).toBe(before.pairing)
  expect(phone.store.get('tarn.mobile.pairing')).toContain('"name":"Studio"')
  const writeCount = phone.writeCount
  // A blank name and the name already in use must both leave the storage untouched.
  connection.value().rememberName('  ')
  connection.value().rememberName('Studio')
  expect(phone.writeCount).toBe(writeCount)
})
