// Prepares the desktop's git and search responses for the screens: branches, changed files, search hits and commit
// messages.
import { columnsOf } from '@tarn/shared/columns'
import { pathComparisonKey } from '../files/localPaths'
import { LINK_PATTERN } from '../files/markdownLinkReader'

export interface GitBranch {
  name: string
  isRemote: boolean
  isDefault: boolean
  /** The folder in which the branch is checked out, if any. */
  worktreePath?: string
}

export interface WorktreeRow {
  path: string
  /** The branch that is checked out in this worktree. */
  name: string
}

interface ContentSearchHit {
  path: string
  lineNumber: number
  lineText: string
}

export interface ContentMatch {
  path: string
  name: string
  line: number
  text: string
}

const MAX_SUBJECT_CHARS = 72
const MIN_SUBJECT_CHARS = 21
const MAX_HIT_CHARS = 200
/**
 * Text up to this width always fits into two lines on a phone. The width is measured in Latin letters, and a Chinese
 * character counts as two.
 */
const MIN_VISIBLE_COLUMNS = 60
const CHARS_BEFORE_HIT = 20

const trimEndSeparators = (path: string) => (path.length > 1 ? path.replace(/[\\/]+$/, '') : path)

export function worktreesOf(branches: readonly GitBranch[], projectFolder: string): WorktreeRow[] {
  const seenPaths = new Set([pathComparisonKey(trimEndSeparators(projectFolder))])
  const rows: WorktreeRow[] = []
  for (const { name, isRemote, worktreePath } of branches) {
    if (isRemote || !worktreePath) continue
    const path = trimEndSeparators(worktreePath)
    const key = pathComparisonKey(path)
    if (seenPaths.has(key)) continue
    seenPaths.add(key)
    rows.push({ path, name })
  }
  return rows.sort((a, b) => a.name.localeCompare(b.name))
}

/** Returns the name of the default branch, or an empty text if there is none. */
export function defaultBranchOf(branches: readonly GitBranch[]): string {
  const defaults = branches.filter(branch => branch.isDefault)
  const local = defaults.find(branch => !branch.isRemote)
  return local?.name ?? defaults[0]?.name.replace(/^[^/]*\//, '') ?? ''
}

/** Adds to each changed file whether it has staged changes, unstaged changes, or both. */
export function withStaging<ChangedFileRow extends { relative: string }>(
  changedFiles: readonly ChangedFileRow[],
  stagedPaths: readonly string[],
  unstagedPaths: readonly string[],
): (ChangedFileRow & { staged: boolean; unstaged: boolean })[] {
  const stagedSet = new Set(stagedPaths)
  const unstagedSet = new Set(unstagedPaths)
  return changedFiles.map(row => {
    const staged = stagedSet.has(row.relative)
    return { ...row, staged, unstaged: !staged || unstagedSet.has(row.relative) }
  })
}

/**
 * Converts search hits to list rows. `query` is the search term. Long lines are shortened so that the term stays
 * visible.
 */
export function contentMatches(searchHits: readonly ContentSearchHit[], query: string): ContentMatch[] {
  return searchHits.map(({ path, lineNumber, lineText }) => ({
    path,
    name: path.slice(path.lastIndexOf('/') + 1),
    line: lineNumber,
    text: textAroundHit(lineText.trim(), query).slice(0, MAX_HIT_CHARS),
  }))
}

/**
 * If the search term is far from the start of the line, leaves out most of the text before it. Otherwise, the term
 * wouldn't be visible in the list.
 */
function textAroundHit(line: string, query: string): string {
  const at = line.toLowerCase().indexOf(query.toLowerCase())
  if (at <= CHARS_BEFORE_HIT) return line
  if (columnsOf(line.slice(0, at + query.length)) <= MIN_VISIBLE_COLUMNS) return line
  return `…${line.slice(at - CHARS_BEFORE_HIT).replace(/^[\udc00-\udfff]/, '')}`
}

/**
 * Builds a commit message from the desktop's Markdown summary. Only uses text before the first heading or below the
 * heading "Summary".
 */
export function commitMessageFromSummary(markdownSummary: string): string {
  const [first, ...body] = summaryLines(markdownSummary)
  if (!first) return ''
  let subject = first.replace(/\.$/, '')
  if (subject.length > MAX_SUBJECT_CHARS) {
    body.unshift(subject)
    const space = subject.lastIndexOf(' ', MAX_SUBJECT_CHARS)
    subject = subject.slice(0, space >= MIN_SUBJECT_CHARS ? space : MAX_SUBJECT_CHARS).replace(/[,;:]$/, '')
  }
  return body.length > 0 ? `${subject}\n\n${body.map(line => `- ${line}`).join('\n')}` : subject
}

function summaryLines(summary: string): string[] {
  const lines: string[] = []
  let section: string | null = null
  for (const line of summary.split('\n').map(text => text.trim())) {
    const heading = /^#{1,6}\s+(.+)$/.exec(line)?.[1]
    if (heading) section = heading.trim().toLowerCase()
    else if (section === null || section === 'summary') lines.push(stripMarkdown(line))
  }
  return lines.filter(Boolean)
}

const LINK = new RegExp(LINK_PATTERN, 'g')

function stripMarkdown(line: string): string {
  return line
    .replace(/^(?:[-*+]|\d+\.)\s+/, '')
    .replace(/(`[^`]*`)|\*\*((?:`[^`]*`|[^*`])*)\*\*/g, '$1$2')
    .replace(/`([^`]*)`/g, '$1')
    .replace(LINK, '$1')
    .trim()
}
