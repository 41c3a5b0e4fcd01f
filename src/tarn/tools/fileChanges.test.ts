/*
 * Checks which files, diffs and line counts come out of tool reports. The early tests call the
 * diff builder and the patch splitter directly; the later ones go through
 * `extractFileDiffDetails`, which searches the report and the arguments, drops repeated changes
 * and merges the rest by path. Many cases put the same arguments into both places, so they also
 * prove that an edit told twice counts once. The action matters as much as the data: identical
 * reports give a change for an edit and none for a search.
 */
import { cpuTime } from 'kiva/testing/cpuTime'
import { expect, test } from 'vitest'
import type { AgentActionKind } from '../conversation/conversationTypes'
import { extractFileDiffDetails } from './fileChanges'
import { buildLineUnifiedDiff, splitMultiFileUnifiedDiff } from './lineDiff'

const lines = (...all: string[]) => all.join('\n')
/**
 * Wraps `data` the way a payload carries it. Without an action, files reported without a diff
 * still count as changed.
 */
const changes = (data: object, input?: Record<string, unknown>, action?: AgentActionKind) =>
  extractFileDiffDetails({ data }, input, action)

test('builds a diff of complete lines from old and new text', () => {
  // The carriage return must not take part in the comparison, or "a" would show up as removed and
  // added instead of as context.
  expect(buildLineUnifiedDiff('notes.md', 'a\r\nb', 'a\nc')).toEqual({
    diff: lines('--- a/notes.md', '+++ b/notes.md', '@@ -1,2 +1,2 @@', ' a', '-b', '+c'),
    additions: 1,
    deletions: 1,
  })
  // The old "b" pairs with the first "b" of the new text, so the second one counts as added.
  expect(buildLineUnifiedDiff('x', 'x\nb', 'b\ny\nb').diff).toContain(lines('-x', ' b', '+y', '+b'))
})

test('shows only the start of very long texts, but counts every line', () => {
  const long = (word: string) => Array.from({ length: 201 }, () => word).join('\n')
  const { diff, additions, deletions } = buildLineUnifiedDiff('x', long('a'), long('b'))
  // The two file header lines are cut off. The hunk header still gives all 201 lines, although
  // only 120 of each side follow.
  expect(diff.split('\n').slice(2)).toEqual([
    '@@ -1,201 +1,201 @@',
    ...Array.from({ length: 120 }, () => '-a'),
    ...Array.from({ length: 120 }, () => '+b'),
  ])
  expect([additions, deletions]).toEqual([201, 201])
})

test('shows a small change in a very long text with a few lines around it', () => {
  const words = Array.from({ length: 300 }, (_, index) => `line ${index + 1}`)
  const changeLine = (index: number, ...replacement: string[]) =>
    buildLineUnifiedDiff('x', words.join('\n'), words.toSpliced(index, 1, ...replacement).join('\n'))
  expect(changeLine(149, 'new', 'newer')).toEqual({
    diff: lines(
      ...['--- a/x', '+++ b/x', '@@ -147,7 +147,8 @@', ' line 147', ' line 148', ' line 149'],
      ...['-line 150', '+new', '+newer', ' line 151', ' line 152', ' line 153'],
    ),
    additions: 2,
    deletions: 1,
  })
  expect(changeLine(0).diff).toContain(lines('@@ -1,4 +1,3 @@', '-line 1', ' line 2', ' line 3', ' line 4'))
  expect(changeLine(299, 'line 299').diff).toMatch(/@@ -297,4 \+297,4 @@\n(?: .*\n){3}-line 300\n\+line 299$/)
  // Equal lines at both ends must not be counted twice.
  const same = (count: number) => Array.from({ length: count }, () => 'a').join('\n')
  // All 299 new lines match from the start and also from the end. The two matches together may not
  // use a line twice, which leaves exactly one deletion.
  expect(buildLineUnifiedDiff('x', same(300), same(299))).toMatchObject({ additions: 0, deletions: 1 })
})

test('splits a patch into files', () => {
  const patch = lines(
    'a note',
    'diff --git a/old.ts b/old.ts',
    'rename to new name.ts',
    '+a',
    'diff --git a/gone b/gone',
    'deleted file mode 100644',
    '--- a/gone',
    '+++ /dev/null',
    '-b',
    '',
  )
  // With no fallback path, the text before the first file header is listed under the name "patch".
  const files = splitMultiFileUnifiedDiff(patch, undefined)
  expect(files.map(({ path, kind, additions, deletions }) => [path, kind, additions, deletions])).toEqual([
    ['patch', 'update', 0, 0],
    ['new name.ts', 'update', 1, 0],
    ['gone', 'delete', 0, 1],
  ])
})

test.each([
  [
    'a map of changes',
    { item: { changes: { 'src/app.go': { type: 'add', unified_diff: '+a\n+b' } } } },
    'add',
    2,
    0,
  ],
  [
    'a list of changes',
    { changes: [{ path: 'src/app.go', kind: { type: 'update' }, diff: '-a\n+b' }] },
    'update',
    1,
    1,
  ],
  [
    'the text of a new file',
    { changes: [{ path: 'src/app.go', kind: 'add', diff: '- a\n- b\n' }] },
    'add',
    2,
    0,
  ],
  [
    'the text of a deleted file',
    { changes: [{ path: 'src/app.go', kind: 'delete', diff: 'a\n' }] },
    'delete',
    0,
    1,
  ],
  ['old and new text', { input: { file_path: 'src/app.go', old_string: '', new_string: 'a' } }, 'add', 1, 0],
  [
    'a removed line including its line break',
    { input: { file_path: 'src/app.go', old_string: 'a\n', new_string: '' } },
    'update',
    0,
    1,
  ],
  ['a plain patch', { filePath: 'src/app.go', patch: '@@ -1 +1 @@\n-a\n+b' }, 'update', 1, 1],
  [
    'a diff with lines that look like file headers',
    { filePath: 'src/app.go', patch: '--- a/src/app.go\n+++ b/src/app.go\n@@ -1,2 +1 @@\n--- old\n----\n+b' },
    'update',
    1,
    2,
  ],
  ['a change without a diff', { files: [{ path: 'src/app.go', type: 'delete' }] }, 'delete', 0, 0],
])('finds the changed file in %s', (_, data, kind, additions, deletions) => {
  // Neither arguments nor an action are passed, so path, kind and counts come from the report
  // alone. An empty old text makes the kind "add", while an empty new text stays an "update".
  // After a hunk header, "--- old" is a removed line and not a file header.
  expect(changes(data).files).toMatchObject([{ path: 'src/app.go', kind, additions, deletions }])
})

