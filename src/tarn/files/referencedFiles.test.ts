/*
 * Runs replies through the extraction of absolute paths and the listing of mentioned files, then
 * compares the resulting paths and refs. The listing builds on the extraction: absolute paths in a
 * reply join the known paths, against which relative names are resolved. Two timed tests guard
 * against searches that start anew at each bracket or character. The last tests cover attachments
 * and the paths collected from whole turns.
 */
import { cpuTime } from 'kiva/testing/cpuTime'
import { expect, test } from 'vitest'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import { attachmentFiles } from './attachments'
import { collectTurnKnownPaths, extractAbsolutePathsFromText, referencedFiles } from './referencedFiles'

// A fence that nothing closes hides the rest: splitting at the marks keeps pieces 0 and 2, so
// /tmp/b.txt is found and /tmp/c.txt, in piece 3, isn't. Drive paths that differ only in case or
// separators count as one, and the first spelling is kept.
test.each([
  ['Saved to /Users/me/out/report.pdf.', ['/Users/me/out/report.pdf']],
  ['已保存到：/Users/me/报告.pdf。', ['/Users/me/报告.pdf']],
  ['see /srv/app/main.py', []],
  ['see `/srv/app/main.py` in `/srv/app/data`', ['/srv/app/main.py']],
  ['[out](/tmp/results) and [web](https://x.org/tmp/a.txt)', ['/tmp/results']],
  ['C:\\Users\\me\\a.txt, c:/users/me/A.TXT', ['C:\\Users\\me\\a.txt']],
  ['/Users/me/A.txt /Users/me/a.txt', ['/Users/me/A.txt', '/Users/me/a.txt']],
  ['```\n/tmp/a.txt\n```\n/tmp/b.txt ```\n/tmp/c.txt', ['/tmp/b.txt']],
  ['[r](file:///C:/Work/r%20s.pdf)', ['C:/Work/r s.pdf']],
  ['file:///tmp/a.txt', []],
  ['on `\\\\host\\share\\a.txt`', ['\\\\host\\share\\a.txt']],
  ['![chart](</tmp/my chart.png>)', ['/tmp/my chart.png']],
  [
    '[p](/Users/me/app/(shop)/page.tsx:3), [n](/Users/me/My Shop/n (1).md)',
    ['/Users/me/app/(shop)/page.tsx', '/Users/me/My Shop/n (1).md'],
  ],
])('%j mentions the paths %j', (text, paths) => expect(extractAbsolutePathsFromText(text)).toEqual(paths))

test('parses unclosed links in linear time', () => {
  const readAll = () => {
    for (const marker of ['[a](', '![', '[a](/b ', '[a](<b']) {
      // `repeat` truncates its count, so the seven-character marker appears 14,285 times. Texts of
      // this length exceed the limit for remembered results, so both calls do the full work.
      const reply = `${marker.repeat(100_000 / marker.length)} /tmp/a.pdf`
      expect(extractAbsolutePathsFromText(reply)).toContain('/tmp/a.pdf')
      referencedFiles(reply, { knownAbsolutePaths: ['/p'] })
    }
  }
  expect(cpuTime(readAll)).toBeLessThan(3000)
})

test('parses long runs of one character in linear time', () => {
  // Both runs look like trailing punctuation or separators until the final b, so a pattern that
  // retried at each character would take quadratic time.
  const reply = `a/${'.'.repeat(100_000)}b \`/tmp/${'/'.repeat(100_000)}b\``
  expect(cpuTime(() => referencedFiles(reply, { knownAbsolutePaths: ['/p'] }))).toBeLessThan(1000)
})

