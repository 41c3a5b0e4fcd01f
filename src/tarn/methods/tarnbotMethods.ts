// Methods for the computer's Tarnbots. Methods for their files are in `tarnbotFileMethods`, and methods for their rooms
// are in `tarnbotRoomMethods`.
import { t } from '@/i18n'
import type { ComputerClient } from '../adapter/computerClient'
import type { ConversationIdParams, FeatureModule } from '../adapter/computerFeatureModule'
import type { DesktopCommand } from '../adapter/desktopCommands'
import { expectNoNewMessagesIn } from '../adapter/expectUnchanged'
import { modelName } from '../adapter/listedProjectsAndChats'
import { cannotCheckOutcome, sendNextStep } from '../adapter/lostResponses'
import { waitForStops } from '../adapter/pendingStops'
import { type SessionSettings, sessionSettingChanges } from '../adapter/sessionChanges'
import type { Tarnbot, TarnbotSettingsChanges, WithLastMessageTime } from '../adapter/workspaceCatalog'
import { withTimeout } from '../clock'
import {
  ActionNotPerformedError,
  deliveryStatus,
  PartialFailureError,
  TarnbotGoneError,
  TarnRpcError,
} from '../link/requestErrors'
import { MAX_SEND_DELAY_MS } from '../link/requestTagKinds'
import {
  done,
  doneIf,
  type EmptyResponse,
  type RequestOptionsWithTimeout,
  type SendTimeLimit,
  type ThrowIfStateChanged,
} from '../link/validatedRequests'
import { type ModelCatalog, modelCatalog } from '../models/modelCatalog'
import {
  hasRequestedValues,
  ifAbsent,
  list,
  nullable,
  or,
  record,
  type ShapeValue,
  text,
} from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import {
  type AgentProfileChanges,
  editTarnbotInput,
  modelPickOf,
  nextModelSelection,
  type StoredAgentConfig,
  selectionFrom,
  storedAgentConfigShape,
} from '../tarnbots/agentConfigRequestInputs'
import {
  agentSummariesShape,
  listedAllTarnbots,
  type ProjectAgentSummary,
  tarnbotFromSummary,
} from '../tarnbots/agentSummaries'
import { fetchAgentSummary } from '../tarnbots/agentSummaryCache'
import { MAX_PREVIEW_WAIT_MS } from '../tarnbots/lastMessagePreviews'
import { chatThreadOf, loadTarnbotRows } from '../tarnbots/loadTarnbotRows'
import { stateOf } from '../tarnbots/tarnbotStateByComputer'
import { recordOrEmpty } from '../tools/payloadValues'
import { create } from './createTarnbotOrHub'

interface TarnbotParams {
  tarnbotId: string
}

