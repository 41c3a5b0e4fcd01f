/*
 * Checks how git output and search hits from the desktop become short texts and list rows. The
 * inputs are literals passed straight to the functions, so no repository or git process is
 * involved. The tables pair an input with its exact result, and the remaining tests build small
 * lists of branches and files.
 */
import { expect, test } from 'vitest'
import { NOT_A_GIT_REPOSITORY_TEXT } from '@/i18n/failures/knownFailureMessages'
import {
  commitMessageFromSummary,
  contentMatches,
  defaultBranchOf,
  withStaging,
  worktreesOf,
} from './gitAndSearchResults'
import {
  GIT_DIVERGED,
  GIT_FAILED,
  GIT_GITHUB_MISSING,
  GIT_GITHUB_SIGNED_OUT,
  GIT_MISSING,
  GIT_NO_GITHUB,
  GIT_NO_REMOTE,
  GIT_NOT_GITHUB,
  type GitOperation,
  gitFailureMessage,
} from './gitFailureMessages'

/**
 * The word "ones" ends at character 72, the longest subject allowed. The search for a space starts
 * at index 72, so it finds the one right after "ones" and no word is lost.
 */
const LONG = 'Keep the last frame of a dropped connection and ask for the missing ones as soon as it is back'

// A shortened subject is repeated in full as the first bullet. The 80 x's have no space to cut at,
// so they are cut hard at 72. "Summary of changes" isn't exactly "summary", so the text below it
// is dropped.
test.each([
  [
    '## Summary\n- Fix the `login` **form**.\n- Add [tests](a.md)\n\n## Testing\n- npm test',
    'Fix the login form\n\n- Add tests',
  ],
  ['Ignore `a/**/b` and **`c/**/d`**', 'Ignore a/**/b and c/**/d'],
  ['Fix [app/[id]/a.ts](app/[id]/a.ts) and [b](app/(shop)/b.ts)', 'Fix app/[id]/a.ts and b'],
  ['Loose line\n# Other\nignored', 'Loose line'],
  ['## Summary of changes\n- a', ''],
  ['# One\n# Two', ''],
  ['1. First:', 'First:'],
  [LONG, `Keep the last frame of a dropped connection and ask for the missing ones\n\n- ${LONG}`],
  ['x'.repeat(80), `${'x'.repeat(72)}\n\n- ${'x'.repeat(80)}`],
])('%j becomes the commit message %j', (summary, message) =>
  expect(commitMessageFromSummary(summary)).toBe(message),
)

// `toEqual` ignores undefined properties, so a `known` of undefined also matches a result without
// that key. The same text can give different results: "not logged in" is explained for a pull
// request but passed through for a push, because the sign-in pattern belongs to "pr".
test.each<[string, GitOperation, string | undefined, string]>([
  ['spawn git ENOENT', 'push', GIT_MISSING, ''],
  ["Git command failed in GitCore.status: 'git' is not installed", 'changes', GIT_MISSING, ''],
  ['fatal: the remote does not appear to be a git repository', 'commit', GIT_NO_REMOTE, ''],
  [
    'fatal: not a git repository (or any of the parent directories): .git',
    'changes',
    NOT_A_GIT_REPOSITORY_TEXT,
    '',
  ],
  [
    "lint: fatal: not a git repository: '.git'",
    'commit',
    undefined,
    "lint: fatal: not a git repository: '.git'",
  ],
  ['hint: Diverging branches cannot be fast-forwarded', 'pull', GIT_DIVERGED, ''],
  ['none of the git remotes configured for this repository point to GitHub', 'pr', GIT_NOT_GITHUB, ''],
  [
    'To github.com:a/b\n ! [rejected] main -> main (fetch first)\nhint: See git push --help',
    'push',
    GIT_DIVERGED,
    '',
  ],
  ['! [remote rejected] main\nhint: Ask\nhint: again', 'push', undefined, '! [remote rejected] main'],
  ['gh not found', 'pr', GIT_GITHUB_MISSING, ''],
  ['gh: command not found', 'pr', undefined, 'gh: command not found'],
  ['not logged in', 'pr', GIT_GITHUB_SIGNED_OUT, ''],
  ['not logged in', 'push', undefined, 'not logged in'],
  [
    'GitHub CLI failed in createPullRequest: GitHub CLI command failed: gh pr create --base main failed (code=1). No commits between main and lamp',
    'pr',
    undefined,
    'No commits between main and lamp',
  ],
  ['GitHub CLI command failed: gh pr create failed (code=4).', 'pr', GIT_NO_GITHUB, ''],
  [
    'Git command failed in GitCore.push: git push (/repo) - \x1b[31mhook declined\x1b[0m',
    'push',
    undefined,
    'hook declined',
  ],
  ['anything', 'changes', GIT_FAILED, ''],
  [' ', 'commit', GIT_FAILED, ''],
])('explains the failure "%s" of the action "%s"', (failure, operation, known, detail) =>
  expect(gitFailureMessage(failure, operation)).toEqual({ known, detail }),
)

