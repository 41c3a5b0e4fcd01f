/*
 * Pins down how a file reference written in a chat becomes a path, a line and route parameters.
 * The first table covers the split into path and line, on which link parsing and target parsing
 * both build. Later cases add known paths and the current chat's scope, ending with the complete
 * route parameters. The functions are called with literal input and share no state, so the cases
 * can run in any order.
 */
import { expect, test } from 'vitest'
import {
  fileOpenRouteParams,
  parseFileOpenTarget,
  parseThreadOutputLink,
  resolveKnownAbsolutePath,
} from './fileToOpen'
import { stripPathPosition } from './localPaths'

// `toEqual` ignores undefined properties, so an undefined line here matches a result without
// `line`. In "C#/main.cs:12-20#L7" the anchor sets 7 first; ":12-20" is still cut off but can't
// replace it.
test.each([
  ['src/app.py:12:5', 'src/app.py', 12],
  ['src/app.py:12-20', 'src/app.py', 12],
  ['src/app.py:12:5-20:1', 'src/app.py', 12],
  ['2026-2027/plan-3-4.md', '2026-2027/plan-3-4.md', undefined],
  ['C#/main.cs:12-20#L7', 'C#/main.cs', 7],
  ['C#/main.cs:12-20#run', 'C#/main.cs', 12],
  [' notes.md#L4-L9 ', 'notes.md', 4],
  ['a.py:12#L40', 'a.py', 40],
  ['a.py#L0', 'a.py', undefined],
  ['a.py:0', 'a.py', undefined],
  ['report.md#intro', 'report.md', undefined],
  ['C#/Invoice #3.pdf', 'C#/Invoice #3.pdf', undefined],
  ['C#/main.cs:12', 'C#/main.cs', 12],
  ['C#/main.cs#L7', 'C#/main.cs', 7],
  ['/me/C#/App/App.csproj', '/me/C#/App/App.csproj', undefined],
  ['C:\\F#\\Makefile:3', 'C:\\F#\\Makefile', 3],
  ['C#/Makefile#clean#all', 'C#/Makefile', undefined],
  ['lib/mail.ex:12#send/2', 'lib/mail.ex', 12],
  ['C#/Mail.proto#Mail/Send', 'C#/Mail.proto', undefined],
  ['C#/notes.md#who#why', 'C#/notes.md', undefined],
  ['C#/notes.md#package.json', 'C#/notes.md', undefined],
  ['C:\\x\\b.py:7', 'C:\\x\\b.py', 7],
  ['/C:/x/b.py:7', 'C:/x/b.py', 7],
])('splits %s into a path and a line', (text, path, line) =>
  expect(stripPathPosition(text)).toEqual({ path, line }),
)

test('parses links to the output of a conversation, with line and thread ID', () => {
  const target = { path: '/tmp/out.pdf', line: 3, threadId: 't1' }
  // "#L3" stands outside the query, so the parser appends it to the decoded `file` before
  // splitting off the line.
  const link = '/api/thread-output?file=%2Ftmp%2Fout.pdf&threadId=t1#L3'
  expect(parseThreadOutputLink(link)).toEqual(target)
  expect(parseThreadOutputLink(`http://192.168.1.5:3773${link}`)).toEqual(target)
  // `URLSearchParams` turns "+" into a space.
  expect(parseThreadOutputLink('/API/THREAD-OUTPUT?path=a+b.txt')).toEqual({ path: 'a b.txt' })
  // An empty `file` still hides `path`, because `??` only skips null. The mixed-case link fails
  // the check for the two accepted spellings, which runs before the case-insensitive pattern.
  for (const other of [
    '/api/thread-output?file=&path=%2Ftmp%2Fx',
    '/api/Thread-Output?file=a',
    '/docs/api/thread-output?file=a',
    '/api/thread-output?threadId=t1',
  ])
    expect(parseThreadOutputLink(other), other).toBeNull()
})

