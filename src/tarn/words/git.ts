// The desktop's git replies in the words of the changes screens: branches, commit messages, failures.
import { columnsOf } from '@tarn/shared/columns'

export interface GitBranch {
  name: string
  isRemote: boolean
  isDefault: boolean
  /** Set when the branch is checked out in a separate working copy. */
  worktreePath?: string
}

export interface WorktreeRow {
  path: string
  /** The branch that is checked out there. */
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

const SUBJECT_LENGTH = 72
const MIN_SUBJECT_CUT = 21
const HIT_LENGTH = 200
/** What two lines of a phone show at least. */
const IN_SIGHT = 60
const BEFORE_HIT = 20

const withoutEndSeparators = (path: string) => (path.length > 1 ? path.replace(/[\\/]+$/, '') : path)

export function worktreesOf(branches: readonly GitBranch[], projectFolder: string): WorktreeRow[] {
  const taken = new Set([withoutEndSeparators(projectFolder)])
  const rows: WorktreeRow[] = []
  for (const { name, isRemote, worktreePath } of branches) {
    if (isRemote || !worktreePath) continue
    const path = withoutEndSeparators(worktreePath)
    if (taken.has(path)) continue
    taken.add(path)
    rows.push({ path, name })
  }
  return rows.sort((a, b) => a.name.localeCompare(b.name))
}

/** Empty when no branch is the default. */
export function defaultBranchOf(branches: readonly GitBranch[]): string {
  const defaults = branches.filter(branch => branch.isDefault)
  const local = defaults.find(branch => !branch.isRemote)
  return local?.name ?? defaults[0]?.name.replace(/^[^/]*\//, '') ?? ''
}

export function withStaging<Row extends { relative: string }>(
  rows: readonly Row[],
  stagedPaths: readonly string[],
  unstagedPaths: readonly string[],
): (Row & { staged: boolean; unstaged: boolean })[] {
  const stagedSet = new Set(stagedPaths)
  const unstagedSet = new Set(unstagedPaths)
  return rows.map(row => {
    const staged = stagedSet.has(row.relative)
    return { ...row, staged, unstaged: !staged || unstagedSet.has(row.relative) }
  })
}

/** `query` is what the lines were searched for. */
export function contentMatches(hits: readonly ContentSearchHit[], query: string): ContentMatch[] {
  return hits.map(({ path, lineNumber, lineText }) => ({
    path,
    name: path.slice(path.lastIndexOf('/') + 1),
    line: lineNumber,
    text: fromHit(lineText.trim(), query).slice(0, HIT_LENGTH),
  }))
}

/** A paragraph may be one line, and its beginning wouldn't say why it was found. */
function fromHit(line: string, query: string): string {
  const at = line.toLowerCase().indexOf(query.toLowerCase())
  if (at <= BEFORE_HIT) return line
  if (columnsOf(line.slice(0, at + query.length)) <= IN_SIGHT) return line
  return `…${line.slice(at - BEFORE_HIT).replace(/^[\udc00-\udfff]/, '')}`
}

/** A subject and bullets from the desktop's markdown summary; empty when it has no summary section. */
export function commitMessageFromSummary(summary: string): string {
  const [first, ...body] = summaryLines(summary)
  if (!first) return ''
  let subject = first.replace(/\.$/, '')
  if (subject.length > SUBJECT_LENGTH) {
    body.unshift(subject)
    const space = subject.lastIndexOf(' ', SUBJECT_LENGTH)
    subject = subject.slice(0, space >= MIN_SUBJECT_CUT ? space : SUBJECT_LENGTH).replace(/[,;:]$/, '')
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

function stripMarkdown(line: string): string {
  return line
    .replace(/^(?:[-*+]|\d+\.)\s+/, '')
    .replace(/`([^`]*)`/g, '$1')
    .replace(/\*\*([^*]*)\*\*/g, '$1')
    .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1')
    .trim()
}