export const tarnbotModule = {
  methods: {
    // ---- Chats of Tarnbots, which use the Tarnbot's own model

    async 'session.configure'(
      computer: ComputerClient,
      { conversationId, ...settings }: ConversationIdParams & SessionSettings,
    ): Promise<EmptyResponse> {
      const threadId = await computer.threadIdFor(conversationId)
      const tarnbotId = tarnbotIdOf(conversationId)
      const steps = sessionSettingChanges(computer, threadId, settings)
      if (tarnbotId === null) return computer.runSettings.applyChanges(threadId, steps)
      const { harness, model, modelSettings } = settings
      // Keep the account that the chat currently uses, even if it was chosen on the computer.
      const { instanceId } =
        steps.find(({ settings: changedSettings }) => changedSettings.modelSelection)?.settings
          .modelSelection ?? {}
      const editModel = ({ sendWithinMs }: SendTimeLimit) =>
        queueEdit(
          computer,
          tarnbotId,
          timeLimit =>
            editTarnbot(computer, tarnbotId, timeLimit, ({ coordinatorModelSelection: currentSelection }) => {
              const next = nextModelSelection(currentSelection, { harness, model, modelSettings })
              return { modelSelection: { ...next, ...(instanceId && { instanceId }) } }
            }),
          sendWithinMs,
        )
      return computer.runSettings.applyChanges(
        threadId,
        steps.map(step => (step.settings.modelSelection ? { ...step, send: editModel } : step)),
      )
    },

    async 'models.list'(
      computer: ComputerClient,
      { projectId, conversationId }: { projectId?: string; conversationId?: string },
    ): Promise<ModelCatalog> {
      const threadId = conversationId && (await computer.threadIdFor(conversationId))
      const catalog = await modelCatalog(computer, projectId, threadId)
      const tarnbotId = tarnbotIdOf(conversationId)
      // The chat of a Tarnbot uses the Tarnbot's own model.
      const overview = tarnbotId === null ? null : await overviewOf(computer, tarnbotId).catch(() => null)
      if (!overview?.config) return catalog
      const pick = modelPickOf(overview.config.coordinatorModelSelection)
      return { ...catalog, current: { ...catalog.current, ...pick } }
    },

    // ---- Creating, changing and deleting Tarnbots

    /** The same command id always creates the same Tarnbot, so a retry can't create a second one. */
    'tarnbot.create': create,

    'tarnbot.update': (
      computer: ComputerClient,
      { tarnbotId, addProject, removeProject, ...changes }: TarnbotParams & TarnbotSettingsChanges,
    ): Promise<EmptyResponse> =>
      queueEdit(computer, tarnbotId, async timeLimit => {
        const links = [
          ['projectAgent.linkProject', addProject],
          ['projectAgent.unlinkProject', removeProject],
        ] as const
        for (const [tag, linkedProjectId] of links) {
          if (linkedProjectId === undefined) continue
          await sendAgentAction(
            computer,
            tag,
            tarnbotId,
            computer.phone.newId(),
            { linkedProjectId },
            timeLimit,
          )
        }
        const agentEdit = toAgentEdit(computer, changes)
        return Object.keys(agentEdit).length > 0
          ? editTarnbot(computer, tarnbotId, timeLimit, () => agentEdit)
          : {}
      }),

    async 'tarnbot.delete'(
      computer: ComputerClient,
      { tarnbotId, seen }: TarnbotParams & { seen: WithLastMessageTime },
      commandId: string,
    ): Promise<EmptyResponse> {
      await computer.live.whenShellReady()
      const title = computer.live.projects.get(tarnbotId)?.title
      const confirmName = title ?? (await summaryOf(computer, tarnbotId)).coordinatorName ?? ''
      return deleteAgent(computer, tarnbotId, confirmName, seen, commandId)
    },

    /** Restarts the Tarnbot's session on the computer. Its chat, memory and library stay. */
    'tarnbot.reset': (computer: ComputerClient, { tarnbotId }: TarnbotParams, commandId: string) =>
      sendAgentAction(computer, 'projectAgent.restartCoordinator', tarnbotId, commandId),
    'tarnbot.pause': (computer: ComputerClient, { tarnbotId }: TarnbotParams, commandId: string) =>
      sendAgentAction(computer, 'projectAgent.pause', tarnbotId, commandId),
    'tarnbot.resume': (computer: ComputerClient, { tarnbotId }: TarnbotParams, commandId: string) =>
      sendAgentAction(computer, 'projectAgent.resume', tarnbotId, commandId),
    'tarnbot.archive': (computer: ComputerClient, { tarnbotId }: TarnbotParams, commandId: string) =>
      sendAgentAction(computer, 'projectAgent.archive', tarnbotId, commandId),
    'tarnbot.unarchive': (computer: ComputerClient, { tarnbotId }: TarnbotParams, commandId: string) =>
      sendAgentAction(computer, 'projectAgent.unarchive', tarnbotId, commandId),

    /** Returns the archived Tarnbots, which the other lists leave out. */
    async 'tarnbot.archived'(computer: ComputerClient): Promise<{ tarnbots: Tarnbot[] }> {
      await computer.live.whenShellReady()
      const { summaries } = await computer.query('projectAgent.listSummaries', {}, agentSummariesShape)
      const archived = listedAllTarnbots(summaries).filter(({ archivedAt }) => archivedAt)
      const threads = archived.flatMap(summary => chatThreadOf(computer, summary) ?? [])
      const { previews } = stateOf(computer)
      for (const thread of threads) previews.getOrRequestPreview(thread)
      // Wait only briefly, because a row can also be shown without its last message.
      await withTimeout(
        computer.phone.clock,
        MAX_PREVIEW_WAIT_MS,
        previews.whenAllPreviewsLoaded(),
        () => new Error('late'),
      ).catch(() => {})
      return {
        tarnbots: archived.map(summary => {
          const thread = chatThreadOf(computer, summary)
          return tarnbotFromSummary(summary, thread, {
            lastMessage: thread && previews.lastKnownPreview(thread),
            modelName: thread && modelName(computer, thread.modelSelection),
          })
        }),
      }
    },
  },

  tarnbots: loadTarnbotRows,

  /** Sends no request if the Tarnbot's chat is already known, so that a message to the Tarnbot isn't delayed. */
  async resolveConversation(computer, conversationId) {
    const tarnbotId = tarnbotIdOf(conversationId)
    if (tarnbotId === null) return null
    const summary = stateOf(computer).agents.cachedTarnbotSummary(tarnbotId)
    const thread = summary && chatThreadOf(computer, summary)
    if (thread && !thread.archivedAt) return thread.id
    return (await summaryOf(computer, tarnbotId)).coordinatorThreadId ?? null
  },
} satisfies FeatureModule

