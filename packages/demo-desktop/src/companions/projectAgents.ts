// The agents of projects as this desktop keeps them, with all that is theirs: chats, workers, notes and a library.
import { randomUUID } from 'node:crypto'
import type { Agents } from '../agent/agents.ts'
import type { Kept, Memory } from '../keep.ts'
import { Refusal } from '../service/refusal.ts'
import { emptyThread } from '../workspace/emptyThread.ts'
import type { ModelSelection, Thread } from '../workspace/records.ts'
import type { Workspace } from '../workspace/workspace.ts'
import { type AgentEvent, applyAgentEvent, GROUPS_ROOT, type ProjectAgent } from './records.ts'

/** Their threads in rooms are found in no list. */
const ROOM_THREAD = 'room:'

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

  change(projectId: string, change: Partial<ProjectAgent>): ProjectAgent {
    return this.put({ ...this.get(projectId), ...change })
  }

  /** It can answer. */
  isAvailable(projectId: string): boolean {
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
    this.workspace.addThread({ ...emptyThread(start), subagentAgentId: ROOM_THREAD + roomId })
    return start.id
  }

  threadsOf(projectId: string): Thread[] {
    return this.workspace.allThreads().filter(thread => thread.projectId === projectId)
  }

  workersOf({ projectId, coordinatorThreadId }: ProjectAgent): Thread[] {
    return this.threadsOf(projectId).filter(
      ({ id, subagentAgentId }) => id !== coordinatorThreadId && !subagentAgentId?.startsWith(ROOM_THREAD),
    )
  }

  stopEverything(projectId: string): void {
    for (const { id } of this.threadsOf(projectId)) this.agents.interrupt(id)
  }

  remove(projectId: string): void {
    this.stopEverything(projectId)
    for (const { id } of this.threadsOf(projectId)) this.workspace.removeThread(id)
    const { workspaceRoot } = this.workspace.project(projectId)!
    if (this.find(projectId)) this.kept.record({ type: 'removed', projectId })
    this.workspace.projects.record({ type: 'project.removed', projectId })
    if (workspaceRoot.startsWith(`${GROUPS_ROOT}/`)) this.workspace.disk.remove(workspaceRoot)
  }
}

export const isAtWork = ({ session }: Thread): boolean =>
  session?.status === 'running' || session?.status === 'starting'
