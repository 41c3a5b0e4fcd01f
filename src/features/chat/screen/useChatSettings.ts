// The settings of a chat: its agent and model, its access, and the options of its next message.

import { useEffect } from 'react'
import { CHAT_CATALOG_REFRESH_DEFER_MS, useModelCatalog } from '@/features/models/catalog/useModelCatalog'
import type { ModelPick } from '@/features/sessions/choice/defaultModels'
import { useSessionChoice } from '@/features/sessions/choice/useSessionChoice'
import { updateDraftMessageOptions, useDraftMessageOptions } from '@/features/sessions/draftMessageOptions'
import { useChatDraftKey } from '@/features/sessions/outgoingMessages'
import { closeOverlaysRequestedListeners } from '@/features/shell/closeOverlaysRequestedListeners'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import { describeChatModel } from './chatAgentModel'
import type { ImageGenerationMode } from './imageGenerationMode'
import { type ProjectAndChat, projectAndChatKey } from './projectAndChat'
import { useStateWithResetKey } from './useStateWithResetKey'

export type ChatSettingSheetName = 'model' | 'access'
export type ChatSettings = ReturnType<typeof useChatSettings>

export function useChatSettings(projectAndChat: ProjectAndChat) {
  const { project, sessionId } = projectAndChat
  const resetKey = projectAndChatKey(projectAndChat)
  const choice = useSessionChoice(project, sessionId)
  const { catalog } = useModelCatalog(project.id, sessionId, {
    deferRefreshMs: CHAT_CATALOG_REFRESH_DEFER_MS,
  })
  const access = { mode: choice.access, choose: choice.pickAccess }
  const draftKey = useChatDraftKey(sessionId)
  const { plan: plansFirst, image = null } = useDraftMessageOptions(draftKey)
  const plan = sessionId
    ? { on: choice.plansFirst === true, change: choice.pickPlan }
    : { on: plansFirst === true, change: (on: boolean) => updateDraftMessageOptions(draftKey, { plan: on }) }
  const [sheet, setSheet] = useStateWithResetKey<ChatSettingSheetName | null>(resetKey, null)
  // Close the sheet when a notification, a link or the drawer opens another chat. Otherwise it would still be open when
  // the user comes back.
  useEffect(() => closeOverlaysRequestedListeners.subscribe(() => setSheet(null)), [setSheet])
  const setImage = (mode: ImageGenerationMode | null) =>
    updateDraftMessageOptions(draftKey, { image: mode ?? undefined })
  const model = describeChatModel({ project, isNewChat: !sessionId, choice, catalog })
  /** The model that `model` describes, in the format for starting a chat. Undefined while no model is known. */
  const pick = choice.chosen?.pick ?? currentModelPick(catalog)
  return {
    pick,
    model,
    access,
    plan,
    sheet,
    setSheet,
    image,
    setImage,
    clearPreparedChoice: choice.clearPreparedChoice,
  }
}

function currentModelPick(catalog: ModelCatalog | null): ModelPick | undefined {
  if (!catalog) return undefined
  const { harness, model, modelSettings } = catalog.current
  return { harness, model, modelSettings }
}
