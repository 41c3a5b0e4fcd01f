// Caches the current branch of each project, because the computer needs a moment to read it. Lists show the last known
// branch until they are loaded again.
import type { Clock } from '../clock'
import type { DesktopRpcLink } from '../link/desktopRpcLink'
import { query } from '../link/validatedRequests'
import type { DesktopProject } from '../live/projectAndThreadRecords'
import { gitStatusShape } from './gitStatus'

const MAX_AGE_MS = 120_000
const STATUS_TIMEOUT_MS = 15_000

interface CachedBranch {
  /** When the last read was requested or finished. */
  at: number
  branch: string
}

export class CurrentBranchCache {
  private readonly cache = new Map<string, CachedBranch>()
  private readonly pendingProjectIds = new Set<string>()
  /** Reads one branch at a time, so that a computer with a hundred projects isn't flooded with requests. */
  private queue: Promise<void> = Promise.resolve()
  private readonly link: Pick<DesktopRpcLink, 'request'>
  private readonly clock: Clock

  constructor(link: Pick<DesktopRpcLink, 'request'>, clock: Clock) {
    this.link = link
    this.clock = clock
  }

  /** Resolves when all requested branches have been read; null if none is being read. */
  get whenBranchesRead(): Promise<void> | null {
    return this.pendingProjectIds.size > 0 ? this.queue : null
  }

  /** The last known branch, or an empty string before the first read. Reads the branch again if it is outdated. */
  branchOf(project: DesktopProject): string {
    const cached = this.cache.get(project.id)
    const now = this.clock.now()
    if ((!cached || now - cached.at > MAX_AGE_MS) && !this.pendingProjectIds.has(project.id)) {
      // Set the time now, so that a branch that can't be read isn't requested again for every list.
      this.cache.set(project.id, { at: now, branch: cached?.branch ?? '' })
      this.pendingProjectIds.add(project.id)
      this.queue = this.queue.then(() => this.refreshBranch(project))
    }
    return cached?.branch ?? ''
  }

  /** Stores a branch that the caller has just read. Returns whether the lists still show a different branch. */
  setBranch(projectId: string, branch: string): boolean {
    const isChanged = this.cache.get(projectId)?.branch !== branch
    this.cache.set(projectId, { at: this.clock.now(), branch })
    return isChanged
  }

  private async refreshBranch({ id, workspaceRoot }: DesktopProject): Promise<void> {
    const cachedBefore = this.cache.get(id)
    try {
      const options = { timeoutMs: STATUS_TIMEOUT_MS, priority: 'background' } as const
      const { branch } = await query(this.link, 'git.status', { cwd: workspaceRoot }, gitStatusShape, options)
      // If a page has stored a branch since the request, this response may be older.
      if (this.cache.get(id) === cachedBefore) this.setBranch(id, branch ?? '')
    } catch {
      // Ignore the failure and keep the last known branch. It is read again when it is outdated.
    } finally {
      this.pendingProjectIds.delete(id)
    }
  }
}