export const TARNBOT_CONVERSATION_PREFIX = 'tarnbot:'

/** Returns null if the conversation isn't a Tarnbot's chat. */
export function tarnbotIdOf(conversationId: string | undefined): string | null {
  return conversationId?.startsWith(TARNBOT_CONVERSATION_PREFIX)
    ? conversationId.slice(TARNBOT_CONVERSATION_PREFIX.length)
    : null
}

export async function summaryOf(computer: ComputerClient, tarnbotId: string): Promise<ProjectAgentSummary> {
  const { agents } = stateOf(computer)
  const find = (summaries: readonly ProjectAgentSummary[]) =>
    summaries.find(({ projectId }) => projectId === tarnbotId)
  const summary = find(await agents.getTarnbotSummaries()) ?? find(await agents.getTarnbotSummaries(true))
  if (!summary) throw new TarnbotGoneError(agents.cachedAgentSummary(tarnbotId)?.coordinatorThreadId)
  return summary
}

const agentOverview = record({
  /**
   * Missing until the agent is set up. An invalid configuration causes an error, so that it isn't mistaken for a
   * missing one.
   */
  config: ifAbsent(storedAgentConfigShape),
  coordinatorStatus: or(text, ''),
  workers: or(list(record({ threadId: or(text, ''), settledAt: nullable(text) })), []),
})
export type ProjectAgentOverview = ShapeValue<typeof agentOverview>

export function overviewOf(
  computer: ComputerClient,
  projectId: string,
  options?: RequestOptionsWithTimeout,
): Promise<ProjectAgentOverview> {
  return computer.query('projectAgent.getOverview', { projectId }, agentOverview, options)
}

export function configOf({ config }: ProjectAgentOverview): StoredAgentConfig {
  if (!config) throw new TarnRpcError(t('This Tarnbot is not set up yet.'))
  return config
}

/**
 * Runs the edits of a Tarnbot one after another, because the computer refuses an edit that is based on an older
 * revision. `change` receives the time that is left to send the edit.
 */
