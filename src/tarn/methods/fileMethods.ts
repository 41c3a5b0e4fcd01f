// Methods that find and list the files of a project.
import type { ComputerClient } from '../adapter/computerClient'
import type { FeatureModule } from '../adapter/computerFeatureModule'
import { flag, id, list, number, or, record, text } from '../shapes/shapes'
import { catchAsUnavailable, isUnavailable, type OrUnavailable } from '../unavailableResponseParts'
import { type ContentMatch, contentMatches } from '../words/gitAndSearchResults'
import type { ProjectOrWorktree } from './gitMethods'
import { findChatFolder, resolveMentionedFiles } from './resolveMentionedFiles'

interface ResolveFilesParams extends ProjectOrWorktree {
  paths: readonly string[]
  /** For each entry of `paths`, another path to try if no file exists at the first one. */
  guesses?: readonly (string | undefined)[]
}

export interface FolderEntry {
  name: string
  isDir: boolean
}

/** A file whose name matches a search. */
export interface FileNameMatch {
  path: string
  name: string
}

export interface FileSearchResult {
  /** Files whose names match. */
  results: FileNameMatch[]
  /** Lines whose text matches. */
  matches: OrUnavailable<ContentMatch[]>
  /** True if more names or lines match than are returned. */
  truncated?: boolean
}

/** The computer returns at most this many matches for each request. */
const MAX_NAME_MATCHES = 50
const MAX_LINE_MATCHES = 60
/** Shorter queries are only searched in file names, because nearly every file contains any given letter. */
const MIN_CONTENT_QUERY_CHARS = 2

const folderResponse = record({ entries: list(record({ name: id, kind: or(text, 'file') })) })
const nameSearchResponse = record({ entries: or(list(record({ path: id })), []) })
const contentSearchResponse = record({
  matches: or(list(record({ path: id, lineNumber: or(number, 1), lineText: or(text, '') })), []),
  truncated: or(flag, false),
})

export const filesModule = {
  methods: {
    /** Returns a path for each name, absolute or relative to the folder; null if there is no such file. */
    async 'project.resolveFiles'(
      computer: ComputerClient,
      { paths, guesses, ...folder }: ResolveFilesParams,
    ) {
      const names = paths.map((named, i) => ({ named, path: guesses?.[i] ?? named }))
      const files = await resolveMentionedFiles(computer, folder, names)
      return { paths: files.map(file => file?.path ?? null) }
    },

    /**
     * Returns the folder in which a chat works, or null if the computer doesn't know the chat. Also works for chats
     * that no list shows any more.
     */
    async 'project.placeOfChat'(computer: ComputerClient, { threadId }: { threadId: string }) {
      return { place: await findChatFolder(computer, threadId) }
    },

    /** Lists a folder of the project, subfolders first. Without a path, lists the project's root folder. */
    async 'project.files'(
      computer: ComputerClient,
      { projectId, worktreePath, path }: ProjectOrWorktree & { path?: string },
    ): Promise<{ entries: FolderEntry[] }> {
      const cwd = await computer.cwd(projectId, worktreePath)
      const payload = { cwd, ...(path && { relativePath: path }), depth: 1, includeFiles: true }
      const { entries } = await computer.query('projects.listDirectories', payload, folderResponse)
      return {
        entries: entries.map(({ name, kind }) => ({ name, isDir: kind === 'directory' })).sort(foldersFirst),
      }
    },

    /** Finds files by name, and lines by their text. */
    async 'project.search'(
      computer: ComputerClient,
      { projectId, worktreePath, query: rawQuery }: ProjectOrWorktree & { query: string },
    ): Promise<FileSearchResult> {
      const query = rawQuery.trim()
      if (!query) return { results: [], matches: [] }
      const cwd = await computer.cwd(projectId, worktreePath)
      const nameQuery = { cwd, query, limit: MAX_NAME_MATCHES, kind: 'file' }
      const [{ entries }, contentResult] = await Promise.all([
        computer.query('projects.searchEntries', nameQuery, nameSearchResponse),
        // Return the matching names even if searching the contents fails.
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

// Shared by all comparisons, because creating a collator takes longer than comparing two names.
const nameCollator = new Intl.Collator()

function foldersFirst(a: FolderEntry, b: FolderEntry): number {
  return Number(b.isDir) - Number(a.isDir) || nameCollator.compare(a.name, b.name)
}