// A single matching file wins. With two namesakes, only a sole known folder decides: adding "/x"
// gives "/x/a.py". Case is ignored only for paths with a drive letter.
test.each([
  ['src/a.py', ['/Users/me/proj'], '/Users/me/proj/src/a.py'],
  ['src/a.py', ['C:\\Work\\proj'], 'C:\\Work\\proj\\src\\a.py'],
  ['a.py', ['/x/one/a.py', '/x/two/a.py'], 'a.py'],
  ['a.py', ['/x/one/a.py', '/x/two/a.py', '/x'], '/x/a.py'],
  ['SRC/A.PY', ['C:\\Work\\proj\\src\\a.py'], 'C:\\Work\\proj\\src\\a.py'],
  ['SRC/A.PY', ['/Users/me/src/a.py'], 'SRC/A.PY'],
  ['../a.py', ['/Users/me/proj'], '../a.py'],
  ['…/proj/a.py', ['/Users/me/proj/a.py'], '/Users/me/proj/a.py'],
  ['./b.txt', ['/Users/me/proj/'], '/Users/me/proj/b.txt'],
])('resolves %s among %j to %s', (mention, knownPaths, path) =>
  expect(resolveKnownAbsolutePath(mention, knownPaths)).toBe(path),
)

test('a tapped mention opens its file at its line', () => {
  expect(parseFileOpenTarget('a.py:12', [], 40)).toEqual({ path: 'a.py', line: 40 })
  // Unusable explicit lines fall back to the 12 in the text.
  for (const line of [0, -3, Number.NaN, Number.POSITIVE_INFINITY])
    expect(parseFileOpenTarget('a.py:12', [], line)).toEqual({ path: 'a.py', line: 12 })
  expect(parseFileOpenTarget('file:///tmp/a%20b.txt')).toEqual({ path: '/tmp/a b.txt' })
  // The slash before the drive goes while the colon is still encoded; decoding follows.
  expect(parseFileOpenTarget('file:///c%3A/me/a.txt')).toEqual({ path: 'c:/me/a.txt' })
  // Only file URLs are percent-decoded here, so "%20" stays.
  expect(parseFileOpenTarget('a%20b.txt?raw=1')).toEqual({ path: 'a%20b.txt' })
  expect(parseFileOpenTarget('/notes/What next?.md')).toEqual({ path: '/notes/What next?.md' })
  expect(
    fileOpenRouteParams('src/a.py:3', { knownAbsolutePaths: ['/p'], projectId: 'p1', threadId: 't2' }),
  ).toEqual({ projectId: 'p1', path: '/p/src/a.py', named: 'src/a.py', line: '3', threadId: 't2' })
  expect(fileOpenRouteParams('/api/thread-output?file=a.txt&threadId=t1', { threadId: 't2' })).toEqual({
    path: 'a.txt',
    threadId: 't1',
  })
})

test("a relative path in a link to another chat's output doesn't refer to the current chat's project", () => {
  const options = {
    knownAbsolutePaths: ['/p/a.txt'],
    projectId: 'p1',
    worktreePath: '/copies/p',
    threadId: 't2',
  }
  const place = { projectId: 'p1', worktreePath: '/copies/p' }
  const open = (file: string, threadId: string) =>
    fileOpenRouteParams(`/api/thread-output?file=${file}&threadId=${threadId}`, options)
  // For another chat, the known paths and the project are dropped, so "a.txt" isn't completed.
  expect(open('a.txt', 't1')).toEqual({ path: 'a.txt', threadId: 't1' })
  // An absolute path keeps the project and changes only the thread.
  expect(open('/p/a.txt', 't1')).toEqual({ ...place, path: '/p/a.txt', threadId: 't1' })
  expect(open('a.txt', 't2')).toEqual({ ...place, path: '/p/a.txt', named: 'a.txt', threadId: 't2' })
})
