// Changes to a chat as a whole: a copy of it, and what it runs with from now on.
import { providerOf, tarnRuntimeMode } from '../agentProviders'
import { copy } from '../copy'
import { type Done, doneIf } from '../link/ask'
import { deliveryAfter } from '../link/failures'
import type { Thread } from '../live/records'
import { explicitAccount, type ModelPick, optionsOf, overHeld } from '../models/modelChoices'
import { chatNow } from './arrived'
import type { Computer, SettingStep } from './computer'
import type { InConversation } from './featureModule'
import { stepsTo, withChatNow } from './runsWith'
import { unavailable } from './unavailable'
import { lookTwice, untilMade, untilSet, WAITING } from './untilKnown'

/** Copies the chat, up to a message if one is named. */
export async function forkSession(
  computer: Computer,
  {
    conversationId: sourceThreadId,
    throughMessageId,
    askedAt,
  }: InConversation & { throughMessageId?: string; askedAt?: number },
  commandId: string,
): Promise<{ sessionId: string; projectId: string }> {
  const threadId = commandId
  const look = () => chatNow(computer, threadId)
  let isAgain = askedAt !== undefined
  // Where an earlier try has made it, or another window, it is refused.
  const orThere = async (failure: unknown) => {
    const isThere = () => (isAgain ? lookTwice(computer.phone.clock, look) : look())
    if (deliveryAfter(failure) === 'refused' && (await isThere())) return
    isAgain = true
    throw failure
  }
  return untilMade(() =>
    withChatNow(computer, sourceThreadId, WAITING.leavesWithinMs, async (source, options) => {
      if (!source) throw unavailable()
      const { projectId, branch = null, worktreePath = null } = source
      const fork = {
        type: 'thread.fork.create',
        ...{ threadId, sourceThreadId, projectId, branch, worktreePath },
        title: source.title.trim() || copy.newChatTitle,
        ...computer.runsWith.over(source),
        envMode: worktreePath ? 'worktree' : 'local',
        sidechatSourceThreadId: null,
        ...(throughMessageId && { throughMessageId }),
      } as const
      await computer.dispatch(fork, commandId, { ...options, once: true }).catch(orThere)
      return { sessionId: threadId, projectId }
    }),
  )
}

export function pinSession(
  { live, phone }: Computer,
  threadId: string,
  pinned: boolean,
  commandId: string,
): Promise<Done> {
  return untilSet(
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
  /** The phone's own word for the mode. */
  runtimeMode?: string
  interactionMode?: string
}

export async function configureSession(
  computer: Computer,
  { conversationId: threadId, ...settings }: InConversation & SessionSettings,
): Promise<Done> {
  return computer.runsWith.choose(threadId, changesTo(computer, threadId, settings))
}

export function changesTo(
  computer: Computer,
  threadId: string,
  { runtimeMode, interactionMode, ...pick }: SessionSettings,
): SettingStep[] {
  const hasPick = Object.values(pick).some(field => field != null)
  // Its model is known only together with what the chat runs on now.
  const thread = hasPick ? computer.live.newest(threadId) : undefined
  if (hasPick && !thread) throw unavailable()
  return stepsTo(computer, threadId, {
    ...(thread && {
      modelSelection: computer.choices.resolveManagedModelSelection(repicked(computer, thread, pick)),
    }),
    ...(runtimeMode && { runtimeMode: tarnRuntimeMode(runtimeMode) }),
    ...(interactionMode && { interactionMode: interactionMode === 'plan' ? 'plan' : 'default' }),
  })
}

/** Earlier settings are dropped: they may mean nothing to another model. */
function repicked(computer: Computer, { modelSelection: held, projectId }: Thread, pick: SessionSettings) {
  const { choices, live } = computer
  const provider = pick.harness ? providerOf(pick.harness) : held.provider
  const model = pick.model ?? held.model
  const selected = () => choices.selectedAccountFor(provider, live.projects.get(projectId))
  const instanceId =
    explicitAccount(pick) ??
    (provider === held.provider ? held.instanceId : choices.accountWith(model, provider, selected()))
  return overHeld(held, {
    provider,
    ...(instanceId && { instanceId }),
    model,
    ...optionsOf(pick.modelSettings),
  })
}
