// Explains a failed git action in one plain sentence. The English sentences are also the keys of their translations.
import type { TextKey } from '@/i18n'
import { NOT_A_GIT_REPOSITORY_PATTERN, NOT_A_GIT_REPOSITORY_TEXT } from '@/i18n/failures/knownFailureMessages'
import { stripTerminalEscapeCodes } from '../tools/toolOutput'

export const GIT_MISSING = "Git is not installed on this computer, so changes can't be viewed."
export const GIT_NO_REMOTE = 'This repository has no remote to push to. Add one on your computer first.'
export const GIT_DIVERGED =
  'This branch and its remote have both moved on. Merge or rebase on your computer, then sync again.'
export const GIT_NOT_GITHUB =
  "This repository's remote is not on GitHub, so a pull request can't be opened from Tarn."
export const GIT_GITHUB_MISSING = 'Pull requests need the GitHub CLI (gh) installed on your computer.'
export const GIT_GITHUB_SIGNED_OUT =
  'Sign in to GitHub on your computer (gh auth login) to open pull requests.'
export const GIT_NO_GITHUB = 'Pull requests need the GitHub CLI signed in on your computer.'
export const GIT_FAILED = 'Git could not do that.'

export type GitOperation = 'pr' | 'commit' | 'push' | 'pull' | 'checkout' | 'changes'

/**
 * `known` is an explanation of the failure, which has to be translated with `t`. `detail` is the original message,
 * which is shown after the explanation unless it is empty.
 */
export interface GitFailure {
  known?: TextKey
  detail: string
}

// The first pattern that matches counts.
const COMMON_FAILURES: readonly (readonly [RegExp, TextKey])[] = [
  [
    /\bgit(?:\.exe)?['"]? (?:is )?not (?:found|installed)|spawn git ENOENT|\bgit\b.*not available on PATH/i,
    GIT_MISSING,
  ],
  [
    /no (?:git )?(?:configured )?(?:push )?(?:destination|remote)|does not appear to be a git repository|no such remote|has no (?:origin )?remote/i,
    GIT_NO_REMOTE,
  ],
  [
    /not possible to fast-forward|diverging branches|divergent branches|non-fast-forward|\(fetch first\)/i,
    GIT_DIVERGED,
  ],
]

const FAILURES_BY_OPERATION: Partial<Record<GitOperation, typeof COMMON_FAILURES>> = {
  pr: [
    [/none of the git remotes configured for this repository|not a github repositor/i, GIT_NOT_GITHUB],
    [/gh(?:\.exe)?['"]? (?:is )?not (?:found|installed)|not available on PATH/i, GIT_GITHUB_MISSING],
    [/not authenticated|gh auth login|not logged in/i, GIT_GITHUB_SIGNED_OUT],
  ],
  // Only explain this error when changes are viewed. During a commit, a hook may print it about another folder.
  changes: [[NOT_A_GIT_REPOSITORY_PATTERN, NOT_A_GIT_REPOSITORY_TEXT]],
}

export function gitFailureMessage(gitErrorText: string, failedOperation: GitOperation): GitFailure {
  const detail = stripTerminalEscapeCodes(gitErrorText)
    .trim()
    .replace(/^Git command failed in [^:]+:[\s\S]*?\) - /, '')
    .replace(/^Git command failed in [^:]+:\s*/, '')
  const rows = [...COMMON_FAILURES, ...(FAILURES_BY_OPERATION[failedOperation] ?? [])]
  const row = rows.find(([pattern]) => pattern.test(detail))
  if (row) return { known: row[1], detail: '' }
  if (failedOperation === 'pr' && /github cli/i.test(detail)) {
    const reason = removeCommandPrefix(detail)
    // A reason after the exit code comes from GitHub or its CLI, which therefore works: "No commits between …".
    const isFromGitHub = /\bgh\b[\s\S]*? failed \(code=[^)]*\)\.\s*\S/.test(detail)
    return isFromGitHub ? { detail: reason } : { known: GIT_NO_GITHUB, detail: reason }
  }
  // Remove git's hints: they recommend commands that can't be entered on a phone.
  const withoutHints = detail.replace(/^hint:.*(?:\n|$)/gm, '').trim()
  return failedOperation === 'changes' || !withoutHints
    ? { known: GIT_FAILED, detail: '' }
    : { detail: withoutHints }
}

function removeCommandPrefix(detail: string): string {
  return detail
    .replace(/^GitHub CLI failed in \w+: /, '')
    .replace(/^GitHub CLI command failed: (?:gh [\s\S]*? failed \(code=[^)]*\)\.\s*)?/, '')
}
