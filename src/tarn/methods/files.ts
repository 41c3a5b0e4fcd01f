// What screens can ask of a project's files.
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import type { FileScope } from '../conversation/types'
import { flag, id, list, number, or, record, text } from '../shapes/shapes'
import { catchAsUnavailable, isUnavailable, type OrUnavailable } from '../unavailableParts'
import { type ContentMatch, contentMatches } from '../words/git'
import type { ProjectOrWorktree } from './git'
import { resolveMentionedFiles } from './resolveMentionedFiles'

interface ResolveFilesParams extends ProjectOrWorktree {
  paths: readonly string[]
  /** Where each may lie besides, if nothing does by that name. */
  guesses?: readonly (string | undefined)[]
}

export interface FolderEntry {
  name: string
  isDir: boolean
}

/** A file whose name fits a search. */
export interface FileNameMatch {
  path: string
  name: string
}

export interface FileSearchResult {
  results: FileNameMatch[]
  matches: OrUnavailable<ContentMatch[]>
  /** There are more names or lines that fit. */
  truncated?: boolean
}

/** The computer answers no more at once. */
const MAX_NAME_MATCHES = 50
const MAX_LINE_MATCHES = 60
/** One letter stands in every file. */
const MIN_CONTENT_QUERY_CHARS = 2

const folderResponse = record({ entries: list(record({ name: id, kind: or(text, 'file') })) })
const nameSearchResponse = record({ entries: or(list(record({ path: id })), []) })
const contentSearchResponse = record({
  matches: or(list(record({ path: id, lineNumber: or(number, 1), lineText: or(text, '') })), []),
  truncated: or(flag, false),
})

export const filesModule = {
  methods: {
    /** A path for each name asked, absolute or from the folder; null where there is no such file. */
    async 'project.resolveFiles'(computer: Computer, { paths, guesses, ...folder }: ResolveFilesParams) {
      const names = paths.map((named, i) => ({ named, path: guesses?.[i] ?? named }))
      const files = await resolveMentionedFiles(computer, folder, names)
      return { paths: files.map(file => file?.path ?? null) }
    },

    /** Where a chat works, also one that no list has any more; null for one that the computer doesn't tell of. */
    async 'project.placeOfChat'(computer: Computer, { threadId }: { threadId: string }) {
      await computer.live.whenShellReady()
      const chat = computer.live.threads.get(threadId)
      if (!chat) return { place: null }
      const { projectId, worktreePath } = chat
      const place: FileScope = { projectId, threadId, ...(worktreePath && { worktreePath }) }
      return { place }
    },

    /** What lies in a folder of the project, folders first. Without a path it is the project's own. */
    async 'project.files'(
      computer: Computer,
      { projectId, worktreePath, path }: ProjectOrWorktree & { path?: string },
    ): Promise<{ entries: FolderEntry[] }> {
      const cwd = await computer.cwd(projectId, worktreePath)
      const payload = { cwd, ...(path && { relativePath: path }), depth: 1, includeFiles: true }
      const { entries } = await computer.query('projects.listDirectories', payload, folderResponse)
      return {
        entries: entries.map(({ name, kind }) => ({ name, isDir: kind === 'directory' })).sort(foldersFirst),
      }
    },

    /** Files whose name fits, and lines that do. */
    async 'project.search'(
      computer: Computer,
      { projectId, worktreePath, query: rawQuery }: ProjectOrWorktree & { query: string },
    ): Promise<FileSearchResult> {
      const query = rawQuery.trim()
      if (!query) return { results: [], matches: [] }
      const cwd = await computer.cwd(projectId, worktreePath)
      const nameQuery = { cwd, query, limit: MAX_NAME_MATCHES, kind: 'file' }
      const [{ entries }, contentResult] = await Promise.all([
        computer.query('projects.searchEntries', nameQuery, nameSearchResponse),
        // The names are worth showing without the lines.
        query.length < MIN_CONTENT_QUERY_CHARS
          ? NO_LINE_MATCHES
          : catchAsUnavailable(
              computer.query(
                'projects.searchContent',
                { cwd, query, limit: MAX_LINE_MATCHES },
                contentSearchResponse,
              ),
            ),
      ])
      return {
        results: entries.map(({ path }) => ({ path, name: path.slice(path.lastIndexOf('/') + 1) })),
        matches: isUnavailable(contentResult) ? contentResult : contentMatches(contentResult.matches, query),
        truncated:
          entries.length === MAX_NAME_MATCHES || (!isUnavailable(contentResult) && contentResult.truncated),
      }
    },
  },
} satisfies FeatureModule

const NO_LINE_MATCHES = { matches: [], truncated: false }

// One for all: making it takes longer than comparing with it.
const nameCollator = new Intl.Collator()

function foldersFirst(a: FolderEntry, b: FolderEntry): number {
  return Number(b.isDir) - Number(a.isDir) || nameCollator.compare(a.name, b.name)
}
