// Inserts a text such as "Set up a routine: " into the composer. The user completes the text and sends it. The agent
// then creates a scheduled task, which these texts call a routine.
import { SCHEDULED_TASK_TEMPLATES } from '@/features/automations/templates'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { getLanguage } from '@/i18n'
import { toSingleLineVisibleText } from '@/i18n/invisibleCharacters'

/** Longer prompts are ignored, because the user has to see the complete prompt in the text field. */
const MAX_PROMPT_LENGTH = 400

const DEFAULT_SETUP_PROMPT = { en: 'Set up a routine: ', zh: '设置一个定时任务：' }

/**
 * Returns the given prompt, the template's prompt, or a default text. The given prompt is cleaned, because it may come
 * from a link on another website.
 */
function chooseSetupPrompt(setupPrompt?: string, templateId?: string): string {
  const template = SCHEDULED_TASK_TEMPLATES.find(({ id }) => id === templateId)
  const prompt = toSingleLineVisibleText(setupPrompt ?? '')
  return prompt.trim() && prompt.length <= MAX_PROMPT_LENGTH
    ? prompt
    : (template?.prompt ?? DEFAULT_SETUP_PROMPT)[getLanguage()]
}

/** The text that was inserted last. `isSetupPrompt` needs it to recognize prompts that aren't in the app's own list. */
let lastSetupPrompt = ''

const isSetupPrompt = (text: string): boolean =>
  text === lastSetupPrompt ||
  [DEFAULT_SETUP_PROMPT, ...SCHEDULED_TASK_TEMPLATES.map(({ prompt }) => prompt)].some(
    ({ en, zh }) => text === en.trim() || text === zh.trim(),
  )

export function insertTaskSetupPrompt(draftKey: string, setupPrompt?: string, templateId?: string): void {
  const text = chooseSetupPrompt(setupPrompt, templateId)
  const { drafts } = outgoingMessageManager
  // Replace an inserted text that the user hasn't changed or sent. Otherwise, the message would ask for both routines.
  const isUntouched = isSetupPrompt(drafts.readDraft(draftKey).trim())
  if (isUntouched && drafts.readDraftFiles(draftKey).length === 0) drafts.clearDraft(draftKey)
  drafts.turnOffUnusedImageMode(draftKey)
  lastSetupPrompt = text.trim()
  // Write directly into an empty field. This keeps the space at the end, after which the user continues typing.
  if (drafts.hasDraftContent(draftKey)) drafts.restoreToDraft(draftKey, { text, attachments: [] })
  else drafts.writeDraft(draftKey, text)
}
