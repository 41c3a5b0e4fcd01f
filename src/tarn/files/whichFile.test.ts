import { expect, test } from 'vitest'
import { whichFile } from './whichFile'

const written = 'out/rota.csv'
const guess = '/shop/src/out/rota.csv'

test.each<[string, named: string | undefined, path: string, there: string[], string | null]>([
  ['as it is written', written, guess, [written], written],
  ['as it is written, though the guess is there too', written, guess, [written, guess], written],
  ['where it was guessed', written, guess, [guess], guess],
  ['nowhere', written, guess, ['/shop/rota.csv'], null],
  ['where a whole path says', undefined, guess, [guess], guess],
  ['no longer at its whole path', undefined, guess, [written], null],
])('a file lies %s', async (_, named, path, there, found) => {
  // Because a hit answers after a miss, taking whichever answer comes first would fail the rows
  // where only one place has the file.
  const lookFor = async (each: string) => {
    // What is there is told late, what isn't at once.
    if (there.includes(each)) await new Promise(done => setTimeout(done, 5))
    return there.includes(each) ? each : null
  }
  expect(await whichFile({ path, named }, lookFor)).toBe(found)
})

test('where the computer can’t say whether a file is there, no guess takes its place', async () => {
  const lookFor = async (path: string) => {
    // The guess would be found here, so the call rejects only if this error is passed on rather
    // than treated as a missing file.
    if (path === written) throw new Error('The connection dropped.')
    return path
  }
  await expect(whichFile({ path: guess, named: written }, lookFor)).rejects.toThrow('dropped')
})
