/*
 * Checks how the store combines the answers to its four requests, keeps earlier items when a
 * request fails, and restores its state from storage. Each test builds a fake computer whose
 * responses can be replaced between loads, opens stores on it and looks at their snapshots. Stores
 * opened from the same fake computer share its storage, so opening a second one acts like the next
 * start of the app.
 */
import { expect, test } from 'vitest'
import type { RunCommand } from '@/tarn/methods/command'
import { INVALID, type ShapeValidator } from '@/tarn/shapes/shapes'
import { SpaceStore } from './spaceStore'

const createPage = (id: string, overrides: object = {}) => ({
  id,
  title: id,
  kind: 'page',
  pinned: false,
  revision: 1,
  spaceId: null,
  parentPageId: null,
  sourceThreadId: null,
  trashedAt: null,
  createdAt: '',
  updatedAt: '2026-01-01T00:00:00Z',
  ...overrides,
})

/** Creates stores for a fake computer with the given responses by request. All other requests fail. */
function createFakeComputer(responses: Record<string, unknown>) {
  // Holds JSON text rather than the values, so a restored store can't share objects with the store
  // that wrote them.
  const storedJson = new Map<string, string>()
  const storage = {
    read<Value>(name: string, shape: ShapeValidator<Value>) {
      const value = shape(JSON.parse(storedJson.get(name) ?? 'null'))
      return value === INVALID ? null : value
    },
    write: (name: string, value: unknown) => void storedJson.set(name, JSON.stringify(value)),
  }
  // Looks up the response at the time of the call. A test can therefore make a request fail from
  // the next load on by setting its response to undefined.
  const command = (async (name: string) => {
    const response = responses[name]
    if (response === undefined) throw new Error(`${name} failed`)
    return response
  }) as RunCommand
  return { responses, storedJson, open: () => new SpaceStore(command, storage) }
}

/**
 * A function, so that each test gets an object of its own that it may change.
 */
const allResponses = () => ({
  'pages.list': { pages: [createPage('tides')] },
  'pageApps.list': { apps: [{ ...createPage('ships'), favorite: false }] },
  'library.list': { items: [], folders: [] },
  'pages.spaces': { spaces: [] },
})
const idsOf = (store: SpaceStore) => store.snapshot().items?.map(({ id }) => id)

test('if a source fails to load, its items stay and the error is reported', async () => {
  const { responses, open } = createFakeComputer(allResponses())
  const store = open()
  expect(store.snapshot().items).toBeNull()
  await store.load()
  // Now 'tides' stays, because its source is unavailable, while 'ships' goes, because its source
  // answered without it.
  responses['pages.list'] = undefined
  responses['pageApps.list'] = { apps: [] }
  await store.load()
  expect(idsOf(store)).toEqual(['tides'])
  expect(store.snapshot().error).toEqual(new Error('pages.list failed'))

  // With all three item sources failing, a load changes nothing but the error.
  responses['library.list'] = responses['pageApps.list'] = undefined
  await store.load()
  expect(idsOf(store)).toEqual(['tides'])
})

test.each(['pages.list', 'pageApps.list'])(
  'an app that is in both lists appears only once, even if %s fails to load',
  async failingRequest => {
    const { responses, open } = createFakeComputer({
      ...allResponses(),
      'pages.list': { pages: [createPage('app:ships')] },
    })
    const store = open()
    // In this case the first load knows the app only as 'ships', from the list of apps. The second
    // load gets it only as 'app:ships', from the list of pages. The previous item must then be
    // dropped, although the two ids differ.
    if (failingRequest === 'pageApps.list') responses['pages.list'] = undefined
    await store.load()
    responses['pages.list'] = { pages: [createPage('app:ships')] }
    responses[failingRequest] = undefined
    await store.load()
    expect(store.snapshot().items).toHaveLength(1)
  },
)

test('the list is restored at the next start, and stays the same object if nothing has changed', async () => {
  const { open } = createFakeComputer({
    ...allResponses(),
    'library.list': { items: [], folders: [{ id: 'maps', title: 'Maps' }] },
    'pages.spaces': { spaces: [{ id: 'harbour', title: 'Harbour', trashedAt: null }] },
  })
  await open().load()
  const store = open()
  expect(idsOf(store)).toEqual(['ships', 'tides'])
  // The list's folders are built from both the spaces and the library folders.
  const before = store.snapshot()
  expect([...before.spaces, ...before.libraryFolders].map(({ title }) => title)).toEqual(['Harbour', 'Maps'])
  await store.load()
  // `toBe` compares identity: a load that brings equal data must not replace the state object.
  expect(store.snapshot()).toBe(before)
})

test('if the list is too long to store, the newest items are stored, and the restored list is incomplete', async () => {
  // Each page is one day newer than the one before it, so page-0 is the oldest and page-399 the
  // newest.
  const pages = Array.from({ length: 400 }, (_, at) =>
    createPage(`page-${at}`, { updatedAt: new Date(at * 86_400_000).toISOString() }),
  )
  const { storedJson, open } = createFakeComputer({ ...allResponses(), 'pages.list': { pages } })
  const loaded = open()
  await loaded.load()
  const restored = open()
  expect([loaded, restored].map(store => store.snapshot().isComplete)).toEqual([true, false])
  const ids = idsOf(restored)
  // The limit includes brackets and commas: the store starts with 65_536 - 2 characters and
  // subtracts one more for each item.
  expect(storedJson.get('space')?.length).toBeLessThanOrEqual(65_536)
  expect(ids?.length).toBeGreaterThan(100)
  expect(ids).toContain('page-399')
  expect(ids).not.toContain('page-0')
})

test('loads the items only if they are unknown and not being loaded yet', async () => {
  const { responses, open } = createFakeComputer(allResponses())
  const store = open()
  // `load` raises its counter before it first waits, so `loadIfNeeded` already sees a running load
  // and starts no second one.
  await Promise.all([store.load(), store.loadIfNeeded()])
  expect(idsOf(store)).toEqual(['ships', 'tides'])
  responses['pages.list'] = { pages: [] }
  // The items are known by now, so the empty response is never requested.
  await store.loadIfNeeded()
  expect(idsOf(store)).toEqual(['ships', 'tides'])

  const another = createFakeComputer(allResponses()).open()
  await another.loadIfNeeded()
  expect(idsOf(another)).toEqual(['ships', 'tides'])
})
