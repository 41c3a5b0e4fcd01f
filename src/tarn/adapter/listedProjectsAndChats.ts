// Builds the rows of the phone's lists from the computer's projects and threads.
import { harnessOf, projectColor, runtimeModeOf } from '../agentProviders'
import {
  dispatchGraceExpiryAt,
  isSessionRunningTurn,
  isThreadBusy,
  lastUserMessageAt,
} from '../conversation/threadBusyState'
import type { DesktopProject, ModelSelection, Thread } from '../live/projectAndThreadRecords'
import { memoizePerObject } from '../memoizePerObject'
import { modelSettingsFromOptions } from '../models/modelSelectionResolver'
import type { ProviderModel } from '../models/providerInstanceModels'
import { isChatContainer } from '../projects/chatHomeProject'
import { chatThreadIsListed, isSideThread } from '../titles/listedThreads'
import { parseIsoTime } from '../tools/payloadValues'
import { userRequestOf } from './activityStatus'
import type { ComputerClient } from './computerClient'
import { computerNow, type PhoneAndComputerClock } from './computerNow'
import type { Project, SessionSummary } from './workspaceCatalog'

export function toProject(computer: ComputerClient, project: DesktopProject, busy: boolean): Project {
  const defaultSelection = project.defaultModelSelection
  return {
    ...commonProjectFields(computer, project, busy),
    name: project.title,
    branch: computer.branches.branchOf(project),
    ...(defaultSelection && {
      defaultHarness: harnessOf(defaultSelection.provider),
      defaultModel: defaultSelection.model,
      defaultModelName: modelName(computer, defaultSelection),
      defaultModelSettings: modelSettingsFromOptions(defaultSelection.options),
      ...(defaultSelection.instanceId && { defaultAccountId: defaultSelection.instanceId }),
    }),
  }
}

/** Converts a container for chats that don't belong to any of the user's own projects. */
export function toChatContainerProject(
  computer: ComputerClient,
  project: DesktopProject,
  busy: boolean,
): Project {
  return { ...commonProjectFields(computer, project, busy), container: true }
}

function commonProjectFields(
  computer: ComputerClient,
  { id, workspaceRoot }: DesktopProject,
  busy: boolean,
): Project {
  return {
    id,
    name: '',
    path: workspaceRoot,
    machine: computer.hostName,
    branch: '',
    color: projectColor(id),
    additions: 0,
    deletions: 0,
    busy,
  }
}

export function toSessionSummary(computer: ComputerClient, thread: Thread): SessionSummary {
  const { id, projectId, title, modelSelection, worktreePath } = thread
  const waiting = userRequestOf(thread)
  const hubId = computer.hubIdOf(id)
  return {
    id,
    projectId,
    title,
    harness: harnessOf(modelSelection.provider),
    model: modelSelection.model,
    modelName: modelName(computer, modelSelection),
    modelSettings: modelSettingsFromOptions(modelSelection.options),
    ...(modelSelection.instanceId && { providerAccountId: modelSelection.instanceId }),
    branch: thread.branch ?? projectBranch(computer, projectId),
    ...(worktreePath && { worktreePath }),
    runtimeMode: runtimeModeOf(thread.runtimeMode),
    ...(thread.interactionMode === 'plan' && { plansFirst: true }),
    updatedAt: parseIsoTime(thread.updatedAt),
    saidAt: lastUserMessageAt(thread),
    busy: isBusy(thread, computer.phone),
    ...(computer.live.pinnedThreadIds.has(id) && { pinned: true }),
    ...(waiting && { waiting }),
    ...(hasFinished(thread) && { finished: true }),
    ...(hubId && { hubId }),
  }
}

/**
 * Whether the last turn was completed, and neither failed nor was interrupted. False if the agent never started to work
 * on a newer message.
 */
export function hasFinished(thread: Thread): boolean {
  const { latestTurn, session } = thread
  if (latestTurn?.state !== 'completed' || session?.status === 'error') return false
  return !latestTurn.completedAt || lastUserMessageAt(thread) <= parseIsoTime(latestTurn.completedAt)
}

function projectBranch(computer: ComputerClient, projectId: string): string {
  const project = computer.live.projects.get(projectId)
  return project && !isChatContainer(project, computer.folders.paths)
    ? computer.branches.branchOf(project)
    : ''
}

/** Display name of the model, or its id until the list of models has been loaded. */
export function modelName(
  { models }: ComputerClient,
  { provider, instanceId = provider, model }: ModelSelection,
): string {
  const { byInstance, byProvider } = models.snapshot() ?? {}
  const nameIn = (list?: readonly ProviderModel[]) => list?.find(({ slug }) => slug === model)?.name
  return nameIn(byInstance?.get(instanceId)?.models) ?? nameIn(byProvider?.get(provider)) ?? model
}

/**
 * Whether the agent of an archived chat was started again, and is working or waiting for the user. Lists show such a
 * chat, so that the user notices it.
 */
const isActiveAgain = (thread: Thread) =>
  parseIsoTime(thread.latestTurn?.requestedAt) > parseIsoTime(thread.archivedAt) &&
  (isSessionRunningTurn(thread.session) || userRequestOf(thread) !== null)

/**
 * Whether lists of chats show this thread. They leave out side chats, threads that an agent has started, and most
 * archived chats.
 */
export function isListedThread(thread: Thread): boolean {
  return chatThreadIsListed(thread) && (!thread.archivedAt || isActiveAgain(thread)) && !isSideThread(thread)
}

/** Items of the same age keep their order. */
export function sortNewestFirst<Item extends { updatedAt: string }>(items: readonly Item[]): Item[] {
  return items
    .map(item => ({ item, at: updatedAtMs(item) }))
    .sort((a, b) => b.at - a.at)
    .map(({ item }) => item)
}

const updatedAtMs = memoizePerObject(({ updatedAt }: { updatedAt: string }) => parseIsoTime(updatedAt))

const busyCache = new WeakMap<Thread, boolean>()

/**
 * Whether an agent is working in the chat. The result is cached, unless a message waits for its turn to begin. In that
 * case, it depends on the time.
 */
export function isBusy(thread: Thread, phone: PhoneAndComputerClock): boolean {
  const cached = busyCache.get(thread)
  if (cached !== undefined) return cached
  const now = computerNow(phone)
  const busy = isThreadBusy(thread, now)
  if (dispatchGraceExpiryAt(thread, now) === null) busyCache.set(thread, busy)
  return busy
}
