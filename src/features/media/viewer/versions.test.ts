/*
 * Pins down which openings of a picture share one origin: the thread it is opened from makes no
 * difference, while another project or worktree does.
 */
import { expect, test } from 'vitest'
import type { FileScope } from '@/tarn/conversation/types'
import { originOf } from './versions'

test('a picture has its own edits, wherever it is opened, beside one at the same path of another project', () => {
  const edits = (path: string, scope: FileScope) =>
    originOf([{ file: { id: path, name: path, ref: { path, ...scope } }, meta: { fileId: path } }])
  const own = edits('img/logo.png', { projectId: 'shop' })
  expect(edits('img/logo.png', { projectId: 'shop', threadId: 'chat' })).toBe(own)
  expect(edits('img/logo.png', { projectId: 'blog' })).not.toBe(own)
  expect(edits('img/logo.png', { projectId: 'shop', worktreePath: '/copy' })).not.toBe(own)
  // An absolute path means the same file from whichever project it is opened, so the project must
  // not separate its edits.
  expect(edits('/logo.png', { projectId: 'shop' })).toBe(edits('/logo.png', { projectId: 'blog' }))
})
