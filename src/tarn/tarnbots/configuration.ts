// How an agent of a project (a Tarnbot, or a hub's coordinator) is set up: what "projectAgent.configure" is told, and
// what the computer keeps of it. An edit tells everything again, so that what the phone doesn't show must go back as
// it came.
import { t } from '@/i18n'
import type { Computer } from '../adapter/computer'
import { harnessOf, providerOf } from '../agentProviders'
import { TarnRpcError } from '../link/failures'
import type { ModelSelection } from '../live/records'
import { modelSelection } from '../live/shapes'
import { type ModelPick, optionsOf, overHeld, settingsOf } from '../models/modelChoices'
import {
  anything,
  flag,
  id,
  nullable,
  number,
  optional,
  or,
  record,
  returned,
  type Shaped,
  text,
  unreadOf,
} from '../shapes/shapes'
import { faceOf } from './faces'

/** In characters, without blanks around them. */
export const TARNBOT_NAME_MAX = 160
export const TARNBOT_INSTRUCTIONS_MAX = 16_000

export interface AgentLimits {
  maxConcurrentWorkers: number
  maxNewWorkersPerTurn: number
  maxWorkerCreationsPerGoal: number
  maxAutomaticContinuationsPerGoal: number
  maxRepairRoundsPerTask: number
}

export const DEFAULT_AGENT_LIMITS: Readonly<AgentLimits> = {
  maxConcurrentWorkers: 8,
  maxNewWorkersPerTurn: 8,
  maxWorkerCreationsPerGoal: 40,
  maxAutomaticContinuationsPerGoal: 20,
  maxRepairRoundsPerTask: 2,
}

export const HUB_MAX_CONCURRENT_WORKERS = 3

/** As the computer keeps it. */
export const storedAgentConfig = returned(
  record({
    agentKind: optional(text),
    projectId: id,
    /** Goes back with an edit, so that the computer refuses one that knows only an older state. */
    revision: number,
    coordinatorThreadId: nullable(text),
    coordinatorName: or(text, ''),
    coordinatorModelSelection: modelSelection,
    coordinatorProviderOptions: anything,
    /** How its workers run; `environment` is one of its fields. */
    workerRouting: anything,
    limits: anything,
    goal: or(text, ''),
    coordinatorIcon: nullable(text),
    coordinatorColor: nullable(text),
    autoMemoryEnabled: optional(flag),
    captureEnabled: optional(flag),
    pausedAt: nullable(text),
    archivedAt: nullable(text),
  }),
)
export type StoredAgentConfig = Shaped<typeof storedAgentConfig>

/** The payload of "projectAgent.configure". What is left out stays as it is on the computer. */
export interface ProjectAgentConfig {
  agentKind: string
  requestId: string
  projectId: string
  expectedRevision?: number
  coordinatorName?: string
  coordinatorModelSelection: ModelSelection
  coordinatorProviderOptions?: unknown
  workerRouting?: unknown
  limits: unknown
  importedInstructions?: string
  goal: string
  coordinatorIcon?: string
  /** Null leaves the face in its own tone. */
  coordinatorColor?: string | null
  autoMemoryEnabled?: boolean
  libraryPushOnChange?: boolean
  userLocale?: string
  captureEnabled?: boolean
}

interface NewHub {
  projectId: string
  requestId: string
  name: string
  instructions: string
  modelSelection: ModelSelection
  /** "zh-CN" or "en". */
  locale: string
}

interface NewTarnbot extends NewHub {
  /** Empty for the first one. */
  face: string
  color: string | null
}

export function createTarnbotInput({ face, color, ...agent }: NewTarnbot): ProjectAgentConfig {
  const coordinatorName = checkedName(agent.name)
  const instructions = agent.instructions.trim()
  if (!instructions || instructions.length > TARNBOT_INSTRUCTIONS_MAX)
    throw new TarnRpcError(t('Describe how your assistant should help, using up to 16,000 characters.'))
  return {
    ...newAgent(agent, coordinatorName),
    agentKind: 'tarnbot',
    limits: { ...DEFAULT_AGENT_LIMITS },
    importedInstructions: instructions,
    coordinatorIcon: faceOf(face).key,
    ...(color && { coordinatorColor: color }),
  }
}

