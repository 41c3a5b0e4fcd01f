// Summaries of the computer's project agents. Lists request them in bursts, so the response is cached for a moment.
import { userRequestOf } from '../adapter/activityStatus'
import type { ComputerClient } from '../adapter/computerClient'
import { isBusy } from '../adapter/listedProjectsAndChats'
import type { Stop } from '../clock'
import type { RequestOptionsWithTimeout } from '../link/validatedRequests'
import type { ProjectsAndThreads } from '../live/projectsAndThreads'
import { agentSummariesShape, listedHubs, listedTarnbots, type ProjectAgentSummary } from './agentSummaries'

export const SUMMARY_CACHE_MS = 1500

interface CachedSummaries {
  /** Time of the response, or `-Infinity` after a change. */
  loadedAt: number
  /** The computer's projects and threads when the request was sent. */
  listsAtRequest: ProjectsAndThreads
  tarnbots: ProjectAgentSummary[]
  hubs: ProjectAgentSummary[]
  /** Includes archived agents. */
  all: ProjectAgentSummary[]
}

type AgentSummaryCacheComputer = Pick<ComputerClient, 'query' | 'link' | 'live' | 'phone' | 'listListeners'>

export class AgentSummaryCache {
  private cached: CachedSummaries | null = null
  private loading: Promise<ProjectAgentSummary[]> | null = null
  private changeCount = 0
  private stopRefreshTimer: Stop | null = null
  private readonly computer: AgentSummaryCacheComputer

  constructor(computer: AgentSummaryCacheComputer) {
    this.computer = computer
  }

  /**
   * Returns the Tarnbots that aren't archived. With `ignoreCache`, requests them again even if the last response is
   * recent.
   */
  getTarnbotSummaries(ignoreCache = false): Promise<ProjectAgentSummary[]> {
    const { cached } = this
    if (cached && !ignoreCache && this.cacheAgeMs(cached) < SUMMARY_CACHE_MS) {
      const { live, phone } = this.computer
      // In the background, the timer for a later refresh may not run, so request the agents again now if it matters.
      if (!phone.isInBackground?.() || !this.hasIdleChatChanged(cached)) {
        if (cached.listsAtRequest !== live.snapshot()) this.scheduleListRefresh(cached)
        return Promise.resolve(cached.tarnbots)
      }
    }
    this.loading ??= this.loadSummaries().finally(() => {
      this.loading = null
    })
    return this.loading
  }

  /** Returns the hubs that aren't archived, from the last response, however old. */
  cachedHubSummaries(): readonly ProjectAgentSummary[] {
    return this.cached?.hubs ?? []
  }

  /**
   * Finds the hub or Tarnbot to which a chat belongs, even if it is archived. `agentOrChatId` is the ID of the agent,
   * of its chat, or of a worker's chat.
   */
  async findAgent(agentOrChatId: string): Promise<ProjectAgentSummary | undefined> {
    const findCachedAgent = () =>
      this.cached?.all.find(({ projectId, coordinatorThreadId, memberThreadIds }) =>
        [projectId, coordinatorThreadId, ...memberThreadIds].includes(agentOrChatId),
      )
    if (this.cached && !findCachedAgent()) return undefined
    // Request the agents again, because a response that is already on its way may be outdated.
    this.invalidateCache()
    // The user's message waits for this response, so long chats must not delay it.
    const response = this.getTarnbotSummaries()
    this.computer.link.deferLargeStreams(response)
    // If the request fails, use the last response.
    await response.catch(() => {})
    return findCachedAgent()
  }

  /** Returns the Tarnbot from the last response, however old. */
  cachedTarnbotSummary(tarnbotId: string): ProjectAgentSummary | undefined {
    return this.cached?.tarnbots.find(({ projectId }) => projectId === tarnbotId)
  }

  /** Returns the hub or Tarnbot from the last response, however old, even if it is archived. */
  cachedAgentSummary(agentId: string): ProjectAgentSummary | undefined {
    return this.cached?.all.find(({ projectId }) => projectId === agentId)
  }

  /**
   * Makes the next call of `getTarnbotSummaries` request the agents again. If an agent's chat may have been replaced or
   * deleted, pass its `changedAgentId`, so that the old chat is no longer used.
   */
  invalidateCache(changedAgentId?: string): void {
    this.changeCount++
    if (!this.cached) return
    const otherTarnbots = this.cached.tarnbots.filter(({ projectId }) => projectId !== changedAgentId)
    this.cached = { ...this.cached, tarnbots: otherTarnbots, loadedAt: Number.NEGATIVE_INFINITY }
  }

  /** Requests the agents again if something changed during the request, because the response may lack the change. */
  private async loadSummaries(): Promise<ProjectAgentSummary[]> {
    const { computer } = this
    for (;;) {
      const { changeCount } = this
      const listsAtRequest = computer.live.snapshot()
      const { summaries } = await computer.query('projectAgent.listSummaries', {}, agentSummariesShape)
      if (changeCount !== this.changeCount) continue
      const at = computer.phone.clock.now()
      this.cached = {
        loadedAt: at,
        listsAtRequest,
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

  /**
   * Whether a chat that isn't working, or that waits for the user, has changed since the request. Chats that are working
   * change with every step, which would cause too many requests.
   */
  private hasIdleChatChanged({ listsAtRequest }: CachedSummaries): boolean {
    const { live, phone } = this.computer
    return [...live.snapshot().threads.values()].some(
      thread =>
        thread !== listsAtRequest.threads.get(thread.id) && (userRequestOf(thread) || !isBusy(thread, phone)),
    )
  }

  /**
   * Makes the lists request the agents again when the cached response expires. Otherwise they would show outdated
   * activity for half a minute.
   */
  private scheduleListRefresh(cached: CachedSummaries): void {
    const { listListeners, phone } = this.computer
    this.stopRefreshTimer ??= phone.clock.after(SUMMARY_CACHE_MS - this.cacheAgeMs(cached), () => {
      this.stopRefreshTimer = null
      listListeners.notify()
    })
  }
}

/** Requests the current summary of an agent. Also finds archived agents and hubs. */
export async function fetchAgentSummary(
  computer: Pick<ComputerClient, 'query'>,
  projectId: string,
  options?: RequestOptionsWithTimeout,
): Promise<ProjectAgentSummary | undefined> {
  const { summaries } = await computer.query('projectAgent.listSummaries', {}, agentSummariesShape, options)
  return summaries.find(summary => summary.projectId === projectId)
}
