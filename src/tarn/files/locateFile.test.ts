/*
 * Checks the order in which `locateFile` tries its two paths, with a fake lookup over a list of
 * existing paths in place of a disk. The written path wins, the guessed one is tried only after a
 * null, and an error from the first lookup ends the search.
 */
import { expect, test } from 'vitest'
import { locateFile } from './locateFile'

const writtenPath = 'out/rota.csv'
const guessedPath = '/shop/src/out/rota.csv'

// Rows without `named` rely on its default, `path`: both are then equal, so a miss returns null
// without a second lookup.
test.each<[string, named: string | undefined, path: string, there: string[], string | null]>([
  ['a file at the written path', writtenPath, guessedPath, [writtenPath], writtenPath],
  [
    'the file at the written path even if the guessed one exists, too',
    writtenPath,
    guessedPath,
    [writtenPath, guessedPath],
    writtenPath,
  ],
  ['a file at the guessed path', writtenPath, guessedPath, [guessedPath], guessedPath],
  ['nothing if neither path exists', writtenPath, guessedPath, ['/shop/rota.csv'], null],
  ['a file at an absolute path', undefined, guessedPath, [guessedPath], guessedPath],
  ['nothing if an absolute path no longer exists', undefined, guessedPath, [writtenPath], null],
])('finds %s', async (_, named, path, existingPaths, expected) => {
  const findAt = async (each: string) => {
    // Respond later for files that exist than for missing ones, so that a race would return the wrong file.
    if (existingPaths.includes(each)) await new Promise(done => setTimeout(done, 5))
    return existingPaths.includes(each) ? each : null
  }
  expect(await locateFile({ path, named }, findAt)).toBe(expected)
})

test('doesn’t fall back to the guess if the computer can’t check the written path', async () => {
  // This lookup finds any other path, so a fallback would resolve to the guess instead of
  // rejecting.
  const findAt = async (path: string) => {
    if (path === writtenPath) throw new Error('The connection dropped.')
    return path
  }
  await expect(locateFile({ path: guessedPath, named: writtenPath }, findAt)).rejects.toThrow('dropped')
})
