// The model that a Tarnbot uses, with the names to show on its pages.
import { displayedModelName, effortFieldsOf } from '@/features/chat/screen/chatAgentModel'
import { useModelPicker } from '@/features/models/picker/useModelPicker'
import { useSessionChoice } from '@/features/sessions/choice/useSessionChoice'
import { tarnbotConversationId } from '@/features/sessions/useWorkspace'
import type { Tarnbot } from '@/tarn/adapter/workspaceCatalog'

interface TarnbotAiModel {
  /** Name to display. Empty if the model is unknown. */
  model: string
  harness?: string
  /** Label to display. */
  effort?: string
}

export function useTarnbotModel(tarnbot: Tarnbot | undefined): TarnbotAiModel {
  const conversationId = tarnbot && tarnbotConversationId(tarnbot.id)
  const { choice, model: entry } = useModelPicker(undefined, conversationId)
  const { chosen } = useSessionChoice(undefined, conversationId)
  return {
    model: chosen
      ? displayedModelName(chosen, entry)
      : (entry?.name ?? choice?.model ?? tarnbot?.model ?? ''),
    harness: choice?.harness ?? tarnbot?.harness,
    effort: choice && effortFieldsOf(entry, choice.modelSettings).effortLabel,
  }
}
