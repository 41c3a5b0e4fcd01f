// What is known of a turn beside its rows. It may come after the turn was drawn.
import { useSyncExternalStore } from 'react'
import type { CoordinatorExtras } from '@/tarn/conversation/coordinator'
import {
  getInlineVisualMeta,
  getTurnCoordinatorExtras,
  type InlineVisualMeta,
  subscribeSideFacts,
} from '@/tarn/conversation/sideTables'

export function useTurnCoordinatorExtras(turnId: string): CoordinatorExtras | undefined {
  return useFact(() => getTurnCoordinatorExtras(turnId))
}

/** By the visual's id or by its activity's. */
export function useInlineVisualMeta(id: string | undefined): InlineVisualMeta | undefined {
  return useFact(() => (id ? getInlineVisualMeta(id) : undefined))
}

function useFact<Fact>(read: () => Fact): Fact {
  return useSyncExternalStore(subscribeSideFacts, read, read)
}
