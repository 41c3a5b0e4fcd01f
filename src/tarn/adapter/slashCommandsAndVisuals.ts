// Requests about a chat's agent: inline visuals, slash commands, and compaction of its context.

import { done } from '../link/validatedRequests'
import { id, list, nullable, optional, or, record, type ShapeValue, text } from '../shapes/shapes'
import type { ComputerClient } from './computerClient'
import { cannotCheckOutcome } from './lostResponses'
import { waitForStops } from './pendingStops'

const inlineVisualShape = record({ html: nullable(text) })

const slashCommandShape = record({ name: id, description: optional(text), argumentHint: optional(text) })
/** A slash command of the agent's provider. */
export type ProviderCommand = ShapeValue<typeof slashCommandShape>
const slashCommandListShape = record({ commands: or(list(slashCommandShape), []) })

/**
 * The chat can be given under either name. The functions below use `conversationId` only as the
 * default of `threadId`, so `threadId` wins if both are given. They must destructure
 * `conversationId` first, because a default can only read what is already bound.
 */
interface ThreadParams {
  threadId?: string
  conversationId?: string
}

/** Returns the HTML of a visual that an agent has added to a chat. */
export function getInlineVisual(
  computer: ComputerClient,
  { conversationId = '', threadId = conversationId, visualId = '' }: ThreadParams & { visualId?: string },
) {
  const payload = { threadId, visualId }
  return computer.query('orchestration.getInlineVisual', payload, inlineVisualShape, { timeoutMs: 15_000 })
}

export function listProviderCommands(
  computer: ComputerClient,
  { provider, instanceId, projectId }: { provider?: string; instanceId?: string; projectId?: string },
) {
  // The default provider applies to null and undefined only. An empty `instanceId` or `projectId`
  // is left out of the payload instead of being sent as an empty value.
  const payload = {
    provider: provider ?? 'claudeAgent',
    ...(instanceId && { instanceId }),
    ...(projectId && { projectId }),
  }
  return computer.query('provider.listCommands', payload, slashCommandListShape, { timeoutMs: 10_000 })
}

export async function compactThread(
  computer: ComputerClient,
  { conversationId = '', threadId = conversationId }: ThreadParams,
) {
  // Pending stops go first, so this wait must stay ahead of the request. The result is a function,
  // not a plain answer: it is passed on as `isWanted`, so that the request can still be dropped
  // after this point.
  const isWanted = await waitForStops(computer)
  return computer.sendOnce('provider.compactThread', { threadId }, done, cannotCheckOutcome, { isWanted })
}
