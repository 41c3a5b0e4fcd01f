// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { button, connection, leave, press, read } from '@/features/transcript/testing/reader'
import { referencedFiles } from '@/tarn/files/mentions'
import { afterPaint } from '@/ui/activity/afterPaint'
import { FileCards } from './FileCards'

/**
 * Checks, through rendered cards, which file names in a reply get a card and when. Each test turns
 * a reply into file entries with `referencedFiles`, renders them with `FileCards` and plays the
 * computer by replacing `connection.command`. Cards are looked up by name with `button`, and
 * `leave` runs after each test. `push` is hoisted because the `expo-router` mock needs it while
 * the imports are still loading.
 */
const push = vi.hoisted(() => vi.fn())
vi.mock('expo-router', () => ({ router: { push }, usePathname: () => '/' }))
afterEach(leave)

/**
 * `guesses[i]` belongs to `paths[i]`. Other commands arrive without `paths`, and the mocks answer
 * those with a size.
 */
type Question = { paths: string[]; guesses: string[] }

test('a reply shows cards for the files that it names, not for what only reads like one', async () => {
  const asked: string[] = []
  const there = new Set(['rota.csv', '/shop/src/b.ts', '/shop/src/a.ts'])
  let tell = () => {}
  // Holds back every lookup answer until `tell` is called, so that the cards can be checked before
  // and after it. The executor runs at once, so `tell` is already the real resolver below.
  const looking = new Promise<void>(done => {
    tell = done
  })
  vi.spyOn(connection, 'command').mockImplementation((async (_: string, { paths, guesses }: Question) => {
    if (!paths) return { size: 1 }
    asked.push(...paths)
    await looking
    // The name as written comes first, then its guess: "b.ts" isn't in `there`, but
    // "/shop/src/b.ts" is. For gone.ts neither is, which gives null.
    return { paths: paths.map((path, i) => [path, guesses[i]].find(each => there.has(each ?? '')) ?? null) }
  }) as never)
  const knownAbsolutePaths = ['/shop/src', '/shop/src/a.ts', '/shop/src/gone.ts']
  const reply = 'Next.js runs without console.log: rota.csv, b.ts and a.ts. I deleted gone.ts.'
  await read(<FileCards files={referencedFiles(reply, { projectId: 'shop', knownAbsolutePaths })} />)
  // What the agent has touched is a file until the computer says otherwise.
  expect(['Next.js', 'rota.csv', 'a.ts'].map(name => button(name) !== undefined)).toEqual([
    false,
    false,
    true,
  ])
  await act(async () => tell())
  for (const name of ['Next.js', 'console.log', 'gone.ts']) expect(button(name), name).toBeUndefined()
  for (const name of ['rota.csv', 'b.ts', 'a.ts']) await press(name)
  const opened = push.mock.calls.map(([{ params }]) => JSON.parse(params.media).ref.path)
  expect(opened).toEqual(['rota.csv', '/shop/src/b.ts', '/shop/src/a.ts'])
  expect(new Set(asked).size).toBe(asked.length)
})

test('a file that the agent makes a moment later gets its card when the reply is seen again', async () => {
  const there = new Set<string>()
  vi.spyOn(connection, 'command').mockImplementation((async (_: string, { paths }: Question) =>
    paths ? { paths: paths.map(path => (there.has(path) ? path : null)) } : { size: 1 }) as never)
  const files = referencedFiles('I will write later.md.', {
    projectId: 'shop',
    knownAbsolutePaths: ['/shop'],
  })
  await read(<FileCards files={files} />)
  expect(button('later.md')).toBeUndefined()
  there.add('later.md')
  // Takes the cards away, so that the next call mounts them anew. A mount is what asks again about
  // a name that wasn't found.
  await read(null)
  await read(<FileCards files={files} />)
  expect(button('later.md')).toBeDefined()
})

test('after a new start the files are there before the computer answers, and no half sentence is', async () => {
  const command = vi.spyOn(connection, 'command')
  const answer = async (_: string, { paths }: Question) =>
    paths ? { paths: paths.map(path => (path === 'sensor.ts' ? path : null)) } : { size: 1 }
  command.mockImplementation(answer as never)
  const reply = 'The client/server split is in sensor.ts.'
  const files = referencedFiles(reply, { projectId: 'shop', knownAbsolutePaths: ['/shop'] })
  const cards = () => files.filter(({ name }) => button(name)).map(({ name }) => name)
  await read(<FileCards files={files} />)
  expect(cards()).toEqual(['sensor.ts'])
  // Found paths are stored in an `afterPaint` callback, so wait for one before leaving.
  await act(() => new Promise<void>(done => void afterPaint(done)))
  leave()
  Object.assign(connection, { era: {} })
  // This never settles, so a card shown from here on can't come from a new answer.
  command.mockImplementation(() => new Promise<never>(() => {}))
  await read(<FileCards files={files} />)
  expect(files).toHaveLength(2)
  expect(cards()).toEqual(['sensor.ts'])
})
