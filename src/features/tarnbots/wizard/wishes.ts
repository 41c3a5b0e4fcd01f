// What the user wants of a new Tarnbot, while he decides.
import { useState } from 'react'
import { useKeptWhileOpen } from '@/features/sessions/keptForms'
import { t } from '@/i18n'
import { optional, or, record, text } from '@/tarn/shapes/shapes'
import { TARNBOT_INSTRUCTIONS_MAX, TARNBOT_NAME_MAX } from '@/tarn/tarnbots/configuration'
import { TARNBOT_TEMPLATES, type TarnbotTemplate } from '@/tarn/tarnbots/templates'

export interface Wishes {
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

const keptShape = record({
  templateId: text,
  name: text,
  face: text,
  color: or<string | null>(text, null),
  instructions: text,
  model: optional(record({ id: text, harness: text, name: text })),
})

interface KeptWishes {
  wishes: Wishes
  change: (wishes: Wishes) => void
  /** For when the Tarnbot is made. */
  forget: () => void
  /** After the wizard was closed: they are there again in the next one, unless something else was written in it. */
  bringBack: () => void
}

/** Kept as long as the wizard is open, for each `start` that leads to it. */
export function useKeptWishes(first: Wishes, start = ''): KeptWishes {
  const [isOpen, setOpen] = useState(true)
  const [kept, field] = useKeptWhileOpen(`new tarnbot:${start}`, keptShape, isOpen)
  const { templateId, ...wishes } = kept ?? {}
  const template = TARNBOT_TEMPLATES.find(({ id }) => id === templateId)
  return {
    wishes: template ? { ...first, ...wishes, template } : first,
    change: ({ template: { id: templateId }, ...wishes }) => field.write({ templateId, ...wishes }),
    forget: () => setOpen(false),
    bringBack() {
      if (!field.read()) field.write(kept)
    },
  }
}

/** What the user changed stays; what still is the earlier template's own follows. */
export function withTemplate(wishes: Wishes, template: TarnbotTemplate): Wishes {
  const { template: before, face, instructions } = wishes
  return {
    ...wishes,
    template,
    face: face === before.face ? template.face : face,
    instructions:
      instructions.trim() === t(before.instructions).trim() ? t(template.instructions) : instructions,
  }
}

const isWithin = (text: string, most: number) => {
  const { length } = text.trim()
  return length >= 1 && length <= most
}

export const isNameValid = ({ name }: Wishes) => isWithin(name, TARNBOT_NAME_MAX)
/** Whoever leaves them empty gets those of the template: the computer makes no Tarnbot without. */
export const instructionsOf = ({ instructions, template }: Wishes): string =>
  instructions.trim() ? instructions : t(template.instructions)
export const areInstructionsValid = (wishes: Wishes) =>
  isWithin(instructionsOf(wishes), TARNBOT_INSTRUCTIONS_MAX)
