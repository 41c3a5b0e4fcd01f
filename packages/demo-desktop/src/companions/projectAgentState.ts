// Agents that have their own project: Tarnbots, and the coordinators of hubs.
import type { JsonObject } from '../service/fields.ts'
import type { AgentPermissionMode, ModelSelection } from '../workspace/workspaceTypes.ts'

export interface ProjectAgent {
  agentKind: 'tarnbot' | 'hub'
  projectId: string
  /** Incremented when the agent's configuration changes. */
  revision: number
  /** The agent's chat with the user. */
  coordinatorThreadId: string
  coordinatorName: string
  coordinatorModelSelection: ModelSelection
  coordinatorProviderOptions?: JsonObject
  workerRouting: WorkerAgentSettings
  limits: JsonObject
  goal: string
  coordinatorIcon: string | null
  coordinatorColor: string | null
  autoMemoryEnabled: boolean
  captureEnabled: boolean
  libraryPushOnChange: boolean
  userLocale: string
  pausedAt: string | null
  archivedAt: string | null
  linkedProjectIds: string[]
  /** Chats of all workers that the agent started, in its own project and in others. */
  workerThreadIds?: string[]
  documents: AgentKnowledgeDocument[]
}

/** Settings for new workers. */
export interface WorkerAgentSettings {
  environment: 'local'
  modelSelection?: ModelSelection
  /** Default: "approval-required". */
  runtimeMode?: AgentPermissionMode
}

export interface AgentKnowledgeDocument {
  logicalPath: string
  content: string
  revision: number
  updatedAt: string
}

export type ProjectAgentEvent = { type: 'put'; agent: ProjectAgent } | { type: 'removed'; projectId: string }

export function applyProjectAgentEvent(agents: ProjectAgent[], event: ProjectAgentEvent): ProjectAgent[] {
  if (event.type === 'removed') return agents.filter(({ projectId }) => projectId !== event.projectId)
  const index = agents.findIndex(({ projectId }) => projectId === event.agent.projectId)
  return index < 0 ? [...agents, event.agent] : agents.with(index, event.agent)
}

/** Parent folder of all projects that belong to an agent. */
export const AGENT_PROJECTS_FOLDER = '/home/demo/tarn/groups'

export const AGENT_INSTRUCTIONS_PATH = 'instructions.md'
export const AGENT_NOTES_PATH = 'notes.md'

export const newProjectAgentDefaults = {
  revision: 1,
  workerRouting: { environment: 'local' },
  limits: {
    maxConcurrentWorkers: 8,
    maxNewWorkersPerTurn: 8,
    maxWorkerCreationsPerGoal: 40,
    maxAutomaticContinuationsPerGoal: 20,
    maxRepairRoundsPerTask: 2,
  },
  goal: '',
  coordinatorIcon: null,
  coordinatorColor: null,
  autoMemoryEnabled: true,
  captureEnabled: false,
  libraryPushOnChange: false,
  userLocale: 'en',
  pausedAt: null,
  archivedAt: null,
  linkedProjectIds: [],
} satisfies Partial<ProjectAgent>
