// What the user wants of a new Tarnbot, while he decides.
import { t } from '@/i18n'
import { TARNBOT_INSTRUCTIONS_MAX, TARNBOT_NAME_MAX } from '@/tarn/tarnbots/configuration'
import type { TarnbotTemplate } from '@/tarn/tarnbots/templates'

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
export const areInstructionsValid = ({ instructions }: Wishes) =>
  isWithin(instructions, TARNBOT_INSTRUCTIONS_MAX)
