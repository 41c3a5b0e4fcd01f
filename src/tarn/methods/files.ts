// What screens can ask of a project's files and of its git repository.
import { t } from '@/i18n'
import type { TarnAdapter } from '../adapter/tarnAdapter'
import { parseUnifiedPatch, type StatusFile, withStatusOnly } from '../files/unifiedPatch'
import { TarnRpcError } from '../link/failures'
import { isRecord, listOf, recordOf } from '../tools/payload'
import { type GitBranch, worktreesOf } from '../words/git'
import { gitFailureMessage } from '../words/gitFailures'
import type { FeatureModule } from './featureModule'

interface WorkingFolder {
  projectId: string
  worktreePath?: string
}

interface FileNames extends WorkingFolder {
  paths: readonly string[]
}

/** The computer answers no more at once. */
const MOST_PATHS = 50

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

    /** What was changed since the last commit, file by file. */
    async 'project.changes'(adapter: TarnAdapter, { projectId, worktreePath }: WorkingFolder) {
      const cwd = await adapter.cwd(projectId, worktreePath)
      const [status, diff] = await Promise.all([
        adapter.link.request('git.status', { cwd }),
        adapter.link.request('git.readWorkingTreeDiff', { cwd, scope: 'workingTree' }),
      ]).catch(failure => {
        const { known, detail } = gitFailureMessage(String(failure?.message ?? failure), 'changes')
        throw new TarnRpcError([known && t(known), detail].filter(Boolean).join(' '))
      })
      const { branch, workingTree } = recordOf(status)
      const { patch } = recordOf(diff)
      const changed = listOf(recordOf(workingTree).files).filter(isStatusFile)
      return {
        branch: typeof branch === 'string' ? branch : '',
        files: withStatusOnly(parseUnifiedPatch(typeof patch === 'string' ? patch : ''), changed),
      }
    },

    /** An absolute path for each name asked, or null where there is no such file. */
    async 'project.resolveFiles'(adapter: TarnAdapter, { paths, ...folder }: FileNames) {
      const cwd = await adapter.cwd(folder.projectId, folder.worktreePath)
      const relativePaths = paths.slice(0, MOST_PATHS)
      const reply = recordOf(
        await adapter.link.request('projects.resolveWorkspaceFileReferences', { cwd, relativePaths }),
      )
      const found = listOf(reply.paths ?? reply.relativePaths)
      return { paths: paths.map((_, index) => (typeof found[index] === 'string' ? found[index] : null)) }
    },
  },
} satisfies FeatureModule

function isStatusFile(value: unknown): value is StatusFile {
  return isRecord(value) && typeof value.path === 'string'
}

function isBranch(value: unknown): value is GitBranch {
  return isRecord(value) && typeof value.name === 'string'
}
