// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import {
  connection,
  findButton,
  pressButton,
  renderRows,
  unmount,
} from '@/features/transcript/testing/renderRows'
import { referencedFiles } from '@/tarn/files/referencedFiles'
import { afterPaint } from '@/ui/activity/afterPaint'
import { FileCards } from './FileCards'

/**
 * Covers the life of a file card in three stages: while the lookup is pending and once it is
 * answered, when a missing file appears later, and after a restart. The tests share one pattern: a
 * mocked `connection.command` decides which paths exist, `renderRows` shows `FileCards` for the
 * files parsed from a reply, and `findButton` tells whether a card is there. The router mock
 * records what a pressed card opens.
 */
const push = vi.hoisted(() => vi.fn())
vi.mock('expo-router', () => ({ router: { push }, usePathname: () => '/' }))
afterEach(unmount)

/**
 * Both lists have the same order: the guess at an index is the fallback for the path at that
 * index.
 */
type ResolveParams = { paths: string[]; guesses: string[] }

test('shows cards for the files that a reply mentions, but not for words that only look like file names', async () => {
  const requestedPaths: string[] = []
  const existingPaths = new Set(['rota.csv', '/shop/src/b.ts', '/shop/src/a.ts'])
  let respond = () => {}
  // Keeps the lookup pending until `respond` is called. Without this, the state before the
  // response couldn't be observed.
  const responseSent = new Promise<void>(done => {
    respond = done
  })
  vi.spyOn(connection, 'command').mockImplementation((async (
    _: string,
    { paths, guesses }: ResolveParams,
  ) => {
    // Requests that aren't path lookups have no `paths`. They get a size at once and aren't
    // counted or delayed.
    if (!paths) return { size: 1 }
    requestedPaths.push(...paths)
    await responseSent
    return {
      paths: paths.map((path, i) => [path, guesses[i]].find(each => existingPaths.has(each ?? '')) ?? null),
    }
  }) as never)
  const knownAbsolutePaths = ['/shop/src', '/shop/src/a.ts', '/shop/src/gone.ts']
  const reply = 'Next.js runs without console.log: rota.csv, b.ts and a.ts. I deleted gone.ts.'
  await renderRows(<FileCards files={referencedFiles(reply, { projectId: 'shop', knownAbsolutePaths })} />)
  // A file that the agent has worked on counts as existing until the computer reports otherwise.
  expect(['Next.js', 'rota.csv', 'a.ts'].map(name => findButton(name) !== undefined)).toEqual([
    false,
    false,
    true,
  ])
  // Inside `act`, so that the updates caused by the response are rendered before the next check.
  await act(async () => respond())
  for (const name of ['Next.js', 'console.log', 'gone.ts']) expect(findButton(name), name).toBeUndefined()
  for (const name of ['rota.csv', 'b.ts', 'a.ts']) await pressButton(name)
  const opened = push.mock.calls.map(([{ params }]) => JSON.parse(params.media).ref.path)
  expect(opened).toEqual(['rota.csv', '/shop/src/b.ts', '/shop/src/a.ts'])
  // A set drops duplicates, so equal sizes mean that no path was requested twice.
  expect(new Set(requestedPaths).size).toBe(requestedPaths.length)
})

test("a file that didn't exist yet gets its card when the reply is shown again", async () => {
  const existingPaths = new Set<string>()
  vi.spyOn(connection, 'command').mockImplementation((async (_: string, { paths }: ResolveParams) =>
    paths ? { paths: paths.map(path => (existingPaths.has(path) ? path : null)) } : { size: 1 }) as never)
  const files = referencedFiles('I will write later.md.', {
    projectId: 'shop',
    knownAbsolutePaths: ['/shop'],
  })
  await renderRows(<FileCards files={files} />)
  expect(findButton('later.md')).toBeUndefined()
  existingPaths.add('later.md')
  // Rendering the same files again without unmounting wouldn't restart the lookup, because the
  // references are unchanged. After a new mount, a cached null is requested again.
  await renderRows(null)
  await renderRows(<FileCards files={files} />)
  expect(findButton('later.md')).toBeDefined()
})

test('after a restart, cards are visible before the computer responds, and "client/server" still has none', async () => {
  const command = vi.spyOn(connection, 'command')
  const answer = async (_: string, { paths }: ResolveParams) =>
    paths ? { paths: paths.map(path => (path === 'sensor.ts' ? path : null)) } : { size: 1 }
  command.mockImplementation(answer as never)
  const reply = 'The client/server split is in sensor.ts.'
  const files = referencedFiles(reply, { projectId: 'shop', knownAbsolutePaths: ['/shop'] })
  const visibleCards = () => files.filter(({ name }) => findButton(name)).map(({ name }) => name)
  await renderRows(<FileCards files={files} />)
  expect(visibleCards()).toEqual(['sensor.ts'])
  // The resolved paths are written to the phone's store only after a paint. Unmounting earlier
  // could leave nothing to restore.
  await act(() => new Promise<void>(done => void afterPaint(done)))
  unmount()
  // A new `era` object plays the restart, after which the paths have to come from the store.
  Object.assign(connection, { era: {} })
  command.mockImplementation(() => new Promise<never>(() => {}))
  await renderRows(<FileCards files={files} />)
  // Proves that "client/server" was parsed as a candidate too, so its missing card is due to the
  // lookup. Its null result isn't stored, so it stays hidden after the restart.
  expect(files).toHaveLength(2)
  expect(visibleCards()).toEqual(['sensor.ts'])
})
