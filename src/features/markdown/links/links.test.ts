/*
 * Checks the way of a link from its raw target to the press: how targets are sorted into kinds,
 * which inline code counts as a file name, where paths get an invisible joiner, and what the user
 * reads before a misleading link opens. All but the last table test pure text functions. The last
 * one uses the dialog queue, which its cases share, so each case must dismiss its dialog before
 * the next one reads the queue.
 */
import { expect, test } from 'vitest'
import { dismissActiveDialog, getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { formatDisplayPath, inlineFileName } from './inlineFileName'
import { type MarkdownLinkTarget, parseMarkdownLinkTarget } from './markdownLinkTarget'
import { openLinkAfterCheck } from './openLink'

/**
 * Leaves out `line` when it is missing or 0, as for "a.py#L0", where the parser reports no line.
 */
const file = (path: string, line?: number) => ({ kind: 'file', path, ...(line && { line }) }) as const
const ignore = { kind: 'ignore' } as const
const external = (url: string) => ({ kind: 'external', url }) as const
const localhost = (url: string) => ({ kind: 'localhost', url }) as const

// Near misses stand next to the cases they resemble. "Tarn:" with a capital is ignored, while
// "TEL:" and "HTTP:" work in any case. "localhost" counts only as the whole host, not as the start
// of a longer one or as a user name before "@". A query is cut off, but "Why Node.js?.md" keeps
// its question mark as part of the name. An invalid escape such as "x%zz.py" stays as written.
test.each<[string, MarkdownLinkTarget]>([
  ['#top', ignore],
  [' tarn://thread/abc?x ', { kind: 'thread', threadId: 'abc' }],
  ['thread:abc/def', { kind: 'thread', threadId: 'abc' }],
  ['thread:', ignore],
  ['Tarn://thread/abc', ignore],
  ['tarn:visual: sales ', { kind: 'visual', visualId: 'sales' }],
  ['tarn://visual/sales/x', { kind: 'visual', visualId: 'sales' }],
  ['http://localhost:3000/x', localhost('http://localhost:3000/x')],
  ['https://[::1]:8080', localhost('https://[::1]:8080')],
  ['HTTP://LOCALHOST', localhost('HTTP://LOCALHOST')],
  ['http://localhost.evil.io', external('http://localhost.evil.io')],
  ['http://localhost:80@evil.io', external('http://localhost:80@evil.io')],
  ['http://a.io/api/thread-output?file=b.txt&threadId=t#L3', { ...file('b.txt', 3), threadId: 't' }],
  ['http://127.0.0.1:4310/api/thread-output?file=b.txt&threadId=t', { ...file('b.txt'), threadId: 't' }],
  ['TEL:123', { kind: 'system', url: 'TEL:123' }],
  ['file:///C:/x/y.py#L3', file('C:/x/y.py', 3)],
  ['file://localhost/tmp/a%20b.txt:7', file('/tmp/a b.txt', 7)],
  ['app.py:12', file('app.py', 12)],
  ['app.py:12-20', file('app.py', 12)],
  ['README.md:12:3', file('README.md', 12)],
  ['src/a.py?raw', file('src/a.py')],
  ['src/a.py?plain=1#L3', file('src/a.py')],
  ['src/a.py:3?raw', file('src/a.py', 3)],
  ['LICENSE?raw', file('LICENSE')],
  ['chart.png?v1.2', file('chart.png')],
  ['/export?file=a.csv', file('/export')],
  ['?page', ignore],
  ['/notes/What%20next%3F.md', file('/notes/What next?.md')],
  ['Why Node.js?.md', file('Why Node.js?.md')],
  ['What?.md?raw', file('What?.md')],
  ['a.py#L0', file('a.py')],
  ['bills/Invoice%20%233.pdf', file('bills/Invoice #3.pdf')],
  ['x%zz.py', file('x%zz.py')],
  ['C:\\x\\y.py', file('C:\\x\\y.py')],
  ['data:text/plain,hi', ignore],
  ['sms:555-1234', ignore],
  ['sms:5551234', ignore],
  ['Makefile:12-20', file('Makefile', 12)],
  ['vscode://file/x', ignore],
  ['javascript:alert(1)', ignore],
  ['c:foo', ignore],
  ['//cdn/x', ignore],
])('%s refers to %j', (target, expectedTarget) => {
  expect(parseMarkdownLinkTarget(target)).toEqual(expectedTarget)
})

// An absolute path under a known root needs no extension; other names need one, or must be known
// like "Dockerfile". Quotes and line positions are removed first, and a single space doesn't make
// a command of "my file.py".
test.each([
  ...[
    '/Users/me/a.py:3',
    'C:\\x\\y.py',
    '\\\\host\\share\\a b',
    '/tmp/no-extension',
    'src/app.py',
    'Dockerfile',
  ],
  ...['a.7z', 'my file.py', 'draft.final', '"quoted.py"', 'x/LICENSE#L3', 'c++/main.c++'],
])('%s is a file name', text => {
  expect(inlineFileName(text)).not.toBeNull()
})

// The cases fail for different reasons. "a/b c d e.md" has three gaps, and more than two look like
// a command. ".env" has nothing before its dot, "release-2.0" has a digit after it, and the last
// name has 243 characters where 240 are allowed.
test.each([
  ...[
    'npm run build',
    'ls foo.md',
    'a/b c d e.md',
    'foo --bar.py',
    '.env',
    'README',
    'release-2.0',
    '/',
    '..',
  ],
  ...['http://a/b.py', 'a.py && b.py', 'a?.py', '', '/srv/data', 'C:\\', 'a\nb.py', `${'x'.repeat(240)}.py`],
])("%j isn't a file name", text => {
  expect(inlineFileName(text)).toBeNull()
})

// The second text must stay unchanged: its drive letters follow a slash or a digit, or stand
// before a double slash. The first row holds only where `hasMouse()` is false, because with a
// mouse no joiner is inserted.
test.each([
  ['see C:/a and (D:\\y)', 'see C:\u2060/a and (D:\u2060\\y)'],
  ['x/C:\\y 1C:\\x C://x http://x', 'x/C:\\y 1C:\\x C://x http://x'],
])('in %s, line breaks never separate a drive letter from its path', (text, expectedText) => {
  expect(formatDisplayPath(text)).toBe(expectedText)
})

// The first host contains a Cyrillic letter that looks like "i", so the message spells out its
// code point. The second target has a path, so the full address follows below. The file path keeps
// its Cyrillic letters.
test.each([
  ['https://gіthub.com', 'The link says “github.com”, but goes to g⟨U+0456⟩thub.com.'],
  ['https://evil.example/a', 'The link says “github.com”, but goes to evil.example.\n\nevil.example/a'],
  ['/p/отчёт.md', 'The link says “github.com”, but goes to /p/отчёт.md.'],
])('before a misleading link to %s opens, the user sees its real target', (url, message) => {
  // Not awaited: the dialog must be in the queue as soon as the call returns, because the next
  // line reads it.
  void openLinkAfterCheck({ words: 'github.com' }, url, () => {})
  expect(getActiveDialog()?.message).toBe(message)
  dismissActiveDialog()
})
