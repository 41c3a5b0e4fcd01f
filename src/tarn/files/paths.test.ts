/*
 * Pins how POSIX, drive-letter and UNC paths are shortened, classified and picked out of plain
 * text, with edge cases such as quotes, trailing separators and percent-encoding.
 */
import { expect, test } from 'vitest'
import {
  baseName,
  compactPath,
  extractAbsolutePathsFromText,
  isAbsolutePath,
  isNetworkPathOutsideProject,
} from './paths'

test.each([
  ['dir/sub/', 'sub', 'dir/sub'],
  ['/', '/', ''],
  ['/etc', 'etc', '/etc'],
  ["'/a/b/c/'", "'", 'b/c'],
  ['C:\\x\\a.txt', 'a.txt', 'x/a.txt'],
  ['notes.md', 'notes.md', 'notes.md'],
])('the base name of %s is %s, and its short form is %s', (path, name, short) => {
  // The quoted row ends in a quote, not a separator, so `baseName` returns just that quote.
  // `compactPath` removes quotes first and gets b/c.
  expect(baseName(path)).toBe(name)
  expect(compactPath(path)).toBe(short)
})

test('absolute paths start with a slash, a drive letter or a network share', () => {
  expect(['/a', 'c:/a', 'C:\\a', '\\\\host\\a'].every(isAbsolutePath)).toBe(true)
  expect(['a/b', './a', 'c:a', ''].some(isAbsolutePath)).toBe(false)
})

test('a path may name a network host only if the project folder on that host contains it', () => {
  const share = '//office/papers'
  // `%252F%2fx/a%z` decodes to `%2F/x/a%z`, then to `//x/a%z`, which matches. The invalid `%z`
  // stays.
  expect(
    [
      '//x/a',
      '\\\\x\\a',
      '/\\x/a',
      ' //x/a',
      '\\??\\UNC\\x\\a',
      'file://x/a',
      '%252F%2fx/a%z',
      '//office/other/a',
    ].every(path => isNetworkPathOutsideProject(path, share)),
  ).toBe(true)
  expect(
    ['/a//b', 'a', 'file:///a/b', '//office/papers/a', '\\\\office\\papers\\a'].some(path =>
      isNetworkPathOutsideProject(path, share),
    ),
  ).toBe(false)
})

// Under a first folder that isn't a listed root, a path needs three segments, so /a/b is skipped.
// Drive paths come first because their pattern runs first.
test.each([
  ['see /Users/me/proj/out.mp4.', ['/Users/me/proj/out.mp4']],
  ['https://example.org/home/me/a.txt and x/tmp/y', []],
  ['/a/b then /a/b/c', ['/a/b/c']],
  ['wrote /tmp/a and C:\\work\\a.txt, twice: /tmp/a', ['C:\\work\\a.txt', '/tmp/a']],
  ['file:///tmp/a', []],
  ['写入 /srv/www/index.html。', ['/srv/www/index.html']],
])('finds the paths in %s', (text, paths) => {
  expect(extractAbsolutePathsFromText(text)).toEqual(paths)
})
