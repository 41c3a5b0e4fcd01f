/*
 * Checks how the address of a picture is turned into a source, and that displaying and opening
 * agree on it. The tables go from addresses that have a source, through relative paths, to
 * addresses that must lead nowhere. The last test compares `pictureFile` with `pictureSource`,
 * because the viewer uses the first and the page the second.
 */
import { expect, test } from 'vitest'
import { pictureFile, pictureSource } from './pictureSource'

const scope = { projectId: 'p', threadId: 't' }
const asset = (mediaAssetPath: string) => ({ from: 'computer', ref: { mediaAssetPath } })
/**
 * The path appears twice: in `ref` after it is resolved against the folder, and beside it as
 * written. Without a folder, both are equal.
 */
const file = (path: string) => ({ from: 'computer', ref: { path, ...scope }, path })

// Similar addresses differ on purpose: "?raw=true" is cut off, but "Why?.png" keeps its question
// mark, and "/apiary" isn't reserved, because "api" must end there.
test.each([
  ['HTTPS://a.io/b.png', { from: 'web', uri: 'HTTPS://a.io/b.png' }],
  ['data:image/png;base64,AA', { from: 'data', uri: 'data:image/png;base64,AA' }],
  [' /api/tarn/media/assets/tarn_a-1/0 ', asset('/api/tarn/media/assets/tarn_a-1/0')],
  ['/api/local-image?path=/tmp/../a.png', asset('/api/local-image?path=/tmp/../a.png')],
  ['/attachments/a%20b.png', { from: 'computer', ref: { attachmentId: 'a b.png' } }],
  [
    '/api/thread-output?threadId=worker&file=out/a.png',
    { from: 'computer', ref: { path: 'out/a.png', threadId: 'worker' } },
  ],
  ['dir/my%20pic.png', file('dir/my pic.png')],
  ['file:///tmp/a.png#L3', file('/tmp/a.png')],
  ['docs/a.png?raw=true', file('docs/a.png')],
  ['Why?.png', file('Why?.png')],
  ['/apiary/a.png', file('/apiary/a.png')],
])('%s is the address of a picture', (src, source) => {
  expect(pictureSource(src, scope)).toEqual(source)
})

test.each([
  ['a.png', 'docs/a.png'],
  ['./a.png', 'docs/a.png'],
  ['../pictures/a.png', 'pictures/a.png'],
  ['../../a.png', '../a.png'],
  ['/tmp/a.png', '/tmp/a.png'],
  ['~/a.png', '~/a.png'],
])('in a text from the folder "docs", %s refers to %s', (src, path) => {
  // The source also has the unresolved `path`, so only a part of it is compared.
  const source = { from: 'computer', ref: { path, projectId: 'p' } }
  expect(pictureSource(src, { projectId: 'p', folder: 'docs' })).toMatchObject(source)
})

// Reserved paths are tested after decoding: "/%61pi/auth/logout" becomes "/api/auth/logout" and is
// refused. The single space is trimmed to an empty path.
test.each([
  '/api/tarn/media/assets/../../auth/logout',
  '/api/tarn/media/assets/tarn_a/%2e%2e/%2e%2e/x',
  '/api/tarn/media/assets/tarn_a/0?next=1',
  '/api/local-image/../auth/session',
  '/api/local-imagery?path=a',
  '/api/local-image?path=%2F%2Fstranger.io%2Fa.png',
  '/api/local-image?path=a.png&cwd=//stranger.io/a',
  '/api/local-image?grant=1&path=a.png&path=%5c%5cstranger.io%5ca.png%zz',
  '/api/local-image?path=%252F%252Fstranger.io/a.png',
  '/api/local-image?path=+%5C%5C%3F%5CUNC%5Cstranger.io%5Ca.png',
  '/api/local-image?path=file%3A%2F%2Fstranger.io%2Fa.png',
  '/api/local-image?path=file:////stranger.io/a.png',
  '/api/auth/logout',
  '/attachments/../api/auth/logout',
  '/attachments/..',
  '/attachments/%2e%2e%2fapi',
  '/attachments/%252e%252e',
  '/%61pi/auth/logout',
  'file:///api/tarn/media/assets/../../auth/logout',
  'file://localhost/%61pi/auth/logout',
  ' ',
])('%s gives no access to the computer', src => {
  expect(pictureSource(src, scope)).toEqual({ from: 'nowhere' })
  expect(pictureFile(src, 'x', scope)).toBeNull()
})

test('a picture is opened from the same source that it is displayed from', () => {
  for (const src of ['/attachments/a', 'b.png', '/api/tarn/media/assets/tarn_a/0']) {
    expect(pictureFile(src, '', scope)?.ref).toEqual(Object(pictureSource(src, scope)).ref)
  }
  // The name comes from the `file` parameter, not from the route "thread-output".
  expect(pictureFile('/api/thread-output?threadId=t&file=out/a.png', '', null)?.name).toBe('a.png')
  expect(pictureFile('x/b.png', '', null)).toEqual({
    id: 'x/b.png',
    name: 'b.png',
    ref: { path: 'x/b.png' },
  })
})
