/*
 * Passes a text file's ref through `baseForRelativePaths` and then `pictureSource`, and checks
 * that the picture's ref has the resolved path and keeps the project and chat ids.
 */
import { expect, test } from 'vitest'
import { pictureSource } from '@/features/markdown/pictures/pictureSource'
import { baseForRelativePaths } from './baseForRelativePaths'

test.each([
  ['README.md', 'img/a.png'],
  ['docs/guide.md', 'docs/img/a.png'],
  ['/home/mia/notes/trip.md', '/home/mia/notes/img/a.png'],
])('pictures in %s are loaded relative to its folder, even outside of the project', (path, picture) => {
  const ref = { path, projectId: 'p', threadId: 't' }
  expect(pictureSource('img/a.png', baseForRelativePaths(ref))).toMatchObject({
    ref: { ...ref, path: picture },
  })
})
