/*
 * Checks how batches of shell events turn one immutable shell into the next. Items go through
 * validation first and are then applied to a shared starting shell with the threads a and b. The
 * tests compare object identity as well as content, because an unchanged shell, map or thread must
 * stay the same object. The last group covers the pinned threads, which come from the sidebar
 * order or, without one, from the threads.
 */
import { describe, expect, test } from 'vitest'
import { list, readValue } from '../shapes/shapes'
import { sampleProject, sampleThread } from '../testing/sampleThreads'
import type { SidebarOrderItem } from './projectAndThreadRecords'
import { projectsAndThreadsEventShape } from './projectAndThreadShapes'
import {
  applyProjectsAndThreadsEvents as applyItems,
  NO_PROJECTS_AND_THREADS,
  type ProjectsAndThreads,
  pinnedThreadIds,
} from './projectsAndThreads'

/** Validates the items first, as if they had arrived over the link. */
const applyShellItems = (shell: ProjectsAndThreads, items: unknown[]) =>
  applyItems(shell, readValue(list(projectsAndThreadsEventShape), items, 'test') ?? [])
/**
 * Has no sidebar order unless `fields` adds one.
 */
const snapshot = (fields: object = {}) => ({
  kind: 'snapshot',
  snapshot: {
    projects: [sampleProject()],
    threads: [sampleThread({ id: 'a' }), sampleThread({ id: 'b' })],
    ...fields,
  },
})
/**
 * The defaults meet every condition for a pinned thread, so a test can break a single one through
 * `fields`.
 */
const pin = (id: string, sortOrder: number, fields: Partial<SidebarOrderItem> = {}): SidebarOrderItem => ({
  itemType: 'thread',
  key: `thread:${id}`,
  destination: 'pinned',
  sectionId: null,
  sortOrder,
  ...fields,
})
/**
 * The tests can share this shell because applying events copies a map before changing it.
 */
const current = applyShellItems(NO_PROJECTS_AND_THREADS, [snapshot()])

describe('keeps the shell object after', () => {
  // "constructor" is a name that every plain object inherits, so a lookup in an object instead of
  // a map would wrongly find it.
  test.each<[string, object]>([
    ['the same snapshot again', snapshot()],
    ['an unchanged thread', { kind: 'thread-upserted', thread: sampleThread({ id: 'a' }) }],
    ['the removal of an unknown project', { kind: 'project-removed', projectId: 'constructor' }],
    ['an item of another kind', { kind: 'news' }],
    ['a snapshot without its lists', { kind: 'snapshot', snapshot: { projects: null } }],
    ['a thread without an id', { kind: 'thread-upserted', thread: {} }],
  ])('%s', (_, item) => {
    // The null and the text in the same batch must not have any effect either.
    expect(applyShellItems(current, [item, null, 'noise'])).toBe(current)
  })
})

test('an empty first snapshot makes the shell ready', () => {
  const ready = applyShellItems(NO_PROJECTS_AND_THREADS, [snapshot({ projects: [], threads: [] })])
  expect(ready).not.toBe(NO_PROJECTS_AND_THREADS)
  expect(ready.ready).toBe(true)
})

// Setting an existing key of a map keeps its position, so a stays first. The unknown kind with a
// thread is treated as an upsert, which adds d after c.
test('changed threads keep their position, and new ones are added at the end', () => {
  const changed = applyShellItems(current, [
    { kind: 'thread-upserted', thread: sampleThread({ id: 'c' }) },
    { kind: 'thread-upserted', thread: sampleThread({ id: 'a', title: 'Renamed' }) },
    { kind: 'anything else', thread: sampleThread({ id: 'd' }) },
    { kind: 'thread-removed', threadId: 'b' },
  ])
  expect([...changed.threads.values()].map(({ id, title }) => `${id} ${title}`)).toEqual([
    'a Renamed',
    'c Fix the build',
    'd Fix the build',
  ])
  // The earlier shell must still have its own threads, and the projects map is not copied because
  // no project changed.
  expect([...current.threads.keys()]).toEqual(['a', 'b'])
  expect(changed.projects).toBe(current.projects)
})

// Although a is a newly created sample here, its content is equal, so the known object is reused.
test('a new snapshot determines the order, and unchanged threads stay the same objects', () => {
  const threads = [sampleThread({ id: 'new' }), sampleThread({ id: 'b' }), sampleThread({ id: 'a' })]
  const fresh = applyShellItems(current, [snapshot({ threads })])
  expect([...fresh.threads.keys()]).toEqual(['new', 'b', 'a'])
  expect(fresh.threads.get('a')).toBe(current.threads.get('a'))
})

// Comparing only ids or contents would miss this change, so the items are compared position by
// position.
test.each([
  ['projects', [sampleProject({ id: 'first' }), sampleProject({ id: 'second' })]],
  ['threads', [sampleThread({ id: 'first' }), sampleThread({ id: 'second' })]],
] as const)('a snapshot that differs only in the order of its %s reorders them', (field, items) => {
  const before = applyShellItems(NO_PROJECTS_AND_THREADS, [snapshot({ [field]: items })])
  const after = applyShellItems(before, [snapshot({ [field]: items.toReversed() })])
  expect([...after[field].keys()]).toEqual(['second', 'first'])
})

describe('pinned threads', () => {
  test('are in the order of the sidebar, or sorted by key if their positions are equal', () => {
    // The entries with position 0 would come first if they were not filtered out. Of the rest, b
    // and z share position 1 and are sorted by key, and late follows with 9.
    const sidebarOrderItems = [
      pin('late', 9),
      pin('z', 1),
      pin('b', 1),
      pin('in a section', 0, { sectionId: 's' }),
      pin('of no section at all', 0, { sectionId: undefined }),
      pin('elsewhere', 0, { destination: 'default' }),
      pin('project', 0, { itemType: 'project' }),
      pin('', 0, { key: 'other:x' }),
    ]
    const shell = applyShellItems(current, [snapshot({ sidebarOrderItems, sidebarOrderRevision: 4 })])
    expect(pinnedThreadIds(shell)).toEqual(['b', 'z', 'late'])
    expect(shell.sidebarOrder?.revision).toBe(4)
  })

  test('are read from the threads only if the desktop sends no sidebar order', () => {
    const threads = [sampleThread({ id: 'a', isPinned: true }), sampleThread({ id: 'b' })]
    // The empty list is a valid order, so nothing is pinned even though thread a has `isPinned`.
    const ordered = applyShellItems(current, [snapshot({ threads, sidebarOrderItems: [] })])
    expect(pinnedThreadIds(ordered)).toEqual([])
    // A snapshot without an order discards the known one, and `isPinned` counts again.
    const unordered = applyShellItems(ordered, [snapshot({ threads })])
    expect(unordered.sidebarOrder).toBeNull()
    expect(pinnedThreadIds(unordered)).toEqual(['a'])
  })

  test('follow a new order that arrives with any other change, while the known revision stays', () => {
    const first = applyShellItems(current, [snapshot({ sidebarOrderItems: [], sidebarOrderRevision: 'r1' })])
    // The thread is unchanged and the event has no revision, so only the items are new and "r1" is
    // carried over. Applying the event again then changes nothing.
    const item = {
      kind: 'thread-upserted',
      thread: sampleThread({ id: 'a' }),
      sidebarOrderItems: [pin('a', 0)],
    }
    const second = applyShellItems(first, [item])
    expect(pinnedThreadIds(second)).toEqual(['a'])
    expect(second.sidebarOrder?.revision).toBe('r1')
    expect(applyShellItems(second, [item])).toBe(second)
  })
})
