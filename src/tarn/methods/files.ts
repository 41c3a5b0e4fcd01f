// What screens can ask of a project's files.
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import type { FileScope } from '../conversation/types'
import { flag, id, list, number, or, record, text } from '../shapes/shapes'
import { isUnread, type OrUnread, orUnread } from '../unread'
import { type ContentMatch, contentMatches } from '../words/git'
import { filesMeant } from './filesMeant'
import type { WorkingFolder } from './git'

interface FileNames extends WorkingFolder {
  paths: readonly string[]
  /** Where each may lie besides, if nothing does by that name. */
  guesses?: readonly (string | undefined)[]
}

export interface FolderEntry {
  name: string
  isDir: boolean
}

/** A file whose name fits a search. */
export interface NamedFile {
  path: string
  name: string
}

export interface FoundFiles {
  results: NamedFile[]
  matches: OrUnread<ContentMatch[]>
  /** There are more names or lines that fit. */
  truncated?: boolean
}

/** The computer answers no more at once. */
const MOST_NAMES = 50
const MOST_LINES = 60
/** One letter stands in every file. */
const LEAST_FOR_LINES = 2

const folder = record({ entries: list(record({ name: id, kind: or(text, 'file') })) })
const names = record({ entries: or(list(record({ path: id })), []) })
const lines = record({
  matches: or(list(record({ path: id, lineNumber: or(number, 1), lineText: or(text, '') })), []),
  truncated: or(flag, false),
})

export const filesModule = {
  methods: {
    /** A path for each name asked, absolute or from the folder; null where there is no such file. */
    async 'project.resolveFiles'(computer: Computer, { paths, guesses, ...folder }: FileNames) {
      const names = paths.map((named, i) => ({ named, path: guesses?.[i] ?? named }))
      const files = await filesMeant(computer, folder, names)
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
      { projectId, worktreePath, path }: WorkingFolder & { path?: string },
    ): Promise<{ entries: FolderEntry[] }> {
      const cwd = await computer.cwd(projectId, worktreePath)
      const question = { cwd, ...(path && { relativePath: path }), depth: 1, includeFiles: true }
      const { entries } = await computer.ask('projects.listDirectories', question, folder)
      return {
        entries: entries.map(({ name, kind }) => ({ name, isDir: kind === 'directory' })).sort(foldersFirst),
      }
    },

    /** Files whose name fits, and lines that do. */
    async 'project.search'(
      computer: Computer,
      { projectId, worktreePath, query: asked }: WorkingFolder & { query: string },
    ): Promise<FoundFiles> {
      const query = asked.trim()
      if (!query) return { results: [], matches: [] }
      const cwd = await computer.cwd(projectId, worktreePath)
      const byName = { cwd, query, limit: MOST_NAMES, kind: 'file' }
      const [{ entries }, found] = await Promise.all([
        computer.ask('projects.searchEntries', byName, names),
        // The names are worth showing without the lines.
        query.length < LEAST_FOR_LINES
          ? noLines
          : orUnread(computer.ask('projects.searchContent', { cwd, query, limit: MOST_LINES }, lines)),
      ])
      return {
        results: entries.map(({ path }) => ({ path, name: path.slice(path.lastIndexOf('/') + 1) })),
        matches: isUnread(found) ? found : contentMatches(found.matches, query),
        truncated: entries.length === MOST_NAMES || (!isUnread(found) && found.truncated),
      }
    },
  },
} satisfies FeatureModule

const noLines = { matches: [], truncated: false }

// One for all: making it takes longer than comparing with it.
const byName = new Intl.Collator()

function foldersFirst(a: FolderEntry, b: FolderEntry): number {
  return Number(b.isDir) - Number(a.isDir) || byName.compare(a.name, b.name)
}
