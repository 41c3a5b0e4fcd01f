// The branch that each project is on. Asking takes the computer a moment, so lists show the one known last, and
// the next list shows the new one.
import type { Clock } from '../clock'
import { ask } from '../link/ask'
import type { DesktopLink } from '../link/desktopLink'
import type { DesktopProject } from '../live/records'
import { gitStatus } from './gitStatus'

const FRESH_MS = 120_000
const ANSWER_MS = 15_000

interface KnownBranch {
  at: number
  branch: string
}

export class Branches {
  private readonly known = new Map<string, KnownBranch>()
  private readonly asked = new Set<string>()
  /** One question at a time: a computer with a hundred projects has other things to do. */
  private queue: Promise<void> = Promise.resolve()
  private readonly link: Pick<DesktopLink, 'request'>
  private readonly clock: Clock

  constructor(link: Pick<DesktopLink, 'request'>, clock: Clock) {
    this.link = link
    this.clock = clock
  }

  /** Resolves once every branch that was asked for is known; null when none is. */
  get coming(): Promise<void> | null {
    return this.asked.size > 0 ? this.queue : null
  }

  /** Empty until it is known. */
  of(project: DesktopProject): string {
    const known = this.known.get(project.id)
    const now = this.clock.now()
    if ((!known || now - known.at > FRESH_MS) && !this.asked.has(project.id)) {
      this.known.set(project.id, { at: now, branch: known?.branch ?? '' })
      this.asked.add(project.id)
      this.queue = this.queue.then(() => this.ask(project))
    }
    return known?.branch ?? ''
  }

  /** Whoever has just read it says so. Gives whether the lists don't show it yet. */
  learn(projectId: string, branch: string): boolean {
    const isNews = this.known.get(projectId)?.branch !== branch
    this.known.set(projectId, { at: this.clock.now(), branch })
    return isNews
  }

  private async ask({ id, workspaceRoot }: DesktopProject): Promise<void> {
    try {
      const options = { timeoutMs: ANSWER_MS, priority: 'background' } as const
      const { branch } = await ask(this.link, 'git.status', { cwd: workspaceRoot }, gitStatus, options)
      this.known.set(id, { at: this.clock.now(), branch: branch ?? '' })
    } catch {
      // The old one stays; the question comes up again by itself.
    } finally {
      this.asked.delete(id)
    }
  }
}