function queueEdit(
  computer: ComputerClient,
  tarnbotId: string,
  change: (timeLimit: SendTimeLimit) => Promise<EmptyResponse>,
  maxDelayMs = MAX_SEND_DELAY_MS,
): Promise<EmptyResponse> {
  const { pendingEdits } = stateOf(computer)
  const { clock } = computer.phone
  const deadline = clock.now() + maxDelayMs
  const runIfRecent = () => {
    const sendWithinMs = deadline - clock.now()
    // The edit has waited too long. The user may no longer be looking at what it would change.
    if (sendWithinMs < 0) throw new ActionNotPerformedError()
    return change({ sendWithinMs })
  }
  const result = pendingEdits.get(tarnbotId)?.then(runIfRecent, runIfRecent) ?? runIfRecent()
  pendingEdits.set(tarnbotId, result)
  const removeFromQueue = () => {
    if (pendingEdits.get(tarnbotId) === result) pendingEdits.delete(tarnbotId)
  }
  result.then(removeFromQueue, removeFromQueue)
  return result
}

async function editTarnbot(
  computer: ComputerClient,
  tarnbotId: string,
  timeLimit: SendTimeLimit,
  changesOf: (config: StoredAgentConfig) => AgentProfileChanges,
): Promise<EmptyResponse> {
  const config = configOf(await overviewOf(computer, tarnbotId, timeLimit))
  const changes = changesOf(config)
  // The request contains the revision that it is based on, so each attempt needs its own request id.
  const payload = editTarnbotInput(config, changes, computer.phone.newId())
  await configureAgent(computer, payload, null)
  stateOf(computer).agents.invalidateCache()
  if (changes.name !== undefined) await renameThreadAndProject(computer, config, changes.name.trim())
  const { coordinatorThreadId: threadId } = config
  const { coordinatorModelSelection: modelSelection } = payload
  const currentSelection = () => computer.live.threads.get(threadId ?? '')?.modelSelection
  // Also change the model of the existing chat, because it would otherwise keep the old one.
  if (changes.modelSelection && threadId)
    await completeChange(computer, { type: 'thread.meta.update', threadId, modelSelection }, currentSelection)
  return {}
}

/** Fields of "projectAgent.configure" that the computer may leave out of the configuration that it returns. */
const REQUEST_ONLY_FIELDS: ReadonlySet<string> = new Set(['requestId', 'expectedRevision', 'agentKind'])

/** The computer may leave out `continueOnUsageLimitReset` while it is off. */
const withDefaultLimit = <Config extends { limits?: unknown }>(config: Config) => ({
  ...config,
  limits: { continueOnUsageLimitReset: false, ...recordOrEmpty(config.limits) },
})

/** Sends a new configuration for the agent of a Tarnbot or hub. */
export function configureAgent(
  computer: ComputerClient,
  payload: { projectId: string; limits?: unknown },
  expectUnchanged: ThrowIfStateChanged | null,
  options?: RequestOptionsWithTimeout,
): Promise<EmptyResponse> {
  const checkOutcome = async () => {
    const { config } = await overviewOf(computer, payload.projectId)
    const requestedSettings = Object.fromEntries(
      Object.entries(withDefaultLimit(payload)).filter(([name]) => !REQUEST_ONLY_FIELDS.has(name)),
    )
    return doneIf(!!config && hasRequestedValues(withDefaultLimit(config), requestedSettings))
  }
  return computer.sendIfUnchanged(
    'projectAgent.configure',
    payload,
    done,
    checkOutcome,
    expectUnchanged,
    options,
  )
}

/** Gives the Tarnbot's new name to its chat and its project, because the computer lists them under their own titles. */
async function renameThreadAndProject(
  computer: ComputerClient,
  { coordinatorThreadId: threadId, projectId }: StoredAgentConfig,
  title: string,
): Promise<void> {
  const { live } = computer
  const threadTitle = () => live.threads.get(threadId ?? '')?.title
  const projectTitle = () => live.projects.get(projectId)?.title
  if (threadId) await completeChange(computer, { type: 'thread.meta.update', threadId, title }, threadTitle)
  await completeChange(computer, { type: 'project.meta.update', projectId, title }, projectTitle)
}

/**
 * Sends the next step of a change that has already been made in part. `readCurrentValue` returns the current value of
 * what this step changes.
 */
