/*
 * Runs LastingFiles over an in-memory set of names, so names() shows whether a removal was carried
 * out or only put off.
 */
import { expect, test } from 'vitest'
import { LastingFiles } from './lastingFiles'

test('a file is deleted when its message and the last view of it are gone', async () => {
  const kept = new Set(['photo', 'log'])
  const files = new LastingFiles({
    keep: async name => void kept.add(name),
    uriOf: async name => (kept.has(name) ? `file:${name}` : null),
    remove: async name => void kept.delete(name),
    names: async () => [...kept],
  })
  const closeOne = files.show('photo')
  const closeOther = files.show('photo')
  await files.remove('photo')
  // Nobody shows 'log', so it goes at once; 'photo', shown twice, is only marked.
  await files.remove('log')
  closeOne()
  expect(await files.names()).toEqual(['photo'])
  closeOther()
  expect(await files.names()).toEqual([])

  // One that is wanted again stays.
  const close = files.show('photo')
  await files.remove('photo')
  // Keeping clears the mark, so close() finds nothing to delete.
  await files.keep('photo', 'data:,')
  close()
  expect(await files.names()).toEqual(['photo'])
})