test('decodes file names that git quotes in a patch', () => {
  const patch = [
    String.raw`diff --git "a/\347\201\257.txt" "b/\347\201\257.txt"`,
    '+light',
    'diff --git a/My notes.md b/My notes.md',
    '+note',
    'diff --git a/old.md b/new.md',
    String.raw`rename to "\345\241\224.md"`,
  ].join('\n')
  // The octal escapes are UTF-8 bytes and must be joined before decoding. A rename line wins over
  // the names in the header.
  expect(changes({ patch }).files.map(({ path }) => path)).toEqual(['灯.txt', 'My notes.md', '塔.md'])
  const single = String.raw`+++ "b/\347\201\257.txt"`
  expect(changes({ patch: `${single}\n@@ -1 +1 @@\n-a\n+b` }).filePath).toBe('灯.txt')
  // The opening quote is never closed, because each later quote is escaped. The name then stays as
  // it is, and the time limit catches a pattern that backtracks over the whole text.
  const endless = `"${String.raw`\"`.repeat(100_000)}`
  const readEndless = () => expect(changes({ patch: `+++ ${endless}\n+b` }).filePath).toBe(endless)
  expect(cpuTime(readEndless)).toBeLessThan(1000)
})

test('counts all lines of a new file as added', () => {
  const input = { file_path: 'a.md', content: 'one\ntwo\nthree\n' }
  expect(changes({ input }, input, 'write')).toMatchObject({ filePath: 'a.md', additions: 3, deletions: 0 })
  // The result names a new file without its text, so the entry with zero lines is replaced by one
  // built from the content in the arguments.
  expect(changes({ input, result: { filePath: 'a.md', type: 'create' } }, input, 'write').additions).toBe(3)
  expect(changes({ input }, input, 'app').files).toEqual([])
})

test('a file that was only read or found in a search is not a change', () => {
  const data = { result: { files: [{ path: 'src/app.go', type: 'match' }] } }
  expect(changes(data, undefined, 'search').files).toEqual([])
  expect(changes(data, undefined, 'edit').files).toHaveLength(1)
  // A kind alone is not enough: "README" has neither a slash nor an extension, so it does not pass
  // for a file path.
  expect(changes({ path: 'README', kind: 'delete' }).files).toEqual([])
})

test.each([
  [{ command: 'str_replace', old_str: 'a', new_str: 'b\nc' }, 'edit', 'update', 2, 1],
  [{ command: 'insert', insert_line: 3, new_str: 'a' }, 'edit', 'update', 1, 0],
  [{ command: 'create', file_text: 'a\nb' }, 'write', 'add', 2, 0],
] as const)(
  'counts the lines that an editor tool changes: %j',
  (edit, action, kind, additions, deletions) => {
    // An insertion has no old text either, but its `insert_line` shows that the file existed,
    // hence "update" and not "add".
    const input = { path: 'a.ts', ...edit }
    expect(changes({ input }, input, action).files).toMatchObject([
      { path: 'a.ts', kind, additions, deletions },
    ])
  },
)

test('the start of the next page of results is not a change', () => {
  const input = { path: 'src/app.go', after: 'cursor-2' }
  expect(changes({ input }, input, 'app').files).toEqual([])
  // For an edit, "after" is read as new text, so the same record becomes a change.
  expect(changes({ input }, input, 'edit').files).toHaveLength(1)
})

test('two edits of the same size count as two changes', () => {
  const edits = [
    { path: 'a.ts', old_string: 'let a', new_string: 'let b' },
    { path: 'a.ts', old_string: 'let c', new_string: 'let d' },
  ]
  // Both diffs were built from texts, so neither can cover the other, and their counts add up to 1
  // + 1 on each side.
  expect(changes({ edits })).toMatchObject({ additions: 2, deletions: 2, files: [{ path: 'a.ts' }] })
})

test('an edit that is reported as arguments, text and diff counts once', () => {
  const input = { file_path: 'a.ts', old_string: '= 1', new_string: '= 2' }
  const diff = '@@ -9,3 +9,3 @@\n let b\n-let a = 1\n+let a = 2\n let c'
  // The first report yields the diff built from the texts before the agent's own, the second the
  // other way round. The agent's diff must survive in both orders.
  const reports = [
    { input, result: { filePath: 'a.ts', diff } },
    { item: { path: 'a.ts', diff }, input },
  ]
  for (const data of reports) expect(changes(data, input)).toMatchObject({ diff, additions: 1, deletions: 1 })

  // Blank lines are skipped when the added lines are looked up in the agent's diff, so only "let
  // b" has to be found there.
  const added = { file_path: 'a.ts', old_string: '', new_string: '\nlet b\n' }
  const result = { filePath: 'a.ts', diff: '@@ -1,1 +1,3 @@\n let a\n+\n+let b' }
  expect(changes({ input: added, result }, added)).toMatchObject({ diff: result.diff, additions: 2 })
})