export function createHubInput(hub: NewHub): ProjectAgentConfig {
  const coordinatorName = checkedName(hub.name)
  const instructions = hub.instructions.trim()
  if (instructions.length > TARNBOT_INSTRUCTIONS_MAX)
    throw new TarnRpcError(t('Keep the instructions under 16,000 characters.'))
  return {
    ...newAgent(hub, coordinatorName),
    agentKind: 'hub',
    limits: { ...DEFAULT_AGENT_LIMITS, maxConcurrentWorkers: HUB_MAX_CONCURRENT_WORKERS },
    ...(instructions && { importedInstructions: instructions }),
  }
}

function newAgent({ requestId, projectId, modelSelection, locale }: NewHub, coordinatorName: string) {
  return {
    requestId,
    projectId,
    coordinatorName,
    coordinatorModelSelection: modelSelection,
    workerRouting: { modelSelection, environment: 'local' },
    goal: '',
    autoMemoryEnabled: true,
    libraryPushOnChange: false,
    userLocale: locale,
  }
}

function checkedName(name: string): string {
  const trimmed = name.trim()
  if (!trimmed || trimmed.length > TARNBOT_NAME_MAX)
    throw new TarnRpcError(t('Choose a name of 1–160 characters.'))
  return trimmed
}

export interface AgentEdit {
  name?: string
  face?: string
  /** Null leaves the face in its own tone. */
  color?: string | null
  modelSelection?: ModelSelection
}

export function editTarnbotInput(
  held: StoredAgentConfig,
  { name, face, color, modelSelection }: AgentEdit,
  requestId: string,
): ProjectAgentConfig {
  const { coordinatorModelSelection: runsWith, coordinatorProviderOptions, workerRouting } = held
  const { autoMemoryEnabled, captureEnabled } = held
  return {
    agentKind: held.agentKind ?? 'tarnbot',
    requestId,
    projectId: held.projectId,
    expectedRevision: held.revision,
    ...(name !== undefined && { coordinatorName: checkedName(name) }),
    coordinatorModelSelection: modelSelection ? overHeld(runsWith, modelSelection) : runsWith,
    ...(coordinatorProviderOptions !== undefined && { coordinatorProviderOptions }),
    ...(workerRouting !== undefined && { workerRouting }),
    limits: held.limits,
    goal: held.goal,
    ...unreadOf(held, 'goal'),
    ...(face && { coordinatorIcon: faceOf(face).key }),
    ...(color !== undefined && { coordinatorColor: color }),
    ...(autoMemoryEnabled !== undefined && { autoMemoryEnabled }),
    ...(captureEnabled !== undefined && { captureEnabled }),
  }
}

// ---- Models

/** The model that was picked with its agent, else what the computer's newest chat runs with. */
export function selectionFrom(
  { choices }: Pick<Computer, 'choices'>,
  { harness, model, modelSettings }: ModelPick,
): ModelSelection {
  if (typeof harness !== 'string' || typeof model !== 'string') return choices.newestSelection()
  const provider = providerOf(harness)
  const account = choices.accountWith(model, provider, provider)
  return {
    provider,
    ...(account !== provider && { instanceId: account }),
    model,
    ...optionsOf(modelSettings),
  }
}

/** What is left open stays, as long as it can mean something to the new choice. */
export function nextModelSelection(
  held: ModelSelection,
  { harness, model = held.model, modelSettings }: { harness?: string; model?: string } & ModelPick,
): ModelSelection {
  const provider = harness ? providerOf(harness) : held.provider
  const isSameProvider = provider === held.provider
  const isSameModel = isSameProvider && model === held.model
  const heldOptions = isSameModel && held.options && Object.keys(held.options).length > 0
  return overHeld(held, {
    provider,
    ...(isSameProvider && held.instanceId && { instanceId: held.instanceId }),
    model,
    ...(modelSettings ? optionsOf(modelSettings) : heldOptions && { options: held.options }),
  })
}

/** The same choice in the phone's words. */
export function modelPickOf({ provider, model, options }: ModelSelection) {
  return { harness: harnessOf(provider), model, modelSettings: settingsOf(options) }
}
