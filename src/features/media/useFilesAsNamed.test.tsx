// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { button, connection, leave, press, read } from '@/features/transcript/testing/reader'
import { referencedFiles } from '@/tarn/files/mentions'
import { FileCards } from './FileCards'

const push = vi.hoisted(() => vi.fn())
vi.mock('expo-router', () => ({ router: { push }, usePathname: () => '/' }))
afterEach(leave)

test('a file card opens what lies where the agent works, though the agent has only searched another folder', async () => {
  // Only `rota.csv` is found. The null for the other two leaves them at their guessed paths in
  // `/shop/src`. Methods other than `project.resolveFiles` get false.
  const answer = async (method: string, { paths }: { paths: string[] }) =>
    method === 'project.resolveFiles' && { paths: paths.map(path => (path === 'rota.csv' ? path : null)) }
  vi.spyOn(connection, 'command').mockImplementation(answer as never)
  const knownAbsolutePaths = ['/shop/src', '/shop/src/a.ts']
  const files = referencedFiles('See rota.csv, b.ts and a.ts', { projectId: 'shop', knownAbsolutePaths })
  await read(<FileCards files={files} />)
  for (const name of ['rota.csv', 'b.ts', 'a.ts']) await press(name)
  const opened = push.mock.calls.map(([{ params }]) => JSON.parse(params.media).ref.path)
  expect(opened).toEqual(['rota.csv', '/shop/src/b.ts', '/shop/src/a.ts'])
})

test('a card stays while the computer looks where its file lies, and goes where there is none', async () => {
  let tell = () => {}
  // Holds back the answer about the paths until `tell` is called, so the cards can be checked
  // while the search is under way.
  const looking = new Promise<void>(done => {
    tell = done
  })
  vi.spyOn(connection, 'command').mockImplementation((async (method: string, asked: never) => {
    if (method === 'media.info') {
      const { path } = (asked as { ref: { path: string } }).ref
      // A file at its guessed path is missing, while one at its resolved path exists. So
      // `gone.xlsx`, which isn't resolved, loses its card, and `film.mp4` keeps it.
      return path.startsWith('/shop/src/') ? { missing: true } : { size: 1 }
    }
    await looking
    const { paths } = asked as { paths: string[] }
    // Answers at most 50 paths, as `MOST_PATHS` expects. The 61 names therefore need two requests,
    // of 50 and 11.
    return { paths: paths.slice(0, 50).map(path => (path === 'gone.xlsx' ? null : path)) }
  }) as never)
  const names = ['gone.xlsx', 'film.mp4', ...Array.from({ length: 59 }, (_, i) => `${i}.xlsx`)]
  await read(<FileCards files={referencedFiles(names.join(' , '), { knownAbsolutePaths: ['/shop/src'] })} />)
  expect(button('gone.xlsx')).toBeDefined()
  expect(button('film.mp4')).toBeDefined()
  // Five of the 61 cards are shown, which leaves 56. Once `gone.xlsx` is dropped, 60 remain and
  // the button counts 55.
  expect(button('Show 56 more')).toBeDefined()
  // `act` lets React apply the updates that follow the answer before the cards are checked again.
  await act(async () => tell())
  expect(button('gone.xlsx')).toBeUndefined()
  expect(button('film.mp4')).toBeDefined()
  expect(button('Show 55 more')).toBeDefined()
})
