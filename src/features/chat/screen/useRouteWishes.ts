// What another screen wants of the chat that it opens: a picture, or a first text that the user can change before
// sending it. Each wish is taken from the address once.
import { useRouter } from 'expo-router'
import { useEffect } from 'react'
import { SCHEDULED_TASK_TEMPLATES } from '@/features/automations/templates'
import { outgoing, useDraftKey } from '@/features/sessions/outgoing'
import { getLanguage } from '@/i18n'
import { visibleAtOnce } from '@/i18n/visibleText'
import { afterPaint } from '@/ui/activity/afterPaint'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { useStableCallback } from '@/ui/useStableCallback'
import { ONE_SHOT } from '../navigate'
import type { ImageMode } from './imageMode'

/** All of it stands in the field at once. */
const LONGEST_PROMPT = 400

const ROUTINE_STARTER = { en: 'Set up a routine: ', zh: '设置一个定时任务：' }

/**
 * The words that a routine's set-up begins with: the screen's own, a template's, or a plain start. A link on another
 * site can bring words too: in one paragraph, and none that the reader of the field wouldn't see.
 */
function routineText(setupPrompt?: string, templateId?: string): string {
  const template = SCHEDULED_TASK_TEMPLATES.find(({ id }) => id === templateId)
  const asked = visibleAtOnce(setupPrompt ?? '').replace(/\s+/g, ' ')
  return asked.trim() && asked.length <= LONGEST_PROMPT
    ? asked
    : (template?.prompt ?? ROUTINE_STARTER)[getLanguage()]
}

/** Also what another screen wrote itself. */
let lastStarter = ''

const isStarter = (text: string): boolean =>
  text === lastStarter ||
  [ROUTINE_STARTER, ...SCHEDULED_TASK_TEMPLATES.map(({ prompt }) => prompt)].some(
    ({ en, zh }) => text === en.trim() || text === zh.trim(),
  )

export function useRouteWishes(sessionId: string | undefined, setImage: (mode: ImageMode) => void): void {
  const router = useRouter()
  const draftKey = useDraftKey(sessionId)
  const params = useAddressParams<Record<string, string>>()
  const { createImage, setupAutomation, setupPrompt, setupTemplateId } = params
  const wantsImage = createImage === '1'
  const wantsRoutine = setupAutomation === '1'
  const fulfil = useStableCallback(() => {
    if (wantsImage) setImage({ ratio: 'auto', choosing: false })
    if (wantsRoutine) {
      const text = routineText(setupPrompt, setupTemplateId)
      const { drafts } = outgoing
      // One that was neither sent nor changed makes room for the next: together they would ask for both.
      const isUntouched = isStarter(drafts.readDraft(draftKey).trim())
      if (isUntouched && drafts.readDraftFiles(draftKey).length === 0) drafts.clearDraft(draftKey)
      lastStarter = text.trim()
      drafts.restoreToDraft(draftKey, { text, attachments: [] })
    }
  })
  const forget = useStableCallback(() => router.setParams(ONE_SHOT))
  useEffect(() => {
    if (!wantsImage && !wantsRoutine) return
    fulfil()
    // In the first moment of a page the browser's address doesn't follow, and a reload would wish it once more.
    return afterPaint(forget)
  }, [wantsImage, wantsRoutine, fulfil, forget])
}
