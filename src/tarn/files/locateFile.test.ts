import { expect, test } from 'vitest'
import { locateFile } from './locateFile'

const writtenPath = 'out/rota.csv'
const guessedPath = '/shop/src/out/rota.csv'

test.each<[string, named: string | undefined, path: string, there: string[], string | null]>([
  ['as it is written', writtenPath, guessedPath, [writtenPath], writtenPath],
  [
    'as it is written, though the guess is there too',
    writtenPath,
    guessedPath,
    [writtenPath, guessedPath],
    writtenPath,
  ],
  ['where it was guessed', writtenPath, guessedPath, [guessedPath], guessedPath],
  ['nowhere', writtenPath, guessedPath, ['/shop/rota.csv'], null],
  ['where a whole path says', undefined, guessedPath, [guessedPath], guessedPath],
  ['no longer at its whole path', undefined, guessedPath, [writtenPath], null],
])('a file lies %s', async (_, named, path, there, found) => {
  const lookFor = async (each: string) => {
    // What is there is told late, what isn't at once.
    if (there.includes(each)) await new Promise(done => setTimeout(done, 5))
    return there.includes(each) ? each : null
  }
  expect(await locateFile({ path, named }, lookFor)).toBe(found)
})

test('where the computer can’t say whether a file is there, no guess takes its place', async () => {
  const lookFor = async (path: string) => {
    if (path === writtenPath) throw new Error('The connection dropped.')
    return path
  }
  await expect(locateFile({ path: guessedPath, named: writtenPath }, lookFor)).rejects.toThrow('dropped')
})
