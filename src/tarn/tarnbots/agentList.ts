// The computer's project agents in short. Lists ask for them in bursts, which share one answer.
import type { Computer } from '../adapter/computer'
import type { Stop } from '../clock'
import type { AskOptions } from '../link/ask'
import type { Shell } from '../live/shell'
import { agentSummaries, listedHubs, listedTarnbots, type ProjectAgentSummary } from './summaries'

export const SUMMARY_CACHE_MS = 1500

interface Held {
  /** Long ago once something was changed. */
  at: number
  /** As it was when the question began. */
  shell: Shell
  list: ProjectAgentSummary[]
  hubs: ProjectAgentSummary[]
  /** Also archived ones. */
  all: ProjectAgentSummary[]
}

type Desk = Pick<Computer, 'ask' | 'link' | 'live' | 'phone' | 'listNews'>

export class AgentList {
  private held: Held | null = null
  private loading: Promise<ProjectAgentSummary[]> | null = null
  private changes = 0
  private stopLook: Stop | null = null
  private readonly computer: Desk

  constructor(computer: Desk) {
    this.computer = computer
  }

  /** Without archived ones. `force` asks anew, however young the last answer is. */
  summaries(force = false): Promise<ProjectAgentSummary[]> {
    const { held } = this
    if (held && !force && this.ageOf(held) < SUMMARY_CACHE_MS) {
      if (held.shell !== this.computer.live.snapshot()) this.lookAgain(held)
      return Promise.resolve(held.list)
    }
    this.loading ??= this.load().finally(() => {
      this.loading = null
    })
    return this.loading
  }

  /** Without archived ones, however old the last answer is. */
  knownHubs(): readonly ProjectAgentSummary[] {
    return this.held?.hubs ?? []
  }

  /**
   * The hub or Tarnbot whose chat this is, or its worker's, as it is now: also an archived one. `id` is the chat's or the
   * Tarnbot's own. Of an ordinary chat the computer isn't asked.
   */
  async agentIn(id: string): Promise<ProjectAgentSummary | undefined> {
    const known = () =>
      this.held?.all.find(({ projectId, coordinatorThreadId, memberThreadIds }) =>
        [projectId, coordinatorThreadId, ...memberThreadIds].includes(id),
      )
    if (this.held && !known()) return undefined
    // What is being told already may be from before.
    this.changed()
    // A message waits for it.
    const list = this.summaries()
    this.computer.link.holdLongChats(list)
    // A computer that doesn't say it anew has said it before.
    await list.catch(() => {})
    return known()
  }

  /** However old it is. */
  known(tarnbotId: string): ProjectAgentSummary | undefined {
    return this.held?.list.find(({ projectId }) => projectId === tarnbotId)
  }

  /** `goneId`: whose chat may be another one now, or none. */
  changed(goneId?: string): void {
    this.changes++
    if (!this.held) return
    const list = this.held.list.filter(({ projectId }) => projectId !== goneId)
    this.held = { ...this.held, list, at: Number.NEGATIVE_INFINITY }
  }

  /** An answer that was asked for before a change may lack it, and is not good enough for anyone who waits. */
  private async load(): Promise<ProjectAgentSummary[]> {
    const { computer } = this
    for (;;) {
      const { changes } = this
      const shell = computer.live.snapshot()
      const { summaries } = await computer.ask('projectAgent.listSummaries', {}, agentSummaries)
      if (changes !== this.changes) continue
      const at = computer.phone.clock.now()
      this.held = {
        at,
        shell,
        list: listedTarnbots(summaries),
        hubs: listedHubs(summaries),
        all: summaries,
      }
      return this.held.list
    }
  }

  private ageOf({ at }: Held): number {
    return Math.abs(this.computer.phone.clock.now() - at)
  }

  /** Chats went on since the answer: who works and who is done would otherwise stay as it was for half a minute. */
  private lookAgain(held: Held): void {
    const { listNews, phone } = this.computer
    this.stopLook ??= phone.clock.after(SUMMARY_CACHE_MS - this.ageOf(held), () => {
      this.stopLook = null
      listNews.tell()
    })
  }
}

/** As the computer has it just now, also an archived one or a hub's. */
export async function agentNow(
  computer: Pick<Computer, 'ask'>,
  projectId: string,
  options?: AskOptions,
): Promise<ProjectAgentSummary | undefined> {
  const { summaries } = await computer.ask('projectAgent.listSummaries', {}, agentSummaries, options)
  return summaries.find(summary => summary.projectId === projectId)
}
