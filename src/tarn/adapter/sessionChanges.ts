// Forks, archives and pins a chat, and changes its settings.
import { providerOf, tarnRuntimeMode } from '../agentProviders'
import { deliveryStatus } from '../link/requestErrors'
import { doneIf, type EmptyResponse } from '../link/validatedRequests'
import type { Thread } from '../live/projectAndThreadRecords'
import {
  type ModelPick,
  mergeModelSelection,
  optionsOf,
  pickedAccountId,
} from '../models/modelSelectionResolver'
import { copy } from '../words/userFacingCopy'
import { createRunSettingChangeRequests, withSyncedThread } from './chatRunSettings'
import type { ChatRunSettingChange, ComputerClient } from './computerClient'
import type { ConversationIdParams } from './computerFeatureModule'
import { fetchChatThread } from './findEarlierAttempt'
import {
  checkRequestOutcomeWithRetry,
  retryUntilConfirmed,
  sendOnceAndCheck,
  WAIT_FOR_CONNECTION_OPTIONS,
} from './lostResponses'
import { unavailableOnPhoneError } from './unavailableOnPhoneError'

/** Copies the chat. If `throughMessageId` is given, the copy ends with that message. */
export async function forkSession(
  computer: ComputerClient,
  {
    conversationId: sourceThreadId,
    throughMessageId,
    askedAt: firstAttemptAt,
  }: ConversationIdParams & { throughMessageId?: string; askedAt?: number },
  commandId: string,
): Promise<{ sessionId: string; projectId: string }> {
  const threadId = commandId
  const readFork = () => fetchChatThread(computer, threadId)
  let isRetry = firstAttemptAt !== undefined
  // If an earlier attempt or another window has already created the fork, the computer refuses to create it again. This
  // counts as success.
  const ignoreIfForked = async (failure: unknown) => {
    const findFork = () =>
      isRetry ? checkRequestOutcomeWithRetry(computer.phone.clock, readFork) : readFork()
    if (deliveryStatus(failure) === 'refused' && (await findFork())) return
    isRetry = true
    throw failure
  }
  return retryUntilConfirmed(() =>
    withSyncedThread(
      computer,
      sourceThreadId,
      WAIT_FOR_CONNECTION_OPTIONS.sendWithinMs,
      async (source, options) => {
        if (!source) throw unavailableOnPhoneError()
        const { projectId, branch = null, worktreePath = null } = source
        const fork = {
          type: 'thread.fork.create',
          ...{ threadId, sourceThreadId, projectId, branch, worktreePath },
          title: source.title.trim() || copy.newChatTitle,
          ...computer.runSettings.effectiveSettings(source),
          envMode: worktreePath ? 'worktree' : 'local',
          sidechatSourceThreadId: null,
          ...(throughMessageId && { throughMessageId }),
        } as const
        await computer.dispatch(fork, commandId, { ...options, once: true }).catch(ignoreIfForked)
        return { sessionId: threadId, projectId }
      },
    ),
  )
}

export async function archiveSession(
  computer: ComputerClient,
  { conversationId: threadId }: ConversationIdParams,
  commandId: string,
): Promise<EmptyResponse> {
  try {
    return await computer.dispatch({ type: 'thread.archive', threadId }, commandId)
  } catch (failure) {
    if (deliveryStatus(failure) !== 'refused') throw failure
    // The computer may refuse because the chat is already archived, for example by an earlier attempt. This counts as
    // success.
    const chat = await fetchChatThread(computer, threadId).catch(() => null)
    if (chat?.archivedAt) return {}
    throw failure
  }
}

export function pinSession(
  { live, phone }: ComputerClient,
  threadId: string,
  pinned: boolean,
  commandId: string,
): Promise<EmptyResponse> {
  return sendOnceAndCheck(
    phone.clock,
    options => live.pinThread(threadId, pinned, commandId, options),
    async () => {
      await live.refreshSidebarOrder()
      return doneIf(live.pinnedThreadIds.has(threadId) === pinned)
    },
  )
}

export interface SessionSettings extends ModelPick {
  harness?: string
  model?: string
  /** The phone's name of the access mode, such as "supervised". The computer calls this mode "approval-required". */
  runtimeMode?: string
  interactionMode?: string
}

export async function configureSession(
  computer: ComputerClient,
  { conversationId: threadId, ...settings }: ConversationIdParams & SessionSettings,
): Promise<EmptyResponse> {
  return computer.runSettings.applyChanges(threadId, sessionSettingChanges(computer, threadId, settings))
}

export function sessionSettingChanges(
  computer: ComputerClient,
  threadId: string,
  { runtimeMode, interactionMode, ...pick }: SessionSettings,
): ChatRunSettingChange[] {
  const hasPick = Object.values(pick).some(field => field != null)
  // The new model selection is based on the current one, so the phone must know the thread.
  const thread = hasPick ? computer.live.newestThreadVersion(threadId) : undefined
  if (hasPick && !thread) throw unavailableOnPhoneError()
  return createRunSettingChangeRequests(computer, threadId, {
    ...(thread && {
      modelSelection: computer.choices.resolveManagedModelSelection(
        changedModelSelection(computer, thread, pick),
      ),
    }),
    ...(runtimeMode && { runtimeMode: tarnRuntimeMode(runtimeMode) }),
    ...(interactionMode && { interactionMode: interactionMode === 'plan' ? 'plan' : 'default' }),
  })
}

/**
 * Doesn't copy the previous settings of the model, because a new model may not have them. `pick.modelSettings` must
 * therefore contain all settings, not only the changed ones.
 */
function changedModelSelection(
  computer: ComputerClient,
  { modelSelection: current, projectId }: Thread,
  pick: SessionSettings,
) {
  const { choices, live } = computer
  const provider = pick.harness ? providerOf(pick.harness) : current.provider
  const model = pick.model ?? current.model
  const project = live.projects.get(projectId)
  const accountOfChat =
    pickedAccountId(pick) ??
    (provider === current.provider
      ? current.instanceId
      : choices.accountForModel(model, provider, choices.selectedAccountFor(provider, project)))
  // Users can't choose the account of a Tarnbot or hub, so replace an account that can't be used. All other chats keep
  // their account, because the user can choose another one for a new chat.
  const replacement =
    project?.kind === 'group' &&
    choices.replacementAccountFor({ provider, instanceId: accountOfChat }, project)
  const instanceId = replacement ? choices.accountForModel(model, provider, replacement) : accountOfChat
  return mergeModelSelection(current, {
    provider,
    ...(instanceId && { instanceId }),
    model,
    ...optionsOf(pick.modelSettings),
  })
}
