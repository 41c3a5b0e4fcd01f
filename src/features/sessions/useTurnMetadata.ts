// Hooks for additional data of a turn that isn't part of its rows. This data may arrive after the turn was rendered.
import { useSyncExternalStore } from 'react'
import {
  getInlineVisualMeta,
  getTurnCoordinatorExtras,
  type InlineVisualMeta,
  subscribeTurnMetadata,
} from '@/tarn/conversation/turnMetadata'
import type { CoordinatorExtras } from '@/tarn/conversation/workerChatEvents'

export function useTurnCoordinatorExtras(turnId: string): CoordinatorExtras | undefined {
  return useTurnMetadata(() => getTurnCoordinatorExtras(turnId))
}

/** `visualOrActivityId` is the id of the visual or of its activity. */
export function useInlineVisualMetadata(
  visualOrActivityId: string | undefined,
): InlineVisualMeta | undefined {
  return useTurnMetadata(() => (visualOrActivityId ? getInlineVisualMeta(visualOrActivityId) : undefined))
}

function useTurnMetadata<Fact>(read: () => Fact): Fact {
  return useSyncExternalStore(subscribeTurnMetadata, read, read)
}
