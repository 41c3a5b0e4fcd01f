// The words that a routine's set-up begins with in a message field.
import { SCHEDULED_TASK_TEMPLATES } from '@/features/automations/templates'
import { outgoingContent } from '@/features/sessions/outgoing'
import { getLanguage } from '@/i18n'
import { toSingleVisibleLine } from '@/i18n/visibleText'

/** All of it stands in the field at once. */
const MAX_PROMPT_LENGTH = 400

const ROUTINE_STARTER = { en: 'Set up a routine: ', zh: '设置一个定时任务：' }

/**
 * The screen's own, a template's, or a plain start. A link on another site can bring words too: in one paragraph, and
 * none that the reader of the field wouldn't see.
 */
function routineStarterText(setupPrompt?: string, templateId?: string): string {
  const template = SCHEDULED_TASK_TEMPLATES.find(({ id }) => id === templateId)
  const prompt = toSingleVisibleLine(setupPrompt ?? '')
  return prompt.trim() && prompt.length <= MAX_PROMPT_LENGTH
    ? prompt
    : (template?.prompt ?? ROUTINE_STARTER)[getLanguage()]
}

/** Also what another screen wrote itself. */
let lastStarter = ''

const isStarter = (text: string): boolean =>
  text === lastStarter ||
  [ROUTINE_STARTER, ...SCHEDULED_TASK_TEMPLATES.map(({ prompt }) => prompt)].some(
    ({ en, zh }) => text === en.trim() || text === zh.trim(),
  )

export function insertTaskSetupPrompt(draftKey: string, setupPrompt?: string, templateId?: string): void {
  const text = routineStarterText(setupPrompt, templateId)
  const { drafts } = outgoingContent
  // One that was neither sent nor changed makes room for the next: together they would ask for both.
  const isUntouched = isStarter(drafts.readDraft(draftKey).trim())
  if (isUntouched && drafts.readDraftFiles(draftKey).length === 0) drafts.clearDraft(draftKey)
  lastStarter = text.trim()
  // In an empty field one types on behind its last blank.
  if (drafts.hasDraftContent(draftKey)) drafts.restoreToDraft(draftKey, { text, attachments: [] })
  else drafts.writeDraft(draftKey, text)
}
