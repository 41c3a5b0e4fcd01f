import { expect, test } from 'vitest'
import { ScriptedComputer } from '../testing/scriptedComputer'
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
  await computer.adapter.request('library.list')
  await sourceOf('f7')
  expect(listRequestCount()).toBe(2)

  items.push({ id: 'new', title: 'b.png', path: '/l/b.png' })
  await sourceOf('new')
  expect(listRequestCount(), 'for a file that the phone has not seen').toBe(3)
  await expect(sourceOf('gone')).rejects.toThrow('no longer in the library')
})
