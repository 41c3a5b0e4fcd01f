/*
 * Checks how files are deduplicated and grouped by origin, and how size and type become one line
 * of text. Both tests build entries with `file`, and the first wraps them in turn items.
 */
import { expect, test } from 'vitest'
import type { FileEntry, TurnItem } from '@/tarn/conversation/conversationTypes'
import { collectChatFiles, formatFileSizeAndType } from './chatFiles'

const file = (id: string, fields: Partial<FileEntry> = {}): FileEntry => ({
  id,
  name: 'a.txt',
  ref: { attachmentId: id },
  ...fields,
})
/**
 * With `own` false, the spread adds nothing, so the item has no `own` key at all.
 */
const files = (own: boolean, ...list: FileEntry[]): TurnItem => ({
  type: 'files',
  id: 'f',
  files: list,
  ...(own && { own }),
})

test('lists each file once per group', () => {
  // Without an id, the path identifies a file, and without a path its name does. The keys are
  // 'path:/a', 'path:/b' and 'a.txt', so all three stay apart.
  const nameless = [file('', { ref: { path: '/a' } }), file('', { ref: { path: '/b' } }), file('')]
  const media = (status: 'ready' | 'pending') => ({
    type: 'media' as const,
    id: 'm',
    media: [{ id: 'made', kind: 'image' as const, sourceId: '', status, file: file('made') }],
  })
  const clip = { id: 'video:1', kind: 'video', sourceId: '', status: 'ready', isNamed: true } as const
  const items = [
    files(true, file('1'), file('2')),
    files(true, file('1')),
    media('pending'),
    media('ready'),
    media('ready'),
    files(false, file('1'), ...nameless, ...nameless),
    {
      type: 'media' as const,
      id: 'n',
      media: [{ ...clip, file: file('/me/holiday.mp4') }],
    },
  ]
  // File '1' is expected in two groups, because duplicates are dropped only within a group.
  const { uploaded, media: generatedMedia, received } = collectChatFiles([{ id: 't', copyText: '', items }])
  expect(uploaded.map(({ id }) => id)).toEqual(['1', '2'])
  expect(generatedMedia.map(({ id }) => id)).toEqual(['made'])
  expect(received).toEqual([file('1'), ...nameless, file('/me/holiday.mp4')])
})

// The unit is chosen before rounding: 1,048,575 bytes are still below 1 MB, so they round up to
// 1024 KB.
test.each([
  [undefined, 'text/plain'],
  [0, 'text/plain'],
  [512, '512 B · text/plain'],
  [1536, '2 KB · text/plain'],
  [1_048_575, '1024 KB · text/plain'],
  [1_048_576, '1.0 MB · text/plain'],
])('the details of a file with %s bytes are "%s"', (size, details) => {
  expect(
    formatFileSizeAndType(file('1', { mimeType: 'text/plain', ...(size !== undefined && { size }) })),
  ).toBe(details)
})
