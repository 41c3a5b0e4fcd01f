// What screens can ask of a project's files.
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { listOf, recordOf } from '../tools/payload'
import type { WorkingFolder } from './git'

interface FileNames extends WorkingFolder {
  paths: readonly string[]
}

/** The computer answers no more at once. */
const MOST_PATHS = 50

export const filesModule = {
  methods: {
    /** An absolute path for each name asked, or null where there is no such file. */
    async 'project.resolveFiles'(computer: Computer, { paths, ...folder }: FileNames) {
      const cwd = await computer.cwd(folder.projectId, folder.worktreePath)
      const relativePaths = paths.slice(0, MOST_PATHS)
      const reply = recordOf(
        await computer.link.request('projects.resolveWorkspaceFileReferences', { cwd, relativePaths }),
      )
      const found = listOf(reply.paths ?? reply.relativePaths)
      return { paths: paths.map((_, index) => (typeof found[index] === 'string' ? found[index] : null)) }
    },
  },
} satisfies FeatureModule
