/*
 * Checks the functions behind a hub's overview with hand-made data: collecting artifacts, deriving
 * draft ids, building rows and deciding whether a pull request can be opened. Small builders fill
 * in the fields that a case doesn't care about. The tests of rows share one list of four threads
 * and reduce the result to strings, so that order, counts and absent rows are all checked by one
 * comparison. Nothing is rendered or requested here.
 */
import { expect, test } from 'vitest'
import { artifactToViewerItem, editDraftId } from '@/features/space/viewer/spaceViewerItem'
import type { HubThread } from '@/tarn/hubs/hubProjects'
import { createPullRequestOpener } from './createPullRequestOpener'
import { collectHubArtifacts, groupArtifactsByThread } from './hubArtifacts'
import { buildHubOverviewRows } from './hubOverviewRows'
import type { HubOverviewThread } from './hubThreadSections'

/**
 * Gives an ISO string in UTC, whatever the time zone of the machine: `at(3)` is
 * `2026-01-01T03:00:00.000Z`.
 */
const at = (hour: number) => new Date(Date.UTC(2026, 0, 1, hour)).toISOString()

function thread(
  id: string,
  state: HubThread['state'],
  more: Partial<HubOverviewThread> = {},
): HubOverviewThread {
  // `more` is spread last, so it overrides the defaults. The title equals the id, which means that
  // a query can also match a thread by its id.
  return { id, title: id, projectId: 'p', state, updatedAt: 0, preview: '', pr: null, pinned: false, ...more }
}
const pr = (number: number, state: string) => ({ number, title: `Pull ${number}`, url: '', state })
/**
 * Files carry `updatedAt` as a number of milliseconds, whereas pages and outputs carry an ISO
 * string. That is why the test below passes `Date.parse(at(3))` and later expects `at(3)`.
 */
const file = (path: string, updatedAt = 0, isDir = false) => ({
  id: `lib:hub:${path}`,
  name: path,
  path,
  isDir,
  sizeBytes: 1,
  updatedAt,
})

test('lists everything that a hub has created, newest first, wherever it is stored', () => {
  const page = {
    pinned: false,
    revision: 1,
    spaceId: null,
    parentPageId: null,
    trashedAt: null,
    createdAt: '',
  }
  const artifacts = collectHubArtifacts({
    hub: {
      coordinatorThreadId: 'own',
      threads: [thread('worker', 'idle')],
      library: [file('plan.md', Date.parse(at(3))), file('measures', 0, true)],
      libraryRoot: '/hub/library',
    },
    pages: [
      { ...page, id: 'a', title: 'A', kind: 'app', sourceThreadId: 'own', updatedAt: at(1), icon: null },
      { ...page, id: 'b', title: 'B', kind: 'page', sourceThreadId: 'other', updatedAt: at(9), icon: null },
      { ...page, id: 'c', title: 'C', kind: 'page', sourceThreadId: null, updatedAt: at(9), icon: null },
    ],
    outputs: [
      {
        id: 'a',
        kind: 'image',
        title: 'Out',
        path: 'o.png',
        workspaceRoot: '/w',
        threadId: 'worker',
        threadTitle: 'Worker',
        trashedAt: null,
        updatedAt: at(2),
      },
    ],
    // `plan.md` is also in `hub.library`.
    files: [file('plan.md', Date.parse(at(3))), file('sunset.png')],
  })
  // The times give the order: hours 3, 2 and 1, then `sunset.png` with time 0. Page B comes from a
  // thread outside this hub and page C from none, so both are absent although they are the newest.
  // The folder `measures` is left out, and `plan.md` appears once although two lists contain it.
  // The output and the page that share the id `a` stay apart thanks to their prefixes.
  expect(artifacts.map(({ id, kind }) => [id, kind])).toEqual([
    ['lib:plan.md', 'page'],
    ['output:a', 'image'],
    ['page:a', 'app'],
    ['lib:sunset.png', 'image'],
  ])
  expect(artifacts[0]).toMatchObject({
    libraryRoot: '/hub/library',
    relativePath: 'plan.md',
    updatedAt: at(3),
  })
  // A page of the kind "app" is opened like any other page. Only page apps have `sourceType: 'app'`.
  expect(artifacts[2]).toMatchObject({ sourceType: 'page' })
  // Groups follow the order of the artifacts: the output of `worker` is from hour 2, the page of
  // `own` from hour 1. The library files add no group.
  expect([...groupArtifactsByThread(artifacts).keys()]).toEqual(['worker', 'own'])
})

