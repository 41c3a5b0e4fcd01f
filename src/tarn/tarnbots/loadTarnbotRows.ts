// Builds the rows of Tarnbots in lists. After a change, a row keeps the old message and its time until the new message
// has been loaded. A Tarnbot that has finished its work also keeps its old status until then, because "idle" next to an
// old message would be misleading. If loading takes too long, the row shows the new status without a message.

import { userRequestOf } from '../adapter/activityStatus'
import type { ComputerClient } from '../adapter/computerClient'
import { isBusy, modelName, toSessionSummary } from '../adapter/listedProjectsAndChats'
import type { SessionSummary, Tarnbot } from '../adapter/workspaceCatalog'
import { returnFallbackIfRequestUnsupported } from '../link/requestErrors'
import type { Thread } from '../live/projectAndThreadRecords'
import { type ProjectAgentSummary, tarnbotFromSummary, tarnbotStatus } from './agentSummaries'
import { removeUpdatedAtFromStamp, stampOf } from './lastMessagePreviews'
import { stateOf } from './tarnbotStateByComputer'

export async function loadTarnbotRows(
  computer: ComputerClient,
  previousRows: readonly Tarnbot[],
): Promise<Tarnbot[]> {
  await computer.live.whenShellReady()
  // Older computers have no Tarnbots.
  const summaries = await stateOf(computer)
    .agents.getTarnbotSummaries()
    .catch(returnFallbackIfRequestUnsupported([]))
  const previousRowById = new Map(previousRows.map(tarnbot => [tarnbot.id, tarnbot]))
  return summaries.map(summary => {
    const asking = workersNeedingUser(computer, summary)
    return {
      ...tarnbotRow(computer, summary, previousRowById.get(summary.projectId)),
      ...(asking.length > 0 && { asking }),
    }
  })
}

function workersNeedingUser(
  computer: ComputerClient,
  { coordinatorThreadId, needsYouThreadIds }: ProjectAgentSummary,
): SessionSummary[] {
  return needsYouThreadIds.flatMap(id => {
    const thread = computer.live.threads.get(id)
    return thread && id !== coordinatorThreadId && userRequestOf(thread)
      ? toSessionSummary(computer, thread)
      : []
  })
}

export function chatThreadOf(
  { live }: ComputerClient,
  { coordinatorThreadId }: ProjectAgentSummary,
): Thread | undefined {
  return live.threads.get(coordinatorThreadId ?? '')
}

function tarnbotRow(
  computer: ComputerClient,
  summary: ProjectAgentSummary,
  previousRow: Tarnbot | undefined,
): Tarnbot {
  const thread = chatThreadOf(computer, summary)
  if (!thread) return tarnbotFromSummary(summary, thread)
  const { previews } = stateOf(computer)
  if (previousRow?.asOf)
    previews.restorePreview(thread.id, {
      stamp: previousRow.asOf,
      text: previousRow.lastMessage,
      isOwn: previousRow.isLastMessageOwn ?? false,
    })
  const busy = isBusy(thread, computer.phone)
  const isAtWork = tarnbotStatus(summary, thread, busy) === 'working'
  // While a Tarnbot is working, don't request its last message. The row doesn't need it, and it would have to be
  // requested again after each step.
  const preview = isAtWork ? previews.cachedPreview(thread) : previews.getOrRequestPreview(thread)
  const fresh = tarnbotFromSummary(summary, thread, {
    busy,
    ...(preview && { lastMessage: preview }),
    modelName: modelName(computer, thread.modelSelection),
  })
  if (preview !== null) return { ...fresh, asOf: stampOf(thread) }
  const hasWaitExpired = previews.hasPreviewWaitExpired(thread)
  // True if no message was written since the previous row was built. For example, only a setting may have changed.
  const hasNoNewMessage =
    previousRow?.asOf !== undefined &&
    removeUpdatedAtFromStamp(previousRow.asOf) === removeUpdatedAtFromStamp(stampOf(thread))
  if (hasWaitExpired && !hasNoNewMessage) return fresh
  const { status, lastMessage, isLastMessageOwn, lastActiveAt, asOf } = previousRow ?? {
    ...fresh,
    lastActiveAt: 0,
  }
  return {
    ...fresh,
    // When a Tarnbot has finished its work, keep the old status until its last message is known. Other statuses are
    // shown at once.
    status: fresh.status === 'idle' && !hasWaitExpired ? status : fresh.status,
    lastMessage,
    ...(isLastMessageOwn && { isLastMessageOwn }),
    lastActiveAt: isAtWork ? fresh.lastActiveAt : lastActiveAt,
    ...(asOf && { asOf }),
  }
}
