/*
 * Runs SpaceShelf against a fake computer and a memory that lives in a Map, and checks what
 * survives failures, restarts and the size limit. Each test sets the answers by method name, lets
 * a shelf load them and reads its snapshot. Answers and memory outlive a single shelf, so a test
 * can change an answer between two loads, or open a second shelf to imitate the next start.
 */
import { expect, test } from 'vitest'
import type { Command } from '@/tarn/methods/vocabulary'
import { ODD, type Shape } from '@/tarn/shapes/shapes'
import { SpaceShelf } from './shelf'

const page = (id: string, more: object = {}) => ({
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
  ...more,
})

/** A computer whose answers are given by name; what has none fails. */
function shelfOver(answers: Record<string, unknown>) {
  // Values are stored as JSON text, so a second shelf gets new objects instead of the ones the
  // first shelf held. A name that was never kept is read as null.
  const kept = new Map<string, string>()
  const memory = {
    read<Value>(name: string, shape: Shape<Value>) {
      const value = shape(JSON.parse(kept.get(name) ?? 'null'))
      return value === ODD ? null : value
    },
    keep: (name: string, value: unknown) => void kept.set(name, JSON.stringify(value)),
  }
  // Looks the answer up at the time of the call, so changes to the answers take effect at the next
  // load. Being async, it turns the throw into a rejected promise.
  const command = (async (name: string) => {
    const answer = answers[name]
    if (answer === undefined) throw new Error(`${name} failed`)
    return answer
  }) as Command
  return { answers, kept, open: () => new SpaceShelf(command, memory) }
}

/**
 * A function, so that each test gets its own object and can change it without affecting the
 * others.
 */
const everything = () => ({
  'pages.list': { pages: [page('tides')] },
  'pageApps.list': { apps: [{ ...page('ships'), favorite: false }] },
  'library.list': { items: [], folders: [] },
  'pages.spaces': { spaces: [] },
})
const idsOf = (shelf: SpaceShelf) => shelf.snapshot().items?.map(({ id }) => id)

test('a source that fails keeps what was known of it, and says so', async () => {
  const { answers, open } = shelfOver(everything())
  const shelf = open()
  expect(shelf.snapshot().items).toBeNull()
  await shelf.load()
  // The pages now fail, while the apps answer with an empty list. So "tides" is kept as last
  // known, but "ships" is gone for good.
  answers['pages.list'] = undefined
  answers['pageApps.list'] = { apps: [] }
  await shelf.load()
  expect(idsOf(shelf)).toEqual(['tides'])
  expect(shelf.snapshot().error).toEqual(new Error('pages.list failed'))

  // With pages, apps and library all failing, the shelf takes its early exit and leaves the items
  // alone, although the spaces still answer.
  answers['library.list'] = answers['pageApps.list'] = undefined
  await shelf.load()
  expect(idsOf(shelf)).toEqual(['tides'])
})

test('the next start opens with the list, and an unchanged answer changes no object', async () => {
  const { open } = shelfOver({
    ...everything(),
    'library.list': { items: [], folders: [{ id: 'maps', title: 'Maps' }] },
    'pages.spaces': { spaces: [{ id: 'harbour', title: 'Harbour', trashedAt: null }] },
  })
  await open().load()
  // Nothing has been loaded in this shelf yet; its items come from the memory that the first one
  // filled.
  const shelf = open()
  expect(idsOf(shelf)).toEqual(['ships', 'tides'])
  // Folders are made of all of it together.
  const before = shelf.snapshot()
  expect([...before.spaces, ...before.libraryFolders].map(({ title }) => title)).toEqual(['Harbour', 'Maps'])
  await shelf.load()
  // toBe compares identity: the whole snapshot has to be the same object, not just an equal one.
  expect(shelf.snapshot()).toBe(before)
})

test('of a list too long to keep, the newest stay', async () => {
  // One page per day, so page-0 is the oldest and page-399 the newest.
  const pages = Array.from({ length: 400 }, (_, at) =>
    page(`page-${at}`, { updatedAt: new Date(at * 86_400_000).toISOString() }),
  )
  const { kept, open } = shelfOver({ ...everything(), 'pages.list': { pages } })
  await open().load()
  const ids = idsOf(open())
  expect(kept.get('space')?.length).toBeLessThanOrEqual(65_536)
  // Makes sure that the limit trims the list instead of emptying it.
  expect(ids?.length).toBeGreaterThan(100)
  expect(ids).toContain('page-399')
  expect(ids).not.toContain('page-0')
})

test('warming reads a space once, and leaves one that is known alone', async () => {
  const { answers, open } = shelfOver(everything())
  const shelf = open()
  // load counts itself as begun before its first await, so warm sees a load on its way and starts
  // none.
  await Promise.all([shelf.load(), shelf.warm()])
  expect(idsOf(shelf)).toEqual(['ships', 'tides'])
  // Had warm read again, "tides" would now be missing.
  answers['pages.list'] = { pages: [] }
  await shelf.warm()
  expect(idsOf(shelf)).toEqual(['ships', 'tides'])

  // This shelf has a memory of its own with nothing in it, so warm has to load.
  const another = shelfOver(everything()).open()
  await another.warm()
  expect(idsOf(another)).toEqual(['ships', 'tides'])
})
