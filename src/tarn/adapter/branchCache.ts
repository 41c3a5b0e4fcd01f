// The branch that each project is on. Asking takes the computer a moment, so lists show the one known last, and
// the next list shows the new one.
import type { Clock } from '../clock'
import { query } from '../link/checkedLink'
import type { DesktopLink } from '../link/desktopLink'
import type { DesktopProject } from '../live/records'
import { gitStatusShape } from './gitStatus'

const MAX_AGE_MS = 120_000
const STATUS_TIMEOUT_MS = 15_000

interface CachedBranch {
  at: number
  branch: string
}

export class CurrentBranchCache {
  private readonly cache = new Map<string, CachedBranch>()
  private readonly pendingProjectIds = new Set<string>()
  /** One question at a time: a computer with a hundred projects has other things to do. */
  private queue: Promise<void> = Promise.resolve()
  private readonly link: Pick<DesktopLink, 'request'>
  private readonly clock: Clock

  constructor(link: Pick<DesktopLink, 'request'>, clock: Clock) {
    this.link = link
    this.clock = clock
  }

  /** Resolves once every branch that was asked for is known; null when none is. */
  get pendingReads(): Promise<void> | null {
    return this.pendingProjectIds.size > 0 ? this.queue : null
  }

  /** Empty until it is known. */
  branchOf(project: DesktopProject): string {
    const known = this.cache.get(project.id)
    const now = this.clock.now()
    if ((!known || now - known.at > MAX_AGE_MS) && !this.pendingProjectIds.has(project.id)) {
      this.cache.set(project.id, { at: now, branch: known?.branch ?? '' })
      this.pendingProjectIds.add(project.id)
      this.queue = this.queue.then(() => this.readBranch(project))
    }
    return known?.branch ?? ''
  }

  /** Whoever has just read it says so. Gives whether the lists don't show it yet. */
  setBranch(projectId: string, branch: string): boolean {
    const isChanged = this.cache.get(projectId)?.branch !== branch
    this.cache.set(projectId, { at: this.clock.now(), branch })
    return isChanged
  }

  private async readBranch({ id, workspaceRoot }: DesktopProject): Promise<void> {
    try {
      const options = { timeoutMs: STATUS_TIMEOUT_MS, priority: 'background' } as const
      const { branch } = await query(this.link, 'git.status', { cwd: workspaceRoot }, gitStatusShape, options)
      this.cache.set(id, { at: this.clock.now(), branch: branch ?? '' })
    } catch {
      // The old one stays; the question comes up again by itself.
    } finally {
      this.pendingProjectIds.delete(id)
    }
  }
}
