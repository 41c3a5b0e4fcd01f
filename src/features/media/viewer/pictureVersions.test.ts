/*
 * Checks which parts of a file reference make two images count as the same one.
 */
import { expect, test } from 'vitest'
import type { FileScope } from '@/tarn/conversation/conversationTypes'
import { originalPictureId } from './pictureVersions'

test("an image has the same edits wherever it is opened, but not those of another project's image with the same path", () => {
  // Without a `jobId` in `meta`, the id comes from `uniquePictureId`.
  const idOf = (path: string, scope: FileScope) =>
    originalPictureId([{ file: { id: path, name: path, ref: { path, ...scope } }, meta: { fileId: path } }])
  const shopLogo = idOf('img/logo.png', { projectId: 'shop' })
  // The thread isn't part of the id.
  expect(idOf('img/logo.png', { projectId: 'shop', threadId: 'chat' })).toBe(shopLogo)
  expect(idOf('img/logo.png', { projectId: 'blog' })).not.toBe(shopLogo)
  expect(idOf('img/logo.png', { projectId: 'shop', worktreePath: '/copy' })).not.toBe(shopLogo)
  // An absolute path identifies the file by itself, so the project is ignored.
  expect(idOf('/logo.png', { projectId: 'shop' })).toBe(idOf('/logo.png', { projectId: 'blog' }))
})
