/*
 * Tests how raw library records become sorted rows with folder counts, and which rows a filter
 * then returns. Rows are checked for the reference that loads the file and for whether it is
 * available. The same sorted rows feed the filter cases, so their order is checked there too.
 */
import { expect, test } from 'vitest'
import { filterLibrary, type LibraryRecord, libraryOf } from './fileLibrary'

const record = (id: string, more: Partial<LibraryRecord> = {}): LibraryRecord => ({
  id,
  title: id,
  size: 1,
  path: `/library/${id}`,
  favorite: false,
  folderId: null,
  trashedAt: null,
  updatedAt: '2026-01-01T00:00:00Z',
  kind: 'image',
  source: 'user:import',
  ...more,
})

test("loads a generated image from its generation job if the file isn't on the computer", () => {
  const media = (mediaJobId: string, mediaImageIndex: number) =>
    libraryOf([record('a', { path: null, mediaJobId, mediaImageIndex })], []).items[0]
  const path = '/api/tarn/media/assets/tarn_abc/3'
  expect(media('tarn_abc', 3)).toMatchObject({ ref: { path }, mediaPath: path, available: true })
  // Each pair breaks one rule of the media path: 32 is above the highest index 31, 1.5 isn't
  // whole, a slash or dot isn't allowed in the id, and "job" lacks the required prefix. The row
  // then falls back to its library id.
  for (const [job, index] of [
    ['tarn_abc', 32],
    ['tarn_abc', 1.5],
    ['tarn_../x', 1],
    ['job', 1],
  ] as const)
    expect(media(job, index)).toMatchObject({ ref: { libraryId: 'a' }, available: false })
})

test('sorts, counts and filters the library, leaving out files in the trash', () => {
  // "soon" can't be parsed, so its time becomes 0 and the row sorts last.
  const { items, folders } = libraryOf(
    [
      record('undated', { updatedAt: 'soon', favorite: true }),
      record('old', { folderId: 'f' }),
      record('gone', { folderId: 'g', trashedAt: '2026-02-02', favorite: true }),
      record('new', { updatedAt: '2026-03-01T00:00:00Z', folderId: 'f' }),
    ],
    [
      { id: 'g', title: 'Zebra' },
      { id: 'f', title: 'Apple' },
    ],
  )
  const ids = (...filter: Parameters<typeof filterLibrary>[1][]) =>
    filter.map(f => filterLibrary(items, f).map(row => row.id))
  expect(folders).toEqual([
    { id: 'f', title: 'Apple', count: 2 },
    { id: 'g', title: 'Zebra', count: 0 },
  ])
  expect(
    ids(
      { kind: 'all' },
      { kind: 'favorites' },
      { kind: 'trash' },
      { kind: 'folder', id: 'f' },
      { kind: 'folder', id: 'g' },
    ),
  ).toEqual([['new', 'old', 'undated'], ['undated'], ['gone'], ['new', 'old'], []])
})
