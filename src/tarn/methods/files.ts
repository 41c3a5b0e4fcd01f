// What screens can ask of a project's files.
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import type { FileScope } from '../conversation/types'
import { callsAnotherHost } from '../files/paths'
import { flag, id, list, number, optional, or, record, text } from '../shapes/shapes'
import { isUnread, type OrUnread, orUnread } from '../unread'
import { type ContentMatch, contentMatches } from '../words/git'
import type { WorkingFolder } from './git'

interface FileNames extends WorkingFolder {
  paths: readonly string[]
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
const MOST_PATHS = 50
const MOST_NAMES = 50
const MOST_LINES = 60
/** One letter stands in every file. */
const LEAST_FOR_LINES = 2

/** One for each that was asked, at its place. */
const found = optional(list(or<string | null>(text, null)))
const references = record({ paths: found, relativePaths: found })
const folder = record({ entries: list(record({ name: id, kind: or(text, 'file') })) })
const names = record({ entries: or(list(record({ path: id })), []) })
const lines = record({
  matches: or(list(record({ path: id, lineNumber: or(number, 1), lineText: or(text, '') })), []),
  truncated: or(flag, false),
})

/** What lies there under these names; null where nothing does. */
export async function filesIn(computer: Computer, cwd: string, paths: readonly string[]) {
  const relativePaths = paths.slice(0, MOST_PATHS).filter(path => !callsAnotherHost(path, cwd))
  const question = { cwd, relativePaths }
  const reply = await computer.ask('projects.resolveWorkspaceFileReferences', question, references)
  const found = reply.paths ?? reply.relativePaths ?? []
  const places = new Map(relativePaths.map((path, index) => [path, found[index]]))
  return paths.map(path => places.get(path) ?? null)
}

export const filesModule = {
  methods: {
    /** A path for each name asked, absolute or from the folder; null where there is no such file. */
    async 'project.resolveFiles'(computer: Computer, { paths, ...folder }: FileNames) {
      return {
        paths: await filesIn(computer, await computer.cwd(folder.projectId, folder.worktreePath), paths),
      }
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
        matches: isUnread(found) ? found : contentMatches(found.matches),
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
