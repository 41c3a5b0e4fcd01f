/*
 * Exercises the file check's batching, caching and retries against mocked resolvers. Results are
 * cached per turn key in a map that the whole module shares, so each test uses a key of its own
 * and starts with nothing known.
 */
import { expect, test, vi } from 'vitest'
import { createFileCheck } from './createFileCheck'

test('checks names in batches of up to 50, and each name only once', async () => {
  const resolve = vi.fn(async (paths: readonly string[]) =>
    paths.map(path => (path === 'gone' ? null : `/home/${path}`)),
  )
  const check = createFileCheck('place 1', resolve)
  const names = Array.from({ length: 59 }, (_, i) => `file-${i}`)
  const resolvedPaths = await Promise.all([...names, 'gone', 'gone', 'file-1'].map(check))
  // 59 files and `gone` make 60 different names, hence 50 and 10. The repeated `gone` and `file-1`
  // join the requests that are already pending.
  expect(resolve.mock.calls.map(([paths]) => paths.length)).toEqual([50, 10])
  expect([resolvedPaths[58], resolvedPaths[59], resolvedPaths.at(-1)]).toEqual([
    '/home/file-58',
    null,
    '/home/file-1',
  ])
  // `peek` tells a name known to be missing (null) from one never asked about (undefined).
  expect([check.peek('file-58'), check.peek('gone'), check.peek('new')]).toEqual([
    '/home/file-58',
    null,
    undefined,
  ])
  // A second check with the same turn key reads the shared cache, so the count stays at 2.
  await createFileCheck('place 1', resolve)('file-3')
  expect(resolve).toHaveBeenCalledTimes(2)
})

test('names that come up during a request are sent together in the next one', async () => {
  const answers: ((paths: string[]) => void)[] = []
  const resolve = vi.fn((_: readonly string[]) => new Promise<string[]>(answer => answers.push(answer)))
  const check = createFileCheck('place 4', resolve)
  for (const name of ['a', 'b', 'c']) {
    void check(name)
    // Lets the batch with `a` leave before `b` is asked for.
    await Promise.resolve()
  }
  expect(resolve.mock.calls).toEqual([[['a']]])
  answers[0]!(['/home/a'])
  await vi.waitFor(() => expect(resolve.mock.calls).toEqual([[['a']], [['b', 'c']]]))
})

test('the result of a failed request is not cached', async () => {
  const resolve = vi.fn().mockRejectedValueOnce(new Error('offline')).mockResolvedValue(['/home/a'])
  const check = createFileCheck('place 2', resolve)
  expect([await check('a'), check.peek('a'), await check('a')]).toEqual([null, undefined, '/home/a'])
})

test('a file that an agent mentions before creating it is found when it is mentioned again', async () => {
  vi.useFakeTimers()
  const resolve = vi.fn().mockResolvedValueOnce([null]).mockResolvedValue(['/home/a'])
  const check = createFileCheck('place 3', resolve)
  expect([await check('a'), await check('a'), check.peek('a')]).toEqual([null, null, null])
  // A miss is cached for less than 1000 ms, so at exactly 1000 it is asked again.
  vi.advanceTimersByTime(1000)
  expect([await check('a'), check.peek('a')]).toEqual(['/home/a', '/home/a'])
  vi.useRealTimers()
})
