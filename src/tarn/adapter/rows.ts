// The rows of the phone's lists, made from the computer's projects and threads.
import { harnessOf, projectColor, runtimeModeOf } from '../agentProviders'
import { dispatchGraceExpiryAt, isSessionRunningTurn, isThreadBusy, lastSaidAt } from '../conversation/busy'
import type { DesktopProject, ModelSelection, Thread } from '../live/records'
import { settingsOf } from '../models/modelChoices'
import type { ProviderModel } from '../models/records'
import { oncePer } from '../once'
import { isChatContainer } from '../projects/chatHome'
import { chatThreadIsListed } from '../titles/listedThreads'
import { timeOf } from '../tools/payload'
import type { Computer } from './computer'
import type { Project, SessionSummary } from './records'
import { wishOf } from './standing'

export function projectRow(computer: Computer, project: DesktopProject, busy: boolean): Project {
  const choice = project.defaultModelSelection
  return {
    ...placeRow(computer, project, busy),
    name: project.title,
    branch: computer.branches.of(project),
    ...(choice && {
      defaultHarness: harnessOf(choice.provider),
      defaultModel: choice.model,
      defaultModelName: modelName(computer, choice),
    }),
  }
}

/** A place that holds chats without a project. */
export function containerRow(computer: Computer, project: DesktopProject, busy: boolean): Project {
  return { ...placeRow(computer, project, busy), container: true }
}

function placeRow(computer: Computer, { id, workspaceRoot }: DesktopProject, busy: boolean): Project {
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

export function sessionRow(computer: Computer, thread: Thread): SessionSummary {
  const { id, projectId, title, modelSelection, worktreePath } = thread
  const waiting = wishOf(thread)
  return {
    id,
    projectId,
    title,
    harness: harnessOf(modelSelection.provider),
    model: modelSelection.model,
    modelName: modelName(computer, modelSelection),
    modelSettings: settingsOf(modelSelection.options),
    ...(modelSelection.instanceId && { providerAccountId: modelSelection.instanceId }),
    branch: thread.branch ?? projectBranch(computer, projectId),
    ...(worktreePath && { worktreePath }),
    runtimeMode: runtimeModeOf(thread.runtimeMode),
    ...(thread.interactionMode === 'plan' && { plansFirst: true }),
    updatedAt: timeOf(thread.updatedAt),
    saidAt: lastSaidAt(thread),
    busy: isBusy(thread, computer.phone.clock.now()),
    ...(computer.live.pinnedThreadIds.has(id) && { pinned: true }),
    ...(waiting && { waiting }),
    ...(thread.latestTurn?.state === 'completed' && thread.session?.status !== 'error' && { finished: true }),
  }
}

function projectBranch(computer: Computer, projectId: string): string {
  const project = computer.live.projects.get(projectId)
  return project && !isChatContainer(project, computer.places.paths) ? computer.branches.of(project) : ''
}

/** As long as the models are not known, the desktop's word for it. */
export function modelName(
  { models }: Computer,
  { provider, instanceId = provider, model }: ModelSelection,
): string {
  const { byInstance, byProvider } = models.snapshot() ?? {}
  const nameIn = (list?: readonly ProviderModel[]) => list?.find(({ slug }) => slug === model)?.name
  return nameIn(byInstance?.get(instanceId)?.models) ?? nameIn(byProvider?.get(provider)) ?? model
}

/** An agent that works or asks since the chat was archived would do so unseen. */
const isTakenUp = (thread: Thread) =>
  timeOf(thread.latestTurn?.requestedAt) > timeOf(thread.archivedAt) &&
  (isSessionRunningTurn(thread.session) || wishOf(thread) !== null)

/** Whether people look for this thread in a list of chats. */
export function isListedThread(thread: Thread): boolean {
  return (
    chatThreadIsListed(thread) &&
    (!thread.archivedAt || isTakenUp(thread)) &&
    !thread.parentThreadId &&
    !thread.subagentAgentId &&
    !thread.sidechatSourceThreadId
  )
}

/** Newest first; what is as old keeps its order. */
export function newestFirst<Item extends { updatedAt: string }>(items: readonly Item[]): Item[] {
  return items
    .map(item => ({ item, at: changedAt(item) }))
    .sort((a, b) => b.at - a.at)
    .map(({ item }) => item)
}

const changedAt = oncePer(({ updatedAt }: { updatedAt: string }) => timeOf(updatedAt))

const knownBusy = new WeakMap<Thread, boolean>()

/** Asked of every chat for every list. Only while a message waits for its turn does the answer depend on the clock. */
export function isBusy(thread: Thread, now: number): boolean {
  const known = knownBusy.get(thread)
  if (known !== undefined) return known
  const busy = isThreadBusy(thread, now)
  if (dispatchGraceExpiryAt(thread, now) === null) knownBusy.set(thread, busy)
  return busy
}
