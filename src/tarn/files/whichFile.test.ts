import { expect, test } from 'vitest'
import { systemClock } from '../clock'
import { whichFiles } from './whichFile'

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
  const asked: string[] = []
  // What is there is told late, what isn't at once.
  const lookFor = async (paths: readonly string[]) => {
    asked.push(...paths)
    const files = paths.map(each => (there.includes(each) ? each : null))
    if (files.some(Boolean)) await new Promise(done => systemClock.after(20, () => done(null)))
    return files
  }
  const others = [{ path: 'Next.js' }, { path: '/shop/src/console.log', named: 'console.log' }]
  expect(await whichFiles([...others, { path, named }], lookFor)).toEqual([null, null, found])
  expect(new Set(asked).size).toBe(asked.length)
})

test('where the computer can’t say whether a file is there, no guess takes its place', async () => {
  const lookFor = async (paths: readonly string[]) => {
    if (paths.includes(written)) throw new Error('The connection dropped.')
    return paths
  }
  await expect(whichFiles([{ path: guess, named: written }], lookFor)).rejects.toThrow('dropped')
})
