// What screens can ask of a project's files.
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { list, optional, or, record, text } from '../shapes/shapes'
import type { WorkingFolder } from './git'

interface FileNames extends WorkingFolder {
  paths: readonly string[]
}

/** The computer answers no more at once. */
const MOST_PATHS = 50

/** One for each that was asked, at its place. */
const found = optional(list(or<string | null>(text, null)))
const references = record({ paths: found, relativePaths: found })

export const filesModule = {
  methods: {
    /** An absolute path for each name asked, or null where there is no such file. */
    async 'project.resolveFiles'(computer: Computer, { paths, ...folder }: FileNames) {
      const cwd = await computer.cwd(folder.projectId, folder.worktreePath)
      const relativePaths = paths.slice(0, MOST_PATHS)
      const question = { cwd, relativePaths }
      const reply = await computer.ask('projects.resolveWorkspaceFileReferences', question, references)
      const found = reply.paths ?? reply.relativePaths ?? []
      return { paths: paths.map((_, index) => found[index] ?? null) }
    },
  },
} satisfies FeatureModule
