// The computer's project agents in short. Lists ask for them in bursts, which share one answer.
import type { Computer } from '../adapter/computer'
import type { Stop } from '../clock'
import type { RequestOptionsWithTimeout } from '../link/checkedLink'
import type { ProjectsAndThreads } from '../live/shell'
import { agentSummariesShape, listedHubs, listedTarnbots, type ProjectAgentSummary } from './agentSummaries'

export const SUMMARY_CACHE_MS = 1500

interface CachedSummaries {
  /** Long ago once something was changed. */
  loadedAt: number
  /** As it was when the question began. */
  listsAtRequest: ProjectsAndThreads
  tarnbots: ProjectAgentSummary[]
  hubs: ProjectAgentSummary[]
  /** Also archived ones. */
  all: ProjectAgentSummary[]
}

type AgentListComputer = Pick<Computer, 'query' | 'link' | 'live' | 'phone' | 'listListeners'>

export class AgentList {
  private cached: CachedSummaries | null = null
  private loading: Promise<ProjectAgentSummary[]> | null = null
  private changeCount = 0
  private stopRefreshTimer: Stop | null = null
  private readonly computer: AgentListComputer

  constructor(computer: AgentListComputer) {
    this.computer = computer
  }

  /** Without archived ones. `ignoreCache` asks anew, however young the last answer is. */
  getTarnbotSummaries(ignoreCache = false): Promise<ProjectAgentSummary[]> {
    const { cached } = this
    if (cached && !ignoreCache && this.cacheAgeMs(cached) < SUMMARY_CACHE_MS) {
      if (cached.listsAtRequest !== this.computer.live.snapshot()) this.notifyListsOnExpiry(cached)
      return Promise.resolve(cached.tarnbots)
    }
    this.loading ??= this.loadSummaries().finally(() => {
      this.loading = null
    })
    return this.loading
  }

  /** Without archived ones, however old the last answer is. */
  cachedHubs(): readonly ProjectAgentSummary[] {
    return this.cached?.hubs ?? []
  }

  /**
   * The hub or Tarnbot whose chat this is, or its worker's, as it is now: also an archived one. `agentOrChatId` is the chat's or the
   * Tarnbot's own. Of an ordinary chat the computer isn't asked.
   */
  async findAgentOfChat(agentOrChatId: string): Promise<ProjectAgentSummary | undefined> {
    const known = () =>
      this.cached?.all.find(({ projectId, coordinatorThreadId, memberThreadIds }) =>
        [projectId, coordinatorThreadId, ...memberThreadIds].includes(agentOrChatId),
      )
    if (this.cached && !known()) return undefined
    // What is being told already may be from before.
    this.invalidateCache()
    // A message waits for it.
    const list = this.getTarnbotSummaries()
    this.computer.link.deferLongStreams(list)
    // A computer that doesn't say it anew has said it before.
    await list.catch(() => {})
    return known()
  }

  /** However old it is. */
  cachedTarnbot(tarnbotId: string): ProjectAgentSummary | undefined {
    return this.cached?.tarnbots.find(({ projectId }) => projectId === tarnbotId)
  }

  /** `changedAgentId`: whose chat may be another one now, or none. */
  invalidateCache(changedAgentId?: string): void {
    this.changeCount++
    if (!this.cached) return
    const list = this.cached.tarnbots.filter(({ projectId }) => projectId !== changedAgentId)
    this.cached = { ...this.cached, tarnbots: list, loadedAt: Number.NEGATIVE_INFINITY }
  }

  /** An answer that was asked for before a change may lack it, and is not good enough for anyone who waits. */
  private async loadSummaries(): Promise<ProjectAgentSummary[]> {
    const { computer } = this
    for (;;) {
      const { changeCount } = this
      const shell = computer.live.snapshot()
      const { summaries } = await computer.query('projectAgent.listSummaries', {}, agentSummariesShape)
      if (changeCount !== this.changeCount) continue
      const at = computer.phone.clock.now()
      this.cached = {
        loadedAt: at,
        listsAtRequest: shell,
        tarnbots: listedTarnbots(summaries),
        hubs: listedHubs(summaries),
        all: summaries,
      }
      return this.cached.tarnbots
    }
  }

  private cacheAgeMs({ loadedAt }: CachedSummaries): number {
    return Math.abs(this.computer.phone.clock.now() - loadedAt)
  }

  /** Chats went on since the answer: who works and who is done would otherwise stay as it was for half a minute. */
  private notifyListsOnExpiry(cached: CachedSummaries): void {
    const { listListeners, phone } = this.computer
    this.stopRefreshTimer ??= phone.clock.after(SUMMARY_CACHE_MS - this.cacheAgeMs(cached), () => {
      this.stopRefreshTimer = null
      listListeners.notify()
    })
  }
}

/** As the computer has it just now, also an archived one or a hub's. */
export async function fetchAgentSummary(
  computer: Pick<Computer, 'query'>,
  projectId: string,
  options?: RequestOptionsWithTimeout,
): Promise<ProjectAgentSummary | undefined> {
  const { summaries } = await computer.query('projectAgent.listSummaries', {}, agentSummariesShape, options)
  return summaries.find(summary => summary.projectId === projectId)
}
