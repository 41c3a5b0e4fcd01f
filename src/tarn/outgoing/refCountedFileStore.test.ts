/*
 * Runs the ref-counted store over a plain Set, so that `names()` shows which removals got through.
 */
import { expect, test } from 'vitest'
import { RefCountedFileStore } from './refCountedFileStore'

test('a file is deleted when its message has arrived and nothing displays the file any more', async () => {
  const savedNames = new Set(['photo', 'log'])
  const files = new RefCountedFileStore({
    save: async name => void savedNames.add(name),
    uriOf: async name => (savedNames.has(name) ? `file:${name}` : null),
    remove: async name => void savedNames.delete(name),
    names: async () => [...savedNames],
    sizeOf: async () => 1,
  })
  const closeOne = files.retainFile('photo')
  const closeOther = files.retainFile('photo')
  await files.remove('photo')
  await files.remove('log')
  // The count drops from 2 to 1, so the removal of `photo` stays pending.
  closeOne()
  expect(await files.names()).toEqual(['photo'])
  // Nobody awaits this deletion, but the fake deletes synchronously, so `names()` already reflects
  // it.
  closeOther()
  expect(await files.names()).toEqual([])

  // A file isn't deleted if it has been saved again.
  const close = files.retainFile('photo')
  await files.remove('photo')
  await files.save('photo', 'data:,')
  // Saving canceled the pending removal, so reaching 0 deletes nothing.
  close()
  expect(await files.names()).toEqual(['photo'])
})