test('lists the files that a reply mentions', () => {
  const listedPaths = (reply: string, knownAbsolutePaths = ['/Users/me/proj']) =>
    referencedFiles(reply, { knownAbsolutePaths }).map(file => (file.ref as { path: string }).path)

  expect(referencedFiles('[report](out/report.pdf)', { knownAbsolutePaths: ['/p'], threadId: 't' })).toEqual([
    {
      id: 'ref:/p/out/report.pdf',
      name: 'report.pdf',
      ref: { path: '/p/out/report.pdf', named: 'out/report.pdf', threadId: 't' },
    },
  ])
  expect(listedPaths('[m](src/main.py), [x](src/main), ![c](chart.png)')).toEqual([
    '/Users/me/proj/src/main.py',
  ])
  // `v2.0` and `e.g` also match the pattern for relative names. Only the check of their extensions
  // drops them.
  expect(listedPaths('See notes.md and 数据/表格.csv, not v2.0 or e.g. this.')).toEqual([
    '/Users/me/proj/notes.md',
    '/Users/me/proj/数据/表格.csv',
  ])
  // Code spans are blanked before bare paths are listed, so b.pdf counts as known but gets no row.
  expect(listedPaths('Wrote /Users/me/proj/a.pdf there; `/Users/me/proj/b.pdf` too.')).toEqual([
    '/Users/me/proj/a.pdf',
  ])
  expect(listedPaths('Saved to /tmp/a.pdf. C:\\out\\b.csv, /tmp/c.md: all there!')).toEqual([
    'C:\\out\\b.csv',
    '/tmp/a.pdf',
    '/tmp/c.md',
  ])
  // `toContainEqual` allows for further rows, because the pattern for relative names also matches
  // the part after the space, such as `plan.md`.
  for (const path of ['/Users/me/My Shop/plan.pdf', 'out/my plan.md', '输出/我的 计划.md'])
    expect(listedPaths(`已保存到：${path}，see there.`)).toContainEqual(
      expect.stringMatching(`(^|/)${path}$`),
    )
  // The comma after "it" stops the joining of words that starts at `and/or`. Without that stop,
  // the limit of five words would just reach `notes.md` and make one long name.
  expect(listedPaths('Run and/or read it, then notes.md')).toEqual(['/Users/me/proj/notes.md'])
  expect(listedPaths('Changed:\n- src/new.ts\n- docs/new.md')).toEqual([
    '/Users/me/proj/src/new.ts',
    '/Users/me/proj/docs/new.md',
  ])
  expect(listedPaths('src/a.ts:12 - as in b.ts')).toEqual(['/Users/me/proj/src/a.ts', '/Users/me/proj/b.ts'])
  expect(listedPaths('[a](/tmp/What%20next%3F.md), [b](/tmp/b.md?raw=1)')).toEqual([
    '/tmp/What next?.md',
    '/tmp/b.md',
  ])
  expect(listedPaths('**Shall I delete /tmp/a.md?**')).toEqual(['/tmp/a.md'])
  expect(listedPaths('See notes.md.', [])).toEqual([])
  // In a plain object, a lookup of this extension would find the inherited `constructor`; a set
  // has no such entry.
  expect(listedPaths('See x.constructor')).toEqual([])
})

test('a link to a conversation’s output keeps its thread ID, even if another mention of the file comes first', () => {
  const link = '/api/thread-output?file=%2Ftmp%2Fa.pdf&threadId=t1'
  // Links are read before bare text, so the link creates the entry, and the bare mention then
  // finds it and leaves its thread ID alone.
  expect(referencedFiles(`/tmp/a.pdf or [a](${link})`, {})[0]?.ref).toEqual({
    path: '/tmp/a.pdf',
    threadId: 't1',
  })
})

test("a relative path in a link to another chat's output isn't searched in the current project", () => {
  const scope = { projectId: 'p', threadId: 't2', knownAbsolutePaths: ['/p/a.pdf'] }
  const [file] = referencedFiles('[a](/api/thread-output?file=a.pdf&threadId=t1)', scope)
  expect(file?.ref).toEqual({ path: 'a.pdf', threadId: 't1' })
})

test('lists attachments by their ID', () => {
  const attachment = { name: '', mimeType: '', sizeBytes: 12 }
  // The entry with an empty ID and the quote are left out, and an empty name is replaced by the
  // ID.
  expect(
    attachmentFiles([
      { ...attachment, type: 'image', id: 'a1' },
      { ...attachment, type: 'file', id: '' },
      { ...attachment, type: 'quote', id: 'q' },
    ]),
  ).toEqual([{ id: 'a1', name: 'a1', size: 12, ref: { attachmentId: 'a1' } }])
  expect(attachmentFiles(undefined)).toEqual([])
})

test('collects the known paths of a conversation from its tool calls and its messages', () => {
  const turn: Turn = {
    id: '1',
    copyText: '',
    knownAbsolutePaths: ['/p', '/p/a.ts'],
    items: [
      { type: 'user', id: 'u', text: 'Put it in /home/me/out', at: 0 },
      { type: 'text', id: 't', text: 'Wrote /tmp/b.txt', fileScope: {} },
    ],
  }
  // The turn's own paths come before those in its messages. Passing the turn twice shows that
  // repeats are kept.
  const paths = ['/p', '/p/a.ts', '/home/me/out', '/tmp/b.txt']
  expect(collectTurnKnownPaths([turn, turn])).toEqual([...paths, ...paths])
})
