// What the user has entered in the wizard for a new Tarnbot.
import { useState } from 'react'
import { useDraftWhileOpen } from '@/features/sessions/formDrafts'
import { t } from '@/i18n'
import { optional, or, record, text } from '@/tarn/shapes/shapes'
import { TARNBOT_INSTRUCTIONS_MAX, TARNBOT_NAME_MAX } from '@/tarn/tarnbots/agentConfigRequestInputs'
import { TARNBOT_TEMPLATES, type TarnbotTemplate } from '@/tarn/tarnbots/tarnbotTemplates'

export interface TarnbotDraft {
  template: TarnbotTemplate
  name: string
  /** A key of `TARNBOT_FACES`. */
  face: string
  /** Null uses the face's own color. */
  color: string | null
  instructions: string
  /** Missing until the user chooses a model. The computer then uses its default. */
  model?: { id: string; harness: string; name: string }
}

const storedDraftShape = record({
  templateId: text,
  name: text,
  face: text,
  color: or<string | null>(text, null),
  instructions: text,
  model: optional(record({ id: text, harness: text, name: text })),
})

interface UseTarnbotDraftResult {
  draft: TarnbotDraft
  setDraft: (draft: TarnbotDraft) => void
  /** Call this when the Tarnbot has been created. */
  clearDraft: () => void
  /**
   * Call this if the Tarnbot couldn't be created after the wizard was closed. The next time the wizard opens, it shows
   * this draft again, unless the user has started another one.
   */
  restoreDraft: () => void
}

/**
 * Stores what the user enters while the wizard is open. Each template that the wizard can start with
 * (`startTemplateId`) has its own draft.
 */
export function useTarnbotDraft(initialDraft: TarnbotDraft, startTemplateId = ''): UseTarnbotDraftResult {
  const [isOpen, setOpen] = useState(true)
  const [storedDraft, draftStore] = useDraftWhileOpen(
    `new tarnbot:${startTemplateId}`,
    storedDraftShape,
    isOpen,
  )
  const { templateId, ...draft } = storedDraft ?? {}
  const template = TARNBOT_TEMPLATES.find(({ id }) => id === templateId)
  return {
    draft: template ? { ...initialDraft, ...draft, template } : initialDraft,
    setDraft: ({ template: { id: templateId }, ...draft }) => draftStore.write({ templateId, ...draft }),
    clearDraft: () => setOpen(false),
    restoreDraft() {
      if (!draftStore.read()) draftStore.write(storedDraft)
    },
  }
}

/** Switches to another template. Replaces the face and the instructions only if the user hasn't edited them. */
export function applyTarnbotTemplate(draft: TarnbotDraft, template: TarnbotTemplate): TarnbotDraft {
  const { template: previousTemplate, face, instructions } = draft
  return {
    ...draft,
    template,
    face: face === previousTemplate.face ? template.face : face,
    instructions:
      instructions.trim() === t(previousTemplate.instructions).trim()
        ? t(template.instructions)
        : instructions,
  }
}

const hasValidLength = (text: string, maxLength: number) => {
  const { length } = text.trim()
  return length >= 1 && length <= maxLength
}

export const isTarnbotNameValid = ({ name }: TarnbotDraft) => hasValidLength(name, TARNBOT_NAME_MAX)
/** Returns the template's instructions if the user has deleted them, because a Tarnbot can't be created without any. */
export const instructionsOrTemplateDefault = ({ instructions, template }: TarnbotDraft): string =>
  instructions.trim() ? instructions : t(template.instructions)
export const areInstructionsValid = (draft: TarnbotDraft) =>
  hasValidLength(instructionsOrTemplateDefault(draft), TARNBOT_INSTRUCTIONS_MAX)
