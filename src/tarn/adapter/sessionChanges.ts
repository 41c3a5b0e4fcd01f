// Changes to a chat as a whole: a copy of it, and what it runs with from now on.
import { providerOf, tarnRuntimeMode } from '../agentProviders'
import { copy } from '../copy'
import { type Done, doneIf } from '../link/ask'
import type { Thread } from '../live/records'
import { explicitAccount, type ModelPick, optionsOf, overHeld } from '../models/modelChoices'
import type { Computer } from './computer'
import type { DesktopCommand } from './desktopCommands'
import { runSettings } from './sending'
import type { StartedSession } from './startChat'
import { unavailable } from './unavailable'
import { untilSet } from './untilKnown'

/** Copies the chat, up to a message if one is named. */
export async function forkSession(
  computer: Computer,
  sourceThreadId: string,
  throughMessageId: string | undefined,
  commandId: string,
): Promise<StartedSession> {
  const { live } = computer
  const source =
    live.cached(sourceThreadId) ?? live.threads.get(sourceThreadId) ?? (await live.thread(sourceThreadId))
  if (!source) throw unavailable()
  const { projectId, branch = null, worktreePath = null } = source
  // The same command makes the same copy, also when the app began anew.
  const threadId = commandId
  await computer.dispatch(
    {
      type: 'thread.fork.create',
      threadId,
      sourceThreadId,
      projectId,
      title: source.title.trim() || copy.newChatTitle,
      ...runSettings(computer, source),
      envMode: worktreePath ? 'worktree' : 'local',
      branch,
      worktreePath,
      sidechatSourceThreadId: null,
      ...(throughMessageId && { throughMessageId }),
    },
    commandId,
  )
  return { sessionId: threadId, projectId }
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

/** One change after the other: the computer applies them in the order they come. */
export async function configureSession(
  computer: Computer,
  threadId: string,
  settings: SessionSettings,
): Promise<Record<never, never>> {
  const thread = computer.live.threads.get(threadId)
  if (!thread) throw unavailable()
  for (const change of changesOf(computer, thread, settings)) await computer.dispatch(change)
  return {}
}

function changesOf(computer: Computer, thread: Thread, settings: SessionSettings): DesktopCommand[] {
  const { harness, model, modelSettings, providerAccountId, runtimeMode, interactionMode } = settings
  const changes: DesktopCommand[] = []
  const threadId = thread.id
  if ([harness, model, modelSettings, providerAccountId].some(pick => pick != null)) {
    const modelSelection = computer.choices.resolveManagedModelSelection(repicked(computer, thread, settings))
    changes.push({ type: 'thread.meta.update', threadId, modelSelection })
  }
  if (runtimeMode) {
    changes.push({ type: 'thread.runtime-mode.set', threadId, runtimeMode: tarnRuntimeMode(runtimeMode) })
  }
  if (interactionMode) {
    const mode = interactionMode === 'plan' ? 'plan' : 'default'
    changes.push({ type: 'thread.interaction-mode.set', threadId, interactionMode: mode })
  }
  return changes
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
