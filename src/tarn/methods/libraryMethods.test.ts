/*
 * Checks how file lookups share the cached library, by counting the `library.list` requests that
 * reach a scripted computer. Each test creates its own computer, and since the cache is kept per
 * computer, it starts empty.
 */
import { expect, test } from 'vitest'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { recordOrEmpty } from '../tools/payloadValues'
import { libraryModule } from './libraryMethods'
import { mediaModule } from './mediaFileMethods'

const items = Array.from({ length: 300 }, (_, index) => ({
  id: `f${index}`,
  title: 'a.png',
  path: `/l/${index}.png`,
}))

test('requests the library once, however many of its files are shown', async () => {
  const computer = new ScriptedComputer([libraryModule, mediaModule])
  computer.link.respond('library.list', () => ({ items, folders: [] }))
  computer.link.respond('projects.createLocalFilePreviewGrant', () => ({ grant: 'g' }))
  const sourceOf = (libraryId: string) => computer.adapter.request('media.source', { ref: { libraryId } })
  const listRequestCount = () => computer.link.requests.filter(({ tag }) => tag === 'library.list').length

  await Promise.all(items.map(({ id }) => sourceOf(id)))
  expect(listRequestCount()).toBe(1)
  // An explicit list request is sent even when the cache is filled, so it accounts for the second
  // request; `f7` then comes from the cache.
  await computer.adapter.request('library.list')
  await sourceOf('f7')
  expect(listRequestCount()).toBe(2)

  // The responder returns this same array, so the next response includes the new file while the
  // cache still lacks it.
  items.push({ id: 'new', title: 'b.png', path: '/l/b.png' })
  await sourceOf('new')
  expect(listRequestCount(), 'for a file that the phone has not seen').toBe(3)
  await expect(sourceOf('gone')).rejects.toThrow('no longer in the library')
})

test('finds a file while a list of only the delivered files is loading', async () => {
  const computer = new ScriptedComputer([libraryModule, mediaModule])
  // The delivered list is empty, so a lookup that waited for it instead of requesting the complete
  // library would fail with `saved` not found.
  computer.link.respond('library.list', payload => ({
    items: recordOrEmpty(payload).deliveredOnly ? [] : [{ id: 'saved', path: '/l/saved.png' }],
  }))
  computer.link.respond('projects.createLocalFilePreviewGrant', () => ({ grant: 'g' }))
  const deliveredFiles = computer.adapter.request('library.list', { deliveredOnly: true })
  const source = computer.adapter.request('media.source', { ref: { libraryId: 'saved' } })
  expect(await source).toMatchObject({ uri: expect.stringContaining('saved.png') })
  await deliveredFiles
})
