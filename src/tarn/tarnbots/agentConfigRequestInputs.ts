// The configuration of a project agent, which is a Tarnbot or the coordinator of a hub. An edit has to repeat most of
// it, so values that the phone doesn't show are sent back unchanged.
import { t } from '@/i18n'
import type { ComputerClient } from '../adapter/computerClient'
import { harnessOf, providerOf } from '../agentProviders'
import { TarnRpcError } from '../link/requestErrors'
import type { ModelSelection } from '../live/projectAndThreadRecords'
import { modelSelectionShape } from '../live/projectAndThreadShapes'
import {
  type ModelPick,
  mergeModelSelection,
  modelSettingsFromOptions,
  optionsOf,
} from '../models/modelSelectionResolver'
import {
  anything,
  flag,
  id,
  lossless,
  nullable,
  number,
  optional,
  or,
  pickUnparsedData,
  record,
  type ShapeValue,
  text,
} from '../shapes/shapes'
import { faceOf } from './tarnbotAvatarsAndColors'

/** Maximum lengths in characters, after trimming. */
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

/** The configuration as the computer stores it. */
export const storedAgentConfigShape = lossless(
  record({
    agentKind: optional(text),
    projectId: id,
    /** Sent back with an edit, so that the computer can reject edits that are based on an older state. */
    revision: number,
    coordinatorThreadId: nullable(text),
    coordinatorName: or(text, ''),
    coordinatorModelSelection: modelSelectionShape,
    coordinatorProviderOptions: anything,
    /** How the agent's workers run. Contains the field `environment`, among others. */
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
export type StoredAgentConfig = ShapeValue<typeof storedAgentConfigShape>

/** The payload of "projectAgent.configure". The computer doesn't change fields that are left out. */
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
  /** Null selects the default color of the avatar. */
  coordinatorColor?: string | null
  autoMemoryEnabled?: boolean
  libraryPushOnChange?: boolean
  userLocale?: string
  captureEnabled?: boolean
}

interface NewHubSettings {
  projectId: string
  requestId: string
  name: string
  instructions: string
  modelSelection: ModelSelection
  /** "zh-CN" or "en". */
  locale: string
}

interface NewTarnbotSettings extends NewHubSettings {
  /** Key of the avatar. Empty for the default avatar. */
  face: string
  color: string | null
}

export function createTarnbotInput({ face, color, ...agent }: NewTarnbotSettings): ProjectAgentConfig {
  const coordinatorName = requireValidName(agent.name)
  const instructions = agent.instructions.trim()
  if (!instructions || instructions.length > TARNBOT_INSTRUCTIONS_MAX)
    throw new TarnRpcError(t('Describe how your assistant should help, using up to 16,000 characters.'))
  return {
    ...newAgentConfig(agent, coordinatorName),
    agentKind: 'tarnbot',
    limits: { ...DEFAULT_AGENT_LIMITS },
    importedInstructions: instructions,
    coordinatorIcon: faceOf(face).key,
    ...(color && { coordinatorColor: color }),
  }
}

export function createHubInput(hubSettings: NewHubSettings): ProjectAgentConfig {
  const coordinatorName = requireValidName(hubSettings.name)
  const instructions = hubSettings.instructions.trim()
  if (instructions.length > TARNBOT_INSTRUCTIONS_MAX)
    throw new TarnRpcError(t('Keep the instructions under 16,000 characters.'))
  return {
    ...newAgentConfig(hubSettings, coordinatorName),
    agentKind: 'hub',
    limits: { ...DEFAULT_AGENT_LIMITS, maxConcurrentWorkers: HUB_MAX_CONCURRENT_WORKERS },
    ...(instructions && { importedInstructions: instructions }),
  }
}

function newAgentConfig(
  { requestId, projectId, modelSelection, locale }: NewHubSettings,
  coordinatorName: string,
) {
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

function requireValidName(name: string): string {
  const trimmed = name.trim()
  if (!trimmed || trimmed.length > TARNBOT_NAME_MAX)
    throw new TarnRpcError(t('Choose a name of 1–160 characters.'))
  return trimmed
}

export interface AgentProfileChanges {
  name?: string
  face?: string
  /** Null selects the default color of the avatar. */
  color?: string | null
  modelSelection?: ModelSelection
}

export function editTarnbotInput(
  stored: StoredAgentConfig,
  { name, face, color, modelSelection }: AgentProfileChanges,
  requestId: string,
): ProjectAgentConfig {
  const { coordinatorModelSelection: storedSelection, coordinatorProviderOptions, workerRouting } = stored
  const { autoMemoryEnabled, captureEnabled } = stored
  return {
    agentKind: stored.agentKind ?? 'tarnbot',
    requestId,
    projectId: stored.projectId,
    expectedRevision: stored.revision,
    ...(name !== undefined && { coordinatorName: requireValidName(name) }),
    coordinatorModelSelection: modelSelection
      ? mergeModelSelection(storedSelection, modelSelection)
      : storedSelection,
    ...(coordinatorProviderOptions !== undefined && { coordinatorProviderOptions }),
    ...(workerRouting !== undefined && { workerRouting }),
    limits: stored.limits,
    goal: stored.goal,
    ...pickUnparsedData(stored, 'goal'),
    ...(face && { coordinatorIcon: faceOf(face).key }),
    ...(color !== undefined && { coordinatorColor: color }),
    ...(autoMemoryEnabled !== undefined && { autoMemoryEnabled }),
    ...(captureEnabled !== undefined && { captureEnabled }),
  }
}

// ---- Models

/**
 * Returns the agent and model that the user picked. If the user picked none, returns the selection of the newest chat
 * on the computer. Without an account in that selection, the agent's default account is used. If the user has signed out
 * of it or turned it off, returns the account that new chats use instead.
 */
export function selectionFrom(
  { choices }: Pick<ComputerClient, 'choices'>,
  { harness, model, modelSettings }: ModelPick,
): ModelSelection {
  const selection: ModelSelection =
    typeof harness === 'string' && typeof model === 'string'
      ? { provider: providerOf(harness), model, ...optionsOf(modelSettings) }
      : choices.newestSelection()
  const { provider, instanceId } = selection
  if (instanceId) return selection
  // A provider's default account has the provider's own id.
  const usableAccount = choices.replacementAccountFor({ provider }, null) ?? provider
  const account = choices.accountForModel(selection.model, provider, usableAccount)
  if (account === provider) return selection
  return choices.resolveManagedModelSelection({ ...selection, instanceId: account })
}

/**
 * Changes the agent, the model or its settings. Everything else keeps its current value, as long as it still applies to
 * the new selection.
 */
export function nextModelSelection(
  current: ModelSelection,
  { harness, model = current.model, modelSettings }: { harness?: string; model?: string } & ModelPick,
): ModelSelection {
  const provider = harness ? providerOf(harness) : current.provider
  const isSameProvider = provider === current.provider
  const isSameModel = isSameProvider && model === current.model
  const currentOptions = isSameModel && current.options && Object.keys(current.options).length > 0
  return mergeModelSelection(current, {
    provider,
    ...(isSameProvider && current.instanceId && { instanceId: current.instanceId }),
    model,
    ...(modelSettings ? optionsOf(modelSettings) : currentOptions && { options: current.options }),
  })
}

/** Converts a stored selection to the fields that the phone's model picker uses. */
export function modelPickOf({ provider, model, options }: ModelSelection) {
  return { harness: harnessOf(provider), model, modelSettings: modelSettingsFromOptions(options) }
}
