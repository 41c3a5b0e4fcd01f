// What the user wants of a new Tarnbot, while he decides.
import { useState } from 'react'
import { useDraftWhileOpen } from '@/features/sessions/formDrafts'
import { t } from '@/i18n'
import { optional, or, record, text } from '@/tarn/shapes/shapes'
import { TARNBOT_INSTRUCTIONS_MAX, TARNBOT_NAME_MAX } from '@/tarn/tarnbots/agentConfiguration'
import { TARNBOT_TEMPLATES, type TarnbotTemplate } from '@/tarn/tarnbots/tarnbotTemplates'

export interface TarnbotDraft {
  template: TarnbotTemplate
  name: string
  /** A key of `TARNBOT_FACES`. */
  face: string
  /** Null leaves the face in its own colour. */
  color: string | null
  instructions: string
  /** Absent unless the user picked one: the computer then chooses. */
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
  /** For when the Tarnbot is made. */
  clearDraft: () => void
  /** After the wizard was closed: they are there again in the next one, unless something else was written in it. */
  restoreDraft: () => void
}

/** Kept as long as the wizard is open, for each `startTemplateId` that leads to it. */
export function useTarnbotDraft(initialDraft: TarnbotDraft, startTemplateId = ''): UseTarnbotDraftResult {
  const [isOpen, setOpen] = useState(true)
  const [stored, field] = useDraftWhileOpen(`new tarnbot:${startTemplateId}`, storedDraftShape, isOpen)
  const { templateId, ...draft } = stored ?? {}
  const template = TARNBOT_TEMPLATES.find(({ id }) => id === templateId)
  return {
    draft: template ? { ...initialDraft, ...draft, template } : initialDraft,
    setDraft: ({ template: { id: templateId }, ...draft }) => field.write({ templateId, ...draft }),
    clearDraft: () => setOpen(false),
    restoreDraft() {
      if (!field.read()) field.write(stored)
    },
  }
}

/** What the user changed stays; what still is the earlier template's own follows. */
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
/** Whoever leaves them empty gets those of the template: the computer makes no Tarnbot without. */
export const instructionsOrTemplateDefault = ({ instructions, template }: TarnbotDraft): string =>
  instructions.trim() ? instructions : t(template.instructions)
export const areInstructionsValid = (draft: TarnbotDraft) =>
  hasValidLength(instructionsOrTemplateDefault(draft), TARNBOT_INSTRUCTIONS_MAX)