async function completeChange(
  computer: ComputerClient,
  command: DesktopCommand,
  readCurrentValue: () => unknown,
): Promise<void> {
  const before = readCurrentValue()
  try {
    // Skip this step if something else has changed the value in the meantime.
    await sendNextStep(
      options => computer.dispatch(command, undefined, options),
      () => structuralEqual(readCurrentValue(), before),
    )
  } catch {
    throw new PartialFailureError(
      'The Tarnbot was updated, but its current chat still has the old settings. When your computer is back online, choose the new settings again.',
    )
  }
}

function toAgentEdit(computer: ComputerClient, changes: TarnbotSettingsChanges): AgentProfileChanges {
  const { name, mascot, color, harness, model } = changes
  return {
    ...(name !== undefined && { name }),
    ...(mascot !== undefined && { face: mascot }),
    ...(color !== undefined && { color: color || null }),
    ...(harness && model && { modelSelection: selectionFrom(computer, changes) }),
  }
}

/**
 * For each action, a function that checks whether it has taken effect, in case the response is lost. The agent is
 * undefined if it no longer exists.
 */
const ACTION_CHECKS = {
  'projectAgent.pause': agent => !!agent?.pausedAt,
  'projectAgent.resume': agent => !agent?.pausedAt,
  'projectAgent.archive': agent => !!agent?.archivedAt,
  'projectAgent.unarchive': agent => !agent?.archivedAt,
  'projectAgent.linkProject': (agent, linkedId) => !!agent?.linkedProjectIds.includes(linkedId),
  'projectAgent.unlinkProject': (agent, linkedId) => !agent?.linkedProjectIds.includes(linkedId),
  /** Can't be checked, because a restart changes nothing that the phone can see. */
  'projectAgent.restartCoordinator': null,
} satisfies Record<string, ((agent: ProjectAgentSummary | undefined, linkedId: string) => boolean) | null>

/** Runs one of the actions in `ACTION_CHECKS` for the agent of a Tarnbot or hub. */
export async function sendAgentAction(
  computer: ComputerClient,
  tag: keyof typeof ACTION_CHECKS,
  projectId: string,
  requestId: string,
  actionParams: { linkedProjectId?: string } = {},
  timeLimit?: SendTimeLimit,
): Promise<EmptyResponse> {
  const isDone = ACTION_CHECKS[tag]
  const options = {
    ...timeLimit,
    ...(tag === 'projectAgent.resume' && { isWanted: await waitForStops(computer) }),
  }
  const checkOutcome = async (options: RequestOptionsWithTimeout) =>
    doneIf(
      isDone?.(await fetchAgentSummary(computer, projectId, options), actionParams.linkedProjectId ?? '') ??
        false,
    )
  await computer.sendOnce(
    tag,
    { requestId, projectId, ...actionParams },
    done,
    isDone ? checkOutcome : cannotCheckOutcome,
    options,
  )
  stateOf(computer).agents.invalidateCache(projectId)
  return {}
}

/**
 * Deletes an agent together with its chat. Fails if a person has written in the chat since the user saw it. Also used
 * for the agents of hubs.
 */
export async function deleteAgent(
  computer: ComputerClient,
  projectId: string,
  confirmName: string,
  seen: WithLastMessageTime,
  requestId: string,
): Promise<EmptyResponse> {
  await computer
    .sendIfUnchanged(
      'projectAgent.delete',
      { requestId, projectId, confirmName },
      done,
      async options => doneIf(!(await fetchAgentSummary(computer, projectId, options))),
      async options => {
        const threadId = (await fetchAgentSummary(computer, projectId, options))?.coordinatorThreadId
        if (threadId) await expectNoNewMessagesIn(computer, threadId, seen, options)
      },
    )
    .catch(async failure => {
      // The agent may have already been deleted, for example at the computer.
      if (deliveryStatus(failure) !== 'refused' || (await fetchAgentSummary(computer, projectId)))
        throw failure
    })
  stateOf(computer).agents.invalidateCache(projectId)
  return {}
}
