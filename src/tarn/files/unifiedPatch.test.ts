/*
 * Feeds small git patches to the parser and checks the changed files that come out, then merges
 * such files with rows of git's status. One sample patch with an edited, a moved and a binary file
 * serves the first three tests; the later ones build short patches for quoted names, byte order
 * marks, merge diffs and type changes.
 */
import { expect, test } from 'vitest'
import { parseUnifiedPatch, withStatusOnly } from './unifiedPatch'

/**
 * The two lines before the first "diff --git" belong to no file and are skipped. In the hunk only
 * the first character is a sign, so "--- an old comment" deletes the text "-- an old comment".
 */
const patch = `commit 1
--- not yet
diff --git a/query.sql b/query.sql
index 1..2 100644
--- a/query.sql
+++ b/query.sql
@@ -7 +7,2 @@ head
 same
--- an old comment
+++ counted
\\ No newline at end of file
+-- a new comment
diff --git a/old name b/old name
similarity index 100%
rename from old name
rename to new name
diff --git a/lamp.png b/lamp.png
new file mode 100644
Binary files /dev/null and b/lamp.png differ
`

test('numbers every line, even if its text looks like a file header', () => {
  const [sql, moved, picture] = parseUnifiedPatch(patch)
  expect(sql).toMatchObject({ relative: 'query.sql', status: 'modified', additions: 2, deletions: 1 })
  // Both counters start at 7 from the hunk header. The context line advances both, the deletion
  // only the old one, and each addition only the new one.
  expect(
    sql?.lines.map(({ kind, text, oldNumber, newNumber }) => [kind, text, oldNumber, newNumber]),
  ).toEqual([
    ['hunk', '@@ -7 +7,2 @@ head', null, null],
    ['context', 'same', 7, 7],
    ['del', '-- an old comment', 8, null],
    ['add', '++ counted', null, 8],
    ['add', '-- a new comment', null, 9],
  ])
  expect(moved).toMatchObject({ relative: 'new name', lines: [] })
  expect(picture).toMatchObject({ relative: 'lamp.png', status: 'added', lines: [] })
})

test('lists untracked files after the files that git knows', () => {
  const patchFiles = parseUnifiedPatch(patch)
  const status = [
    { path: 'query.sql', insertions: 2, deletions: 1 },
    { path: 'notes.md', insertions: 12, deletions: 0 },
  ]
  // The repeated first entry must be dropped, and "query.sql" from the status must not return as
  // untracked.
  const files = withStatusOnly([...patchFiles, patchFiles[0]!], status)
  expect(files.slice(0, -1)).toEqual(patchFiles)
  expect(files.at(-1)).toMatchObject({ relative: 'notes.md', status: 'untracked', additions: 12 })
})

// Only new lines show that the old name is in use again; deletions alone belong to the move.
test.each([
  ['a moved text file', { insertions: 0, deletions: 7 }, false],
  ['a moved image', { insertions: 0, deletions: 0 }, false],
  ['a new file that replaces the moved one', { insertions: 3, deletions: 0 }, true],
])('the old name of %s, reported with %j, is listed: %s', (_, lineCounts, isListed) => {
  const files = withStatusOnly(parseUnifiedPatch(patch), [{ path: 'old name', ...lineCounts }])
  expect(files.some(({ relative }) => relative === 'old name')).toBe(isListed)
})

// In the first row, " b/" also occurs inside the folder name, so cutting at its first or last
// occurrence would give a wrong path. In the others, git quotes both names or just one.
test.each([
  ['a/docs/a b/c.md b/docs/a b/c.md', 'docs/a b/c.md'],
  [String.raw`"a/\347\201\257\345\241\224.txt" "b/\347\201\257\345\241\224.txt"`, '灯塔.txt'],
  [String.raw`a/tower.txt "b/\347\201\257 \"1\".txt"`, '灯 "1".txt'],
  [String.raw`"a/\347\201\257.txt" b/lamp 2.txt`, 'lamp 2.txt'],
])('reads the new name from %s as %s', (names, relative) => {
  expect(parseUnifiedPatch(`diff --git ${names}\n`)[0]?.relative).toBe(relative)
})

test('lists a moved file under its new name, even if git quotes that name', () => {
  const moved = String.raw`diff --git a/old b/x
rename from old
rename to "\347\201\257.txt"`
  const files = parseUnifiedPatch(moved)
  expect(files[0]?.relative).toBe('灯.txt')
  // The status row for "old" adds nothing, because that name is the file's previous path and has
  // no insertions.
  expect(withStatusOnly(files, [{ path: 'old', insertions: 0, deletions: 6 }])).toEqual(files)
})

const ADDED = 'diff --git a/x b/x\nnew file mode 100644\n@@ -0,0 +1 @@\n+'
// The mark goes from an added file, from a context line and from a pair that both have it. It
// stays where only the new version has it, since that is the change. The last row has two signs
// per line.
test.each([
  [`${ADDED}\ufeffHi`, ['Hi']],
  ['diff --git a/x b/x\n@@ -1,2 +1,2 @@\n \ufeffHi\n-a', ['Hi', 'a']],
  ['diff --git a/x b/x\n@@ -1 +1 @@\n-Hi\n+\ufeffHi', ['Hi', '\ufeffHi']],
  ['diff --git a/x b/x\n@@ -1 +1 @@\n-\ufeffHi\n+\ufeffHello', ['Hi', 'Hello']],
  ['diff --cc x\n@@@ -1,2 -1,2 +1,3 @@@\n  a\n++<<<<\n -b\n+ c', ['a', '<<<<', 'b', 'c']],
])('the patch %j has the lines %j', (patch, texts) => {
  const [file] = parseUnifiedPatch(patch)
  expect([file?.relative, file?.lines.slice(1).map(({ text }) => text)]).toEqual(['x', texts])
})

test('a file that became a link is listed once, and an unmerged file adds no line to the file before it', () => {
  const deletedFile = 'diff --git a/x b/x\ndeleted file mode 100644\n@@ -1 +0,0 @@\n-key'
  const addedLink = 'diff --git a/x b/x\nnew file mode 120000\nindex 0000000..518b89d\n@@ -0,0 +1 @@\n+/key'
  expect(parseUnifiedPatch(`${deletedFile}\n${addedLink}\n* Unmerged path y`)).toMatchObject([
    { status: 'modified', became: 'link', blob: '518b89d', additions: 1, deletions: 1 },
  ])
  // No mode line here: the 120000 at the end of the index line alone marks the link.
  const changedLink = 'diff --git a/x b/x\nindex 1a..2b 120000\n@@ -1 +1 @@\n-a\n+/key'
  expect(parseUnifiedPatch(changedLink)).toMatchObject([{ status: 'modified', became: 'link', blob: '2b' }])
  expect(parseUnifiedPatch('diff --git a/x b/x\nold mode 100644\nnew mode 100755')).toMatchObject([
    { status: 'modified', became: 'program', lines: [] },
  ])
})
