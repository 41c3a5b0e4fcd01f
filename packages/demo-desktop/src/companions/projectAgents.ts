// The agents of projects as this desktop keeps them, with all that is theirs: chats, workers, notes and a library.
import { randomUUID } from 'node:crypto'
import type { Agents } from '../agent/agents.ts'
import type { Stop } from '../clock.ts'
import type { Kept, Memory } from '../keep.ts'
import { Refusal } from '../service/refusal.ts'
import { emptyThread } from '../workspace/emptyThread.ts'
import type { ModelSelection, Thread } from '../workspace/records.ts'
import type { Workspace } from '../workspace/workspace.ts'
import { type AgentEvent, applyAgentEvent, GROUPS_ROOT, type ProjectAgent } from './records.ts'

/** Their threads in rooms are found in no list. */
const ROOM_THREAD = 'room:'

/**
 * Writes are recorded as events in `kept` and reads go to `kept.now`. An agent is identified by
 * the id of its project. The hooks in `agents.delegation` get only a thread's id, so they first
 * look up the agent that has this thread as its coordinator.
 */
export class ProjectAgents {
  readonly kept: Kept<ProjectAgent[], AgentEvent>
  readonly workspace: Workspace
  private readonly agents: Agents

  constructor(memory: Memory, workspace: Workspace, agents: Agents, sample: () => ProjectAgent[]) {
    this.workspace = workspace
    this.agents = agents
    this.kept = memory.keep<ProjectAgent[], AgentEvent>(
      'project-agents',
      // A desktop that was opened before there were any has none of the sample's projects.
      () => sample().filter(({ projectId }) => workspace.project(projectId)),
      applyAgentEvent,
    )
    // Finds nothing for a thread that is no coordinator. The hooks below then fall back to null,
    // to no overrides, or to doing nothing.
    const coordinatorOf = (threadId: string) =>
      this.kept.now.find(({ coordinatorThreadId }) => coordinatorThreadId === threadId)
    agents.delegation = {
      // A coordinator spreads its work over all projects that it may work in.
      projectFor: threadId => {
        const { linkedProjectIds = [], workerThreadIds = [] } = coordinatorOf(threadId) ?? {}
        // The number of workers so far picks the project: with three linked projects and four
        // workers, 4 % 3 is 1, so the second one is next. Without linked projects the index is
        // NaN, which finds nothing and gives null.
        return linkedProjectIds[workerThreadIds.length % linkedProjectIds.length] ?? null
      },
      runsWith: threadId => {
        const routing = coordinatorOf(threadId)?.workerRouting
        if (!routing) return {}
        const { modelSelection, runtimeMode = 'approval-required' } = routing
        // `modelSelection` is left out when it isn't set, instead of being there as undefined.
        return { runtimeMode, ...(modelSelection && { modelSelection }) }
      },
      began: (threadId, workerId) => {
        const agent = coordinatorOf(threadId)
        // The longer list also moves `projectFor` on to the next linked project.
        if (agent)
          this.change(agent.projectId, { workerThreadIds: [...(agent.workerThreadIds ?? []), workerId] })
      },
    }
  }

