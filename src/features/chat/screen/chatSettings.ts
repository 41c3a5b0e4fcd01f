// What a chat is set to: its agent and model, its access, and what its next message asks for.

import { useEffect } from 'react'
import { CHAT_CATALOG_REFRESH_DEFER_MS, useModelCatalog } from '@/features/models/catalog/useModelCatalog'
import { useAboutChat } from '@/features/sessions/aboutChat'
import { DEFAULT_ACCESS } from '@/features/sessions/choice/accessModes'
import { type ModelPick, useDefaultModels } from '@/features/sessions/choice/defaultModels'
import {
  type SessionChoiceValue,
  useForgetChoiceOnLeave,
  useSessionChoice,
} from '@/features/sessions/choice/useSessionChoice'
import { useDraftKey } from '@/features/sessions/outgoing'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { ledAway } from '@/features/shell/ledAway'
import { t } from '@/i18n'
import type { RuntimeMode } from '@/tarn/agentProviders'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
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
  useForgetChoiceOnLeave(project.id, sessionId ?? null)
  const { catalog } = useModelCatalog(project.id, sessionId, {
    deferRefreshMs: CHAT_CATALOG_REFRESH_DEFER_MS,
  })
  const access = useAccess(choice, sessionId, catalog)
  const draftKey = useDraftKey(sessionId)
  const { plan: planned, image = null } = useMeaning(draftKey)
  // The catalog was read when the chat was opened, and maybe before the computer had begun it.
  const plansFirst = choice.session
    ? choice.session.plansFirst === true
    : catalog?.current.interactionMode === 'plan'
  const ofChat = usePlanFirst(scope, sessionId, plansFirst)
  const plan = sessionId
    ? ofChat
    : { on: planned ?? ofChat.on, change: (on: boolean) => changeMeaning(draftKey, { plan: on }) }
  const [sheet, setSheet] = useScopedState<SettingSheet | null>(scope, null)
  // The chat home stays below the chat that a tap led to, and would open its sheet again on the way back.
  useEffect(() => ledAway.subscribe(() => setSheet(null)), [setSheet])
  const setImage = (mode: ImageMode | null) => changeMeaning(draftKey, { image: mode ?? undefined })
  const model = chatModel({ project, isNewChat: !sessionId, choice, catalog })
  /** What `model` shows, as a chat is started with it; nothing while no model is known. */
  const pick = choice.chosen?.pick ?? pickOf(catalog)
  return { pick, model, access, plan, sheet, setSheet, image, setImage }
}

function pickOf(catalog: ModelCatalog | null): ModelPick | undefined {
  if (!catalog) return undefined
  const { harness, model, modelSettings } = catalog.current
  return { harness, model, modelSettings }
}

function useAccess(choice: SessionChoiceValue, sessionId: string | undefined, catalog: ModelCatalog | null) {
  const { setRuntimeMode } = useDefaultModels()
  const isListed = choice.session !== undefined
  const isOpen = sessionId !== undefined && !isListed && choice.access === DEFAULT_ACCESS
  return {
    mode: (isOpen && catalog?.current.runtimeMode) || choice.access,
    choose(next: RuntimeMode) {
      choice.pickAccess(next)
      // Later new chats start with it too.
      if (!sessionId) setRuntimeMode(next)
    },
  }
}

/** Of a chat that is there. Shows at once what was picked, until the computer says the same or refuses. */
function usePlanFirst(scope: string, sessionId: string | undefined, ofComputer: boolean) {
  const configureSession = useInWorkspace(workspace => workspace.configureSession)
  const [picked, setPicked] = useScopedState<boolean | null>(scope, null)
  const aboutChat = useAboutChat(sessionId)
  useEffect(() => {
    if (sessionId && picked === ofComputer) setPicked(null)
  }, [picked, ofComputer, sessionId, setPicked])
  return {
    on: picked ?? ofComputer,
    change(on: boolean) {
      if (!sessionId) return
      const titled = aboutChat()
      setPicked(on)
      configureSession(sessionId, { interactionMode: on ? 'plan' : 'default' }).catch(failure => {
        setPicked(null)
        reportFailure(t("Couldn't change this chat"), failure, titled)
      })
    },
  }
}