// "main" is left out because its path without the end slash is the project folder. "again" repeats
// the folder of "zoo", and the first branch listed for a folder wins.
test('finds the worktrees and the default branch in a list of branches', () => {
  const branch = (name: string, more = {}) => ({ name, isRemote: false, isDefault: false, ...more })
  expect(
    worktreesOf(
      [
        branch('main', { worktreePath: '/repo/' }),
        branch('zoo', { worktreePath: '/w/zoo' }),
        branch('again', { worktreePath: '/w/zoo/' }),
        branch('far', { worktreePath: '/w/far', isRemote: true }),
        branch('ant', { worktreePath: '/w/ant' }),
      ],
      '/repo',
    ),
  ).toEqual([
    { path: '/w/ant', name: 'ant' },
    { path: '/w/zoo', name: 'zoo' },
  ])
  // Slash direction and the case of the drive letter must not turn the project folder into a
  // separate worktree.
  expect(worktreesOf([branch('main', { worktreePath: 'C:/shop' })], 'c:\\shop')).toEqual([])
  const remote = branch('origin/main', { isRemote: true, isDefault: true })
  expect(defaultBranchOf([remote])).toBe('main')
  // A local default wins even when a remote one is listed before it.
  expect(defaultBranchOf([remote, branch('trunk', { isDefault: true })])).toBe('trunk')
  expect(defaultBranchOf([branch('a')])).toBe('')
})

test('a changed file is staged, unstaged or both', () => {
  // "c" is in neither list and still counts as unstaged, so no changed file ends up without a
  // state.
  const rows = withStaging([{ relative: 'a' }, { relative: 'b' }, { relative: 'c' }], ['a', 'b'], ['b'])
  expect(rows.map(({ staged, unstaged }) => [staged, unstaged])).toEqual([
    [true, false],
    [true, true],
    [false, true],
  ])
})

// A line is cut 20 characters before the term, but only if the text up to the term's end is wider
// than 60 columns. The 40 fog characters and the term are 42 characters but 84 columns, so that
// line is cut. "f.g" is searched literally, isn't found and leaves its line whole.
test.each([
  ['  - lamp steady', 'lamp', '- lamp steady'],
  [`${'fog '.repeat(40)}and the Lamp burns`, 'lamp', '…fog fog fog and the Lamp burns'],
  ['const lampOfTheTower = lightUp("灯塔")', '灯塔', 'const lampOfTheTower = lightUp("灯塔")'],
  [`${'雾'.repeat(40)}灯塔`, '灯塔', `…${'雾'.repeat(20)}灯塔`],
  ['fog '.repeat(40).trim(), 'f.g', 'fog '.repeat(40).trim()],
])('keeps the search term of a long line visible: %s', (lineText, query, text) => {
  expect(contentMatches([{ path: 'docs/log.md', lineNumber: 3, lineText }], query)).toEqual([
    { path: 'docs/log.md', name: 'log.md', line: 3, text },
  ])
})
