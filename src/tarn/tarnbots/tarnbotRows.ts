// The Tarnbots as lists show them. What one said last has to be read from its chat, which takes a moment: so long its
// row stands as it stood before, for a row that tells of two moments raises false dots and quotes old words. Where it
// takes longer, the row tells how the Tarnbot stands without any words.
import type { Computer } from '../adapter/computer'
import type { SessionSummary, Tarnbot } from '../adapter/records'
import { isBusy, modelName, sessionRow } from '../adapter/rows'
import { wishOf } from '../adapter/standing'
import { ifUnsupported } from '../link/failures'
import type { Thread } from '../live/records'
import { saidWhen, stampOf } from './lastLines'
import { stateOf } from './moduleState'
import { type ProjectAgentSummary, tarnbotFromSummary, tarnbotStatus } from './summaries'

export async function tarnbotRows(computer: Computer, earlier: readonly Tarnbot[]): Promise<Tarnbot[]> {
  await computer.live.whenShellReady()
  // Older computers have no Tarnbots.
  const summaries = await stateOf(computer).agents.summaries().catch(ifUnsupported([]))
  const before = new Map(earlier.map(tarnbot => [tarnbot.id, tarnbot]))
  return summaries.map(summary => {
    const asking = askingFor(computer, summary)
    return {
      ...rowOf(computer, summary, before.get(summary.projectId)),
      ...(asking.length > 0 && { asking }),
    }
  })
}

function askingFor(
  computer: Computer,
  { coordinatorThreadId, needsYouThreadIds }: ProjectAgentSummary,
): SessionSummary[] {
  return needsYouThreadIds.flatMap(id => {
    const thread = computer.live.threads.get(id)
    return thread && id !== coordinatorThreadId && wishOf(thread) ? sessionRow(computer, thread) : []
  })
}

export function chatOf({ live }: Computer, { coordinatorThreadId }: ProjectAgentSummary): Thread | undefined {
  return live.threads.get(coordinatorThreadId ?? '')
}

function rowOf(computer: Computer, summary: ProjectAgentSummary, earlier: Tarnbot | undefined): Tarnbot {
  const thread = chatOf(computer, summary)
  if (!thread) return tarnbotFromSummary(summary, thread)
  const { lines } = stateOf(computer)
  if (earlier?.asOf) lines.remember(thread.id, { stamp: earlier.asOf, text: earlier.lastMessage })
  const busy = isBusy(thread, computer.phone.clock.now())
  const isAtWork = tarnbotStatus(summary, thread, busy) === 'working'
  // Nobody reads the words of one that works, and they would have to be asked for with each of its steps.
  const line = isAtWork ? lines.known(thread) : lines.of(thread)
  const fresh = tarnbotFromSummary(summary, thread, {
    busy,
    preview: line ?? '',
    modelName: modelName(computer, thread.modelSelection),
  })
  if (line !== null) return { ...fresh, asOf: stampOf(thread) }
  const isMissing = lines.isMissing(thread)
  // Nothing was said since: only its settings changed, say.
  const isSameMoment = earlier?.asOf !== undefined && saidWhen(earlier.asOf) === saidWhen(stampOf(thread))
  if (isMissing && !isSameMoment) return fresh
  const { status, lastMessage, lastActiveAt, asOf } = earlier ?? { ...fresh, lastActiveAt: 0 }
  return {
    ...fresh,
    // Only one that is done has words that people wait for.
    status: fresh.status === 'idle' && !isMissing ? status : fresh.status,
    lastMessage,
    lastActiveAt: isAtWork ? fresh.lastActiveAt : lastActiveAt,
    ...(asOf && { asOf }),
  }
}