  /** Tells of everything that phones can see of one agent: its record, its project and its workers' chats. */
  follow(projectId: string, listener: () => void): Stop {
    const stops = [
      this.kept.follow(event => {
        if ((event.type === 'put' ? event.agent.projectId : event.projectId) === projectId) listener()
      }),
      this.workspace.follow(change => {
        // A worker's chat may belong to another project, so its id is looked up too. The list is
        // read at each change, which covers workers that began after `follow` was called.
        const concerns =
          (change.kind === 'project-upserted' && change.project.id === projectId) ||
          (change.kind === 'thread-upserted' &&
            (change.thread.projectId === projectId ||
              this.find(projectId)?.workerThreadIds?.includes(change.thread.id)))
        if (concerns) listener()
      }),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }

  find(projectId: string): ProjectAgent | undefined {
    return this.kept.now.find(agent => agent.projectId === projectId)
  }

  get(projectId: string): ProjectAgent {
    const agent = this.find(projectId)
    if (!agent) throw new Refusal('There is no such agent.', { code: 'NOT_FOUND' })
    return agent
  }

  put(agent: ProjectAgent): ProjectAgent {
    this.kept.record({ type: 'put', agent })
    return agent
  }

  /**
   * Merges only the top level: a list or an object such as `workerRouting` is replaced whole, so
   * callers pass it complete. An unknown project throws before anything is recorded.
   */
  change(projectId: string, change: Partial<ProjectAgent>): ProjectAgent {
    return this.put({ ...this.get(projectId), ...change })
  }

  /** It can answer. */
  isAvailable(projectId: string): boolean {
    // The check of the kind also makes this false for an unknown project, which `isResting` alone
    // would let through.
    return this.find(projectId)?.agentKind === 'tarnbot' && !this.isResting(projectId)
  }

  /** Its tasks wait until it is back. */
  isResting(projectId: string): boolean {
    const agent = this.find(projectId)
    return Boolean(agent?.pausedAt || agent?.archivedAt)
  }

  beginChat(projectId: string, title: string, modelSelection: ModelSelection): string {
    const start = { id: randomUUID(), projectId, title, modelSelection, at: this.workspace.at() }
    this.workspace.addThread(emptyThread(start))
    return start.id
  }

  /** Its own thread in a room. */
  beginRoomThread({ projectId, ...agent }: ProjectAgent, roomId: string, title: string): string {
    const { coordinatorModelSelection: modelSelection } = agent
    const start = { id: randomUUID(), projectId, title, modelSelection, at: this.workspace.at() }
    // `Rooms` finds the room of a thread by this exact text, and `workersOf` leaves such threads
    // out by the prefix. All three have to agree.
    this.workspace.addThread({ ...emptyThread(start), subagentAgentId: ROOM_THREAD + roomId })
    return start.id
  }

  threadsOf(projectId: string): Thread[] {
    return this.workspace.allThreads().filter(thread => thread.projectId === projectId)
  }

  /**
   * Goes through the existing threads instead of the ids, so a worker in the agent's own project
   * is listed once, and an id without a thread is passed over.
   */
  workersOf({ projectId, coordinatorThreadId, workerThreadIds = [] }: ProjectAgent): Thread[] {
    const elsewhere = new Set(workerThreadIds)
    return this.workspace
      .allThreads()
      .filter(
        ({ id, projectId: place, subagentAgentId }) =>
          (place === projectId || elsewhere.has(id)) &&
          id !== coordinatorThreadId &&
          !subagentAgentId?.startsWith(ROOM_THREAD),
      )
  }

  stopEverything(projectId: string): void {
    const elsewhere = this.find(projectId)?.workerThreadIds ?? []
    for (const id of [...this.threadsOf(projectId).map(({ id }) => id), ...elsewhere])
      this.agents.interrupt(id)
  }

  /**
   * The order matters: `stopEverything` needs the agent's record to find workers in other
   * projects, and the folder's path is read before the project is removed. Workers elsewhere are
   * interrupted, but their threads stay.
   */
  remove(projectId: string): void {
    this.stopEverything(projectId)
    for (const { id } of this.threadsOf(projectId)) this.workspace.removeThread(id)
    const { workspaceRoot } = this.workspace.project(projectId)!
    if (this.find(projectId)) this.kept.record({ type: 'removed', projectId })
    // Recorded before the folders are compared, since the project would otherwise match its own
    // folder and count as shared.
    this.workspace.projects.record({ type: 'project.removed', projectId })
    // One of another project may lie in it, or around it.
    const isShared = this.workspace.projects.now.some(
      other =>
        other.kind !== 'chat' &&
        (`${other.workspaceRoot}/`.startsWith(`${workspaceRoot}/`) ||
          workspaceRoot.startsWith(`${other.workspaceRoot}/`)),
    )
    // Only folders below the root are deleted, so a project that lies elsewhere keeps its files.
    // The slash keeps the root itself out, and in the comparison above it keeps `/a/bc` from
    // counting as part of `/a/b`.
    if (workspaceRoot.startsWith(`${GROUPS_ROOT}/`) && !isShared) this.workspace.disk.remove(workspaceRoot)
  }
}

export const isAtWork = ({ session }: Thread): boolean =>
  session?.status === 'running' || session?.status === 'starting'
