// Stores the agents that have their own project (Tarnbots and hub coordinators), and manages their chats, workers and
// folders.
import { randomUUID } from 'node:crypto'
import type { AgentRunner } from '../agent/agentRunner.ts'
import type { Stop } from '../clock.ts'
import type { DesktopStateStorage, PersistentStateStore } from '../desktopStateStorage.ts'
import { RequestError } from '../service/requestError.ts'
import { createEmptyThread } from '../workspace/createEmptyThread.ts'
import type { DesktopWorkspace } from '../workspace/desktopWorkspace.ts'
import type { ModelSelection, Thread } from '../workspace/workspaceTypes.ts'
import {
  AGENT_PROJECTS_FOLDER,
  applyProjectAgentEvent,
  type ProjectAgent,
  type ProjectAgentEvent,
} from './projectAgentState.ts'

/**
 * Marks the threads in which Tarnbots reply to rooms: their `subagentAgentId` starts with this prefix. Lists don't show
 * these threads.
 */
const ROOM_THREAD_PREFIX = 'room:'

export class ProjectAgentRegistry {
  readonly store: PersistentStateStore<ProjectAgent[], ProjectAgentEvent>
  readonly workspace: DesktopWorkspace
  private readonly agents: AgentRunner

  constructor(
    storage: DesktopStateStorage,
    workspace: DesktopWorkspace,
    agents: AgentRunner,
    sample: () => ProjectAgent[],
  ) {
    this.workspace = workspace
    this.agents = agents
    this.store = storage.openStore<ProjectAgent[], ProjectAgentEvent>(
      'project-agents',
      // Skip sample agents whose project is missing, as in data from older versions of the desktop.
      () => sample().filter(({ projectId }) => workspace.findProject(projectId)),
      applyProjectAgentEvent,
    )
    const coordinatorOf = (threadId: string) =>
      this.store.current.find(({ coordinatorThreadId }) => coordinatorThreadId === threadId)
    agents.delegation = {
      // A coordinator starts its workers in each of its linked projects in turn.
      workerProjectId: threadId => {
        const { linkedProjectIds = [], workerThreadIds = [] } = coordinatorOf(threadId) ?? {}
        return linkedProjectIds[workerThreadIds.length % linkedProjectIds.length] ?? null
      },
      workerOverrides: threadId => {
        const routing = coordinatorOf(threadId)?.workerRouting
        if (!routing) return {}
        const { modelSelection, runtimeMode = 'approval-required' } = routing
        return { runtimeMode, ...(modelSelection && { modelSelection }) }
      },
      onWorkerStarted: (threadId, workerId) => {
        const agent = coordinatorOf(threadId)
        if (agent)
          this.update(agent.projectId, { workerThreadIds: [...(agent.workerThreadIds ?? []), workerId] })
      },
    }
  }

  /** Calls the listener when the agent, its project, or a chat of the agent or its workers changes. */
  subscribe(projectId: string, listener: () => void): Stop {
    const stops = [
      this.store.subscribe(event => {
        if ((event.type === 'put' ? event.agent.projectId : event.projectId) === projectId) listener()
      }),
      this.workspace.subscribe(change => {
        const isRelevant =
          (change.kind === 'project-upserted' && change.project.id === projectId) ||
          (change.kind === 'thread-upserted' &&
            (change.thread.projectId === projectId ||
              this.find(projectId)?.workerThreadIds?.includes(change.thread.id)))
        if (isRelevant) listener()
      }),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }

  find(projectId: string): ProjectAgent | undefined {
    return this.store.current.find(agent => agent.projectId === projectId)
  }

  get(projectId: string): ProjectAgent {
    const agent = this.find(projectId)
    if (!agent) throw new RequestError('There is no such agent.', { code: 'NOT_FOUND' })
    return agent
  }

  save(agent: ProjectAgent): ProjectAgent {
    this.store.record({ type: 'put', agent })
    return agent
  }

  update(projectId: string, change: Partial<ProjectAgent>): ProjectAgent {
    return this.save({ ...this.get(projectId), ...change })
  }

  /** True for a Tarnbot that can reply, which means that it is neither paused nor archived. */
  canTarnbotReply(projectId: string): boolean {
    return this.find(projectId)?.agentKind === 'tarnbot' && !this.isPausedOrArchived(projectId)
  }

  /** While this is true, the agent's scheduled tasks wait. */
  isPausedOrArchived(projectId: string): boolean {
    const agent = this.find(projectId)
    return Boolean(agent?.pausedAt || agent?.archivedAt)
  }

  createChat(projectId: string, title: string, modelSelection: ModelSelection): string {
    const start = {
      id: randomUUID(),
      projectId,
      title,
      modelSelection,
      at: this.workspace.currentIsoTime(),
    }
    this.workspace.addThread(createEmptyThread(start))
    return start.id
  }

  /** Creates the thread in which a Tarnbot works on its replies in a room. */
  createRoomThread({ projectId, ...agent }: ProjectAgent, roomId: string, title: string): string {
    const { coordinatorModelSelection: modelSelection } = agent
    const start = {
      id: randomUUID(),
      projectId,
      title,
      modelSelection,
      at: this.workspace.currentIsoTime(),
    }
    this.workspace.addThread({ ...createEmptyThread(start), subagentAgentId: ROOM_THREAD_PREFIX + roomId })
    return start.id
  }

  threadsOfProject(projectId: string): Thread[] {
    return this.workspace.allThreads().filter(thread => thread.projectId === projectId)
  }

  workerThreadsOf({ projectId, coordinatorThreadId, workerThreadIds = [] }: ProjectAgent): Thread[] {
    const workerIds = new Set(workerThreadIds)
    return this.workspace
      .allThreads()
      .filter(
        ({ id, projectId: threadProjectId, subagentAgentId }) =>
          (threadProjectId === projectId || workerIds.has(id)) &&
          id !== coordinatorThreadId &&
          !subagentAgentId?.startsWith(ROOM_THREAD_PREFIX),
      )
  }

  interruptProjectThreads(projectId: string): void {
    const workerIds = this.find(projectId)?.workerThreadIds ?? []
    for (const id of [...this.threadsOfProject(projectId).map(({ id }) => id), ...workerIds])
      this.agents.interruptAndClearQueue(id)
  }

  deleteProjectAndAgent(projectId: string): void {
    this.interruptProjectThreads(projectId)
    for (const { id } of this.threadsOfProject(projectId)) this.workspace.removeThread(id)
    const { workspaceRoot } = this.workspace.findProject(projectId)!
    if (this.find(projectId)) this.store.record({ type: 'removed', projectId })
    this.workspace.projects.record({ type: 'project.removed', projectId })
    // Keep the folder if it contains another project's folder, or is inside one.
    const isShared = this.workspace.projects.current.some(
      other =>
        other.kind !== 'chat' &&
        (`${other.workspaceRoot}/`.startsWith(`${workspaceRoot}/`) ||
          workspaceRoot.startsWith(`${other.workspaceRoot}/`)),
    )
    if (workspaceRoot.startsWith(`${AGENT_PROJECTS_FOLDER}/`) && !isShared)
      this.workspace.disk.removeFileOrFolder(workspaceRoot)
  }
}

export const isThreadRunning = ({ session }: Thread): boolean =>
  session?.status === 'running' || session?.status === 'starting'
