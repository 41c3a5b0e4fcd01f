// What a chat is set to: its agent and model, its access, and what its next message asks for.

import { useEffect } from 'react'
import { CHAT_CATALOG_REFRESH_DEFER_MS, useModelCatalog } from '@/features/models/catalog/useModelCatalog'
import type { ModelPick } from '@/features/sessions/choice/defaultModels'
import { useSessionChoice } from '@/features/sessions/choice/useSessionChoice'
import { useDraftKey } from '@/features/sessions/outgoing'
import { ledAway } from '@/features/shell/ledAway'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import { chatModel } from './chatModel'
import { type ChatPlace, scopeOf } from './chatPlaces'
import type { ImageMode } from './imageMode'
import { changeMeaning, useMeaning } from './meaning'
import { useScopedState } from './scopedState'

export type SettingSheet = 'model' | 'access'
export type ChatSettings = ReturnType<typeof useChatSettings>

export function useChatSettings(place: ChatPlace) {
  const { project, sessionId } = place
  const scope = scopeOf(place)
  const choice = useSessionChoice(project, sessionId)
  const { catalog } = useModelCatalog(project.id, sessionId, {
    deferRefreshMs: CHAT_CATALOG_REFRESH_DEFER_MS,
  })
  const access = { mode: choice.access, choose: choice.pickAccess }
  const draftKey = useDraftKey(sessionId)
  const { plan: planned, image = null } = useMeaning(draftKey)
  const plan = sessionId
    ? { on: choice.plansFirst === true, change: choice.pickPlan }
    : { on: planned === true, change: (on: boolean) => changeMeaning(draftKey, { plan: on }) }
  const [sheet, setSheet] = useScopedState<SettingSheet | null>(scope, null)
  // The chat home stays below the chat that a tap led to, and would open its sheet again on the way back.
  useEffect(() => ledAway.subscribe(() => setSheet(null)), [setSheet])
  const setImage = (mode: ImageMode | null) => changeMeaning(draftKey, { image: mode ?? undefined })
  const model = chatModel({ project, isNewChat: !sessionId, choice, catalog })
  /** What `model` shows, as a chat is started with it; nothing while no model is known. */
  const pick = choice.chosen?.pick ?? pickOf(catalog)
  return { pick, model, access, plan, sheet, setSheet, image, setImage, spend: choice.spend }
}

function pickOf(catalog: ModelCatalog | null): ModelPick | undefined {
  if (!catalog) return undefined
  const { harness, model, modelSettings } = catalog.current
  return { harness, model, modelSettings }
}
