// The Tarnbots as lists show them. What one said last has to be read from its chat, which takes a moment: so long its
// row stands as it stood before, for a row that tells of two moments raises false dots and quotes old words. Where it
// takes longer, the row tells how the Tarnbot stands without any words.

import { userRequestOf } from '../adapter/activityStatus'
import type { Computer } from '../adapter/computer'
import type { SessionSummary, Tarnbot } from '../adapter/records'
import { createSessionRow, isBusy, modelName } from '../adapter/rows'
import { fallbackIfUnsupported } from '../link/failures'
import type { Thread } from '../live/records'
import { type ProjectAgentSummary, tarnbotFromSummary, tarnbotStatus } from './agentSummaries'
import { messageTimesInThreadStamp, stampOf } from './lastMessagePreviews'
import { stateOf } from './tarnbotModuleState'

export async function loadTarnbotRows(
  computer: Computer,
  previousRows: readonly Tarnbot[],
): Promise<Tarnbot[]> {
  await computer.live.whenShellReady()
  // Older computers have no Tarnbots.
  const summaries = await stateOf(computer).agents.getTarnbotSummaries().catch(fallbackIfUnsupported([]))
  const before = new Map(previousRows.map(tarnbot => [tarnbot.id, tarnbot]))
  return summaries.map(summary => {
    const asking = workersNeedingUser(computer, summary)
    return {
      ...tarnbotRow(computer, summary, before.get(summary.projectId)),
      ...(asking.length > 0 && { asking }),
    }
  })
}

function workersNeedingUser(
  computer: Computer,
  { coordinatorThreadId, needsYouThreadIds }: ProjectAgentSummary,
): SessionSummary[] {
  return needsYouThreadIds.flatMap(id => {
    const thread = computer.live.threads.get(id)
    return thread && id !== coordinatorThreadId && userRequestOf(thread)
      ? createSessionRow(computer, thread)
      : []
  })
}

export function chatThreadOf(
  { live }: Computer,
  { coordinatorThreadId }: ProjectAgentSummary,
): Thread | undefined {
  return live.threads.get(coordinatorThreadId ?? '')
}

function tarnbotRow(
  computer: Computer,
  summary: ProjectAgentSummary,
  previousRow: Tarnbot | undefined,
): Tarnbot {
  const thread = chatThreadOf(computer, summary)
  if (!thread) return tarnbotFromSummary(summary, thread)
  const { lines } = stateOf(computer)
  if (previousRow?.asOf)
    lines.restorePreview(thread.id, { stamp: previousRow.asOf, text: previousRow.lastMessage })
  const busy = isBusy(thread, computer.phone.clock.now())
  const isAtWork = tarnbotStatus(summary, thread, busy) === 'working'
  // Nobody reads the words of one that works, and they would have to be asked for with each of its steps.
  const line = isAtWork ? lines.cachedPreview(thread) : lines.getOrRequestPreview(thread)
  const fresh = tarnbotFromSummary(summary, thread, {
    busy,
    preview: line ?? '',
    modelName: modelName(computer, thread.modelSelection),
  })
  if (line !== null) return { ...fresh, asOf: stampOf(thread) }
  const isMissing = lines.isPreviewOverdue(thread)
  // Nothing was said since: only its settings changed, say.
  const isSameMoment =
    previousRow?.asOf !== undefined &&
    messageTimesInThreadStamp(previousRow.asOf) === messageTimesInThreadStamp(stampOf(thread))
  if (isMissing && !isSameMoment) return fresh
  const { status, lastMessage, lastActiveAt, asOf } = previousRow ?? { ...fresh, lastActiveAt: 0 }
  return {
    ...fresh,
    // Only one that is done has words that people wait for.
    status: fresh.status === 'idle' && !isMissing ? status : fresh.status,
    lastMessage,
    lastActiveAt: isAtWork ? fresh.lastActiveAt : lastActiveAt,
    ...(asOf && { asOf }),
  }
}
