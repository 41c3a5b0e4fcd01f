// What screens can ask of a project's files and of its git repository.
import type { TarnAdapter } from '../adapter/tarnAdapter'
import { isRecord, listOf, recordOf } from '../tools/payload'
import { type GitBranch, worktreesOf } from '../words/git'
import type { FeatureModule } from './featureModule'

interface WorkingFolder {
  projectId: string
  worktreePath?: string
}

export const filesModule = {
  methods: {
    /** The project's working copies beside its own folder. */
    async 'project.worktrees'(adapter: TarnAdapter, { projectId }: { projectId: string }) {
      const cwd = await adapter.cwd(projectId)
      const { branches } = recordOf(await adapter.link.request('git.listBranches', { cwd }))
      return { worktrees: worktreesOf(listOf(branches).filter(isBranch), cwd) }
    },

    /** Provisional: the whole reply also tells the branch and how it stands to the others. */
    async 'project.git'(adapter: TarnAdapter, { projectId, worktreePath }: WorkingFolder) {
      const cwd = await adapter.cwd(projectId, worktreePath)
      const { workingTree } = recordOf(await adapter.link.request('git.status', { cwd }))
      return { files: listOf(recordOf(workingTree).files).length }
    },
  },
} satisfies FeatureModule

function isBranch(value: unknown): value is GitBranch {
  return isRecord(value) && typeof value.name === 'string'
}