test('each file in the libraries of two hubs has its own draft of an edit request, also after "Save to Space"', () => {
  const draftIds = ['/lamp/library', '/horn/library'].flatMap(libraryRoot => {
    const hub = { coordinatorThreadId: 'own', threads: [], library: [file('plan.md')], libraryRoot }
    return collectHubArtifacts({ hub, pages: [], outputs: [], files: [] }).map(artifact => {
      const draftId = editDraftId(artifactToViewerItem(artifact))
      // The second argument stands for the state after saving. The id must not depend on it.
      expect(editDraftId(artifactToViewerItem(artifact, 'saved-page'))).toBe(draftId)
      return draftId
    })
  })
  // Both files have the same name and path within their library, so only `libraryRoot` can keep
  // their ids apart.
  expect(new Set(draftIds).size).toBe(2)
})

/** Returns the keys of all rows. Headings also show their number of threads, and collapsed sections have no rows. */
const rowKeys = (options: Partial<Parameters<typeof buildHubOverviewRows>[0]>) =>
  buildHubOverviewRows({
    tab: 'threads',
    threads,
    files: [],
    query: '',
    collapsedKeys: new Set(),
    ...options,
  }).map(row => ('section' in row ? `${row.key} ${row.section.threads.length}` : row.key))
/**
 * Each thread covers a case: `horn` has a closed pull request, `lamp` has none, `tides` is pinned
 * despite being in review, and `tower` has a state that isn't among the known ones.
 */
const threads = [
  thread('horn', 'idle', { pr: pr(38, 'closed') }),
  thread('lamp', 'working', { preview: 'The Lens is wiped' }),
  thread('tides', 'review', { pinned: true, pr: pr(41, 'open') }),
  thread('tower', 'waiting', { pr: pr(42, 'draft') }),
]

test('groups threads by state, after the pinned ones', () => {
  // `tides` is listed under `pinned` and not again under `review`. The collapsed section `idle`
  // still reports its one thread, but the row of `horn` is missing.
  expect(rowKeys({ collapsedKeys: new Set(['idle']) })).toEqual([
    'pinned 1',
    'thread:tides',
    'waiting 1',
    'thread:tower',
    'working 1',
    'thread:lamp',
    'idle 1',
  ])
  // Spaces around the query and the case of letters don't matter. The match is in the preview of
  // `lamp`, not in its title.
  expect(rowKeys({ query: ' LENS ' })).toEqual(['working 1', 'thread:lamp'])
})

test('finds pull requests by their number, and lists drafts among the open ones', () => {
  // The state `draft` falls back to `open`, hence two threads there. No section `pr:merged`
  // appears because empty sections are dropped.
  expect(rowKeys({ tab: 'pulls' })).toEqual([
    'pr:open 2',
    'pull:tides',
    'pull:tower',
    'pr:closed 1',
    'pull:horn',
  ])
  expect(rowKeys({ tab: 'pulls', query: '#38' })).toEqual(['pr:closed 1', 'pull:horn'])
  // The tab of threads searches titles and previews, so the number of a pull request finds nothing
  // there.
  expect(rowKeys({ query: '#38' })).toEqual([])
})

test.each([
  ['https://example.com/pull/1', true],
  ['tel:110', false],
  ['javascript:alert(1)', false],
  ['', false],
])('a pull request at %s can be opened: %s', (url, opens) => {
  // An `undefined` opener means that the link can't be opened. Of these four, just the web address
  // gets one.
  expect(createPullRequestOpener({ url }) !== undefined).toBe(opens)
})
