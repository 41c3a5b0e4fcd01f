// What is known of a turn beside its rows. It may come after the turn was drawn.
import { useSyncExternalStore } from 'react'
import type { CoordinatorExtras } from '@/tarn/conversation/coordinator'
import {
  getInlineVisualMeta,
  getTurnCoordinatorExtras,
  type InlineVisualMeta,
  subscribeTurnMetadata,
} from '@/tarn/conversation/turnMetadata'

export function useCoordinatorEventsOfTurn(turnId: string): CoordinatorExtras | undefined {
  return useTurnMetadata(() => getTurnCoordinatorExtras(turnId))
}

/** By the visual's id or by its activity's. */
export function useInlineVisualMetadata(
  visualOrActivityId: string | undefined,
): InlineVisualMeta | undefined {
  return useTurnMetadata(() => (visualOrActivityId ? getInlineVisualMeta(visualOrActivityId) : undefined))
}

function useTurnMetadata<Fact>(read: () => Fact): Fact {
  return useSyncExternalStore(subscribeTurnMetadata, read, read)
}
