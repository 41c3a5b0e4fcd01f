/*
 * Checks how pages, outputs, page apps and library files become one list, and how such items are
 * sorted, filtered and grouped into folders. Small factories create records from an ID, which also
 * serves as the title or name. `item` goes through `mergeSpaceItems` itself, so the tests that use
 * it depend on the merge working. The last tests cover joined paths and the text of the prompt.
 */
import { expect, test } from 'vitest'
import type { LibraryRow } from '../words/fileLibrary'
import {
  buildSpaceEditPrompt,
  buildSpaceGalleryTree,
  filterSpaceItems,
  groupSpaceItems,
  joinWorkspacePath,
  mergeSpaceItems,
  type SpaceItemSummary,
} from './spaceItems'
import type { PageApp, SpaceOutput, SpacePage } from './spaceResponseShapes'

const times = { trashedAt: null, createdAt: '2026-01-01T00:00:00Z', updatedAt: '2026-01-01T00:00:00Z' }
const page = (id: string, more: Partial<SpacePage> = {}): SpacePage => ({
  id,
  title: id,
  kind: 'page',
  pinned: false,
  revision: 1,
  spaceId: null,
  parentPageId: null,
  sourceThreadId: null,
  icon: undefined,
  ...times,
  ...more,
})
const app = (id: string) => ({ ...page(id), favorite: false }) as PageApp
const output = (id: string) =>
  ({ ...page(id), path: 'a.md', workspaceRoot: '/w', threadId: 't', threadTitle: 'T' }) as SpaceOutput
const entry = (id: string, more: Partial<LibraryRow> = {}): LibraryRow => ({
  id,
  name: id,
  size: 1,
  ref: { libraryId: id },
  favorite: false,
  folderId: null,
  trashed: false,
  updatedAt: 0,
  available: true,
  libraryKind: 'file',
  source: 'user',
  ...more,
})

test('merges four sources into one list, keeps the first record of each ID, and leaves out nested pages', () => {
  const inFolder = { spaceId: 's', rootPageId: 'root' }
  // `root` is the page of the folder itself, while `grandchild` and `inner` are nested too deeply.
  // The page `app:ships` keeps out the app `ships`, the page `both` wins over the output, and the
  // output `made` wins over the file. `lost` isn't available.
  const merged = mergeSpaceItems(
    [
      page('root', inFolder),
      page('child', { ...inFolder, parentPageId: 'root' }),
      page('grandchild', { ...inFolder, parentPageId: 'child' }),
      page('inner', { parentPageId: 'child' }),
      page('app:ships', { kind: 'app' }),
      page('both'),
    ],
    [output('both'), output('made')],
    [app('ships'), app('tides')],
    [entry('made'), entry('lost', { available: false }), entry('x.PNG')],
  )
  // The order is that of insertion: pages, apps, outputs, then files. `x.PNG` counts as an image
  // because of its extension, whatever the case.
  expect(merged.map(({ id, sourceType, kind }) => `${id} ${sourceType} ${kind}`)).toEqual([
    'child page page',
    'app:ships page app',
    'both page page',
    'tides app app',
    'made output page',
    'x.PNG library image',
  ])
})

/**
 * The page has neither a folder nor a parent, so the merge keeps it and the first entry exists.
 * `more` is applied afterwards and can set fields that a page record lacks.
 */
const item = (title: string, more: Partial<SpaceItemSummary> = {}): SpaceItemSummary => ({
  ...mergeSpaceItems([page(title)], [])[0]!,
  ...more,
})

test('sorts the newest first, items without a valid date last, and equal dates by name', () => {
  // "soon" can't be parsed as a date. `a` and `b` share a date, so their titles decide.
  const items = [
    item('b'),
    item('none', { updatedAt: 'soon' }),
    item('a'),
    item('new', { updatedAt: '2026-02-01T00:00:00Z' }),
  ]
  expect(groupSpaceItems([...items, item('pin', { pinned: true })])).toMatchObject({
    pinned: [{ title: 'pin' }],
    recent: ['new', 'a', 'b', 'none'].map(title => ({ title })),
  })
})

test.each([
  ['all', ' SLI', ['deck']],
  ['all', '表', ['table']],
  ['app', 'web', ['app', 'site']],
  ['page', '', ['Web notes']],
  ['all', 'notes', ['Web notes']],
] as const)('filtering by the kind %s and the text "%s" finds %s', (kind, query, expectedTitles) => {
  // `deck` and `table` are found through the search words of their kind, not their titles. The
  // filter `app` also accepts `site`, and the item in the trash is never found.
  const items = [
    item('deck', { kind: 'slides' }),
    item('table', { kind: 'sheet' }),
    item('app', { kind: 'app' }),
    item('site', { kind: 'site' }),
    item('Web notes'),
    item('old slides', { trashedAt: 'yesterday' }),
  ]
  expect(filterSpaceItems(items, kind, query).map(({ title }) => title)).toEqual(expectedTitles)
})

test('merges folders of the space and the library that have the same name', () => {
  // Names are compared trimmed and in lower case, so " harbour " joins "Harbour". The folder
  // `gone` doesn't exist, which leaves its item loose, and the space in the trash gets no folder.
  const { folders, loose } = buildSpaceGalleryTree({
    items: [
      item('in space', { spaceId: 's' }),
      item('in library', { sourceType: 'library', kind: 'file', libraryFolderId: 'f' }),
      item('homeless', { sourceType: 'library', libraryFolderId: 'gone' }),
    ],
    spaces: [
      { id: 's', title: 'Harbour', trashedAt: null },
      { id: 'empty', title: 'Empty', trashedAt: null },
      { id: 'old', title: 'Old', trashedAt: 'yesterday' },
    ],
    libraryFolders: [{ id: 'f', title: ' harbour ' }],
  })
  expect(loose).toMatchObject([{ title: 'homeless' }])
  // The empty folder comes last because its date is an empty text.
  expect(folders).toMatchObject([
    { key: 'space:s', libraryFolderIds: ['f'], counts: { documents: 1, images: 0, others: 1 } },
    { key: 'space:empty', items: [], updatedAt: '' },
  ])
})

test.each([
  ['C:\\work\\', './out/a.png', 'C:\\work\\out\\a.png'],
  ['/home/u/proj//', 'docs\\x.md', '/home/u/proj/docs/x.md'],
  ['/home', 'D:/x', 'D:/x'],
  ['', 'a', 'a'],
])('joins the folder %s and the path %s to %s', (root, path, expectedPath) => {
  // A folder with only backslashes is taken as a Windows path, and its separators are applied to
  // the relative path too.
  expect(joinWorkspacePath(root, path)).toBe(expectedPath)
})

test('the prompt tells the agent which item to change', () => {
  // A blank title is replaced by the ID, and the kind `site` has the label "App".
  expect(buildSpaceEditPrompt({ id: 'p1', title: ' ', kind: 'site' }, ' Make it blue ').fullPrompt).toBe(
    '[App] p1 (page:p1)\nMake it blue',
  )
})
